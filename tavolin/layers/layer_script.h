#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct canvas;
struct cruiser;
struct liquid_ink_layer;

// How scripts name layers, and the records of what is done in the Layers list.

// "^" is the document, "@" the bottom of its stack; others have their row in each list from the top down, as in
// "/1/3". Empty for what does not stand in the document.
std::string layer_path_text(canvas& document, const cruiser* item);

// Older scripts name several, with commas between, and the lowest row as 0.
struct LayersOfPath {
    std::vector<cruiser*> layers;
    int16_t fault = 0; // the number of the message that tells it; there are no layers then
};
LayersOfPath layers_from_path_text(canvas& document, const std::string& path);

// After the painter chose another layer; null: none.
void record_floating_select(canvas& document, const cruiser* chosen);
void record_floating_name_and_options(const cruiser& item, int dh, int dv); // of the current layer
void record_liquid_ink_options(const liquid_ink_layer& ink);
void record_layer_list_attributes(canvas& document, const cruiser& item); // open and visible
void record_layer_lock(canvas& document, const cruiser& item, bool locked);

// Before the item is put above another one; null: at the bottom of the document's stack.
void record_floater_move_layers(canvas& document, const cruiser& moved, const cruiser* below);
