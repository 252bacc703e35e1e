#pragma once

#include <span>
#include <vector>

struct canvas;
struct cruiser;
struct layer;

enum class OwnMask { Applied, LeftOut };

// What an item itself is laid down by: fill and stroke, or letters and shadow, have each their own; groups have none.
std::vector<int> methods_of_item(const cruiser& item);

// Layers that are laid over others by a method of their own, like Multiply, have their look from what lies below them.
// This lets a layer that was flattened from such items, the lowest first, show the same at the place of the uppermost:
// it gets their common method where that is enough, and otherwise takes colours from below into its paint.
//
// False when these are more than one colour: then the paint fits that place alone.
bool keep_look_in_place(canvas& document, std::span<cruiser* const> items, layer& made, OwnMask mask);

// The same as normal paint, whatever the item's method.
void take_colours_from_below(canvas& document, cruiser& item, layer& made);
