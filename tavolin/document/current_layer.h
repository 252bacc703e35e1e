#pragma once

struct canvas;
struct cruiser;

// Makes a layer the one that receives paint and commands; null: the document itself. The current tool may refuse:
// then nothing changes. Makes no undo step.
bool set_current_layer(canvas* document, cruiser* wanted);

// The current document's current layer, else the document; null when none is open.
cruiser* current_layer_or_canvas();

void unselect_all_layers(canvas* document);
