#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/layers/look_in_place.h"

#include <span>

struct canvas;
struct cruiser;
struct layer;
struct picture;

// Making plain pixels of layers, as they show: with their methods, opacities, masks and relief, and without hidden
// members.

// Of an item and what shows in it: floaters may reach beyond their layer.
Rect bounds_of_all(cruiser& item);

// Lays an item and what it holds onto the document itself, whose selection stays, or onto a layer of it.
void flatten_into(canvas& document, cruiser& item, picture& target);

// A new image layer, in no list yet, that looks as these items do together, the lowest first; null when memory runs
// out. A single item may keep its mask for later.
layer* flatten_to_layer(canvas& document, std::span<cruiser* const> items, OwnMask mask = OwnMask::Applied);

// A copy that holds the paint of the layer's floaters as its own. Its opacity and method are the layer's; null when
// memory runs out.
layer* layer_with_floaters(canvas& document, const layer& original, OwnMask mask = OwnMask::Applied);

// For what knows pixels alone, and no methods: dye becomes plain paint that looks the same on white.
void make_plain_paint(layer& object);

// Makes one layer of what shows of the selected ones, or of the selected group; asks before texts, shapes and the like
// lose what they are. False when nothing was done; where nothing shows, the painter is told.
bool collapse_layers();
