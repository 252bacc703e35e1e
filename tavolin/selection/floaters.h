#pragma once

struct canvas;
struct cruiser;

// Makes a floater part of the layer, or of the document, that it floats on. `record` writes it into scripts. False:
// it does not float, or memory ran out.
bool drop_layer(canvas* document, cruiser* floater, bool record);

// Turns a shape, text, plug-in or reference layer into plain pixels; false when that fails.
bool commit_dynamic_layer(cruiser* object);
