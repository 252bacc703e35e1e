#pragma once

#include <vector>

struct canvas;
struct cruiser;
struct cruiser_group;

// A row of the Layers list.
struct LayerRow {
    cruiser* item;
    int depth; // 1 for members of the document
};

// From the top of the stack down, each open group and each layer with floaters before its members. The document itself,
// which the list shows below all others, is not among them.
std::vector<LayerRow> listed_layers(canvas& document);

// The selected ones from the bottom up. A group stands for its members.
std::vector<cruiser*> selected_layer_rows(canvas& document);

// Those that are selected in a picture, also in closed groups; without what they hold.
std::vector<cruiser*> uppermost_selected(const cruiser_group& holder);

// Of an item, also of one inside a closed group, whose row stands for it; -1 for the document itself.
int listed_row_index(canvas& document, const cruiser* item);
cruiser& listed_item(canvas& document, cruiser& item); // what that row shows

// Puts an item directly above another one, or with null at the bottom of the document's stack, under an undo step.
// False when it would come to lie in itself or among the floaters of a layer, or stays where it is.
bool move_layer_above(canvas& document, cruiser& moved, cruiser* below);
