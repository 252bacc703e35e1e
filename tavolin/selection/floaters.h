#pragma once

struct canvas;
struct cruiser;

// Merges a floater, or the current layer when that is null, into the image layer that holds it. False when no such
// layer does. `keep` leaves the floater in its place.
bool drop_layer(canvas* document, cruiser* floater, bool keep);

// Turns a shape, text, plug-in or reference layer into plain pixels; false when that fails.
bool commit_dynamic_layer(cruiser* object);

// Merges every layer into the document itself.
void drop_all_layers(canvas* document, bool undoable);
