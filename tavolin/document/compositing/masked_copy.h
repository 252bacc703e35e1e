#pragma once

#include <array>

struct canvas;
struct cruiser;
struct layer;

// Shapes and texts have no pixels that a mask could cover: with a mask they are shown by a layer that looks like them.
// Makes it anew when it is missing or out of date. Null: the item has no mask, or there is no memory. What lies over it
// with a method of its own is the copy's `masked_copy`.
const cruiser* current_masked_copy(canvas& document, cruiser& item);

// Looking at the item may make its copy: not for several threads at once.
bool needs_masked_copy(const cruiser& item);

// Fill and stroke of a shape, or the letters and the shadow of a text, as layers that lie over each other in this order
// and show the same. Null for what there is not, or without memory.
using DrawingParts = std::array<layer*, 2>;
DrawingParts parts_of_drawing(const cruiser& item);
