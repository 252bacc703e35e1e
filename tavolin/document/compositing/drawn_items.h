#pragma once

#include "platform/toolbox/types.h"

#include <vector>

struct cruiser;
struct picture;

// What lies on a picture and is drawn with it: a layer, a shape or a text, or what stands for it behind its mask.
struct DrawnItem {
    cruiser* item;
    Point dragged;
    bool shows_mask; // in place of what it covers, while it is edited

    bool IsDrawing() const; // a shape or a text: it has no pixels
    Rect PlaceOn(const picture& shown) const;
    Point Origin() const; // of a layer's pixels
};

// From the bottom up, without what is hidden.
std::vector<DrawnItem> drawn_items(picture& shown);
