#pragma once

struct cruiser;

// Scripts cannot do again what a plug-in did to a layer. The painter's own recordings bring the layer as it has become;
// where they don't, playing only makes a step of Undo, and a clear layer for a new one.

void record_brought_layer(cruiser& made); // new in the current document
void record_changed_layer(cruiser& made); // in the place of the current layer
