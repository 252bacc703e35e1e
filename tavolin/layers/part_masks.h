#pragma once

#include "tavolin/document/pixels/box_blur.h"

#include <functional>

struct cruiser;
struct layer;

// The masks of layers that a drawing became. A soft mask weakens the drawing as a whole, but its layers one by one, so
// that the lower one would shine through the upper.

// Takes from the lower part what the upper one hides; `cover` tells how much of each pixel, from 0 to 255.
void hide_below(ByteArea& cover, cruiser& below);
ByteArea cover_of_layer(const layer& above);
void hide_below(layer& above, layer& below); // for normal paint: other methods are weakened one by one

// Of an item and its members: `change`(row, column, value) tells what each value within the area becomes.
using MaskChange = std::function<uint8_t(int v, int h, int shown)>;
void change_masks(cruiser& item, const Rect& area, const MaskChange& change);
