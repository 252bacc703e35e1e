#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <vector>

struct canvas;

// A line across the whole document that tools snap to.
struct ruler_guide {
    Fixed position = 0;  // of the picture, from its left or upper edge
    uint32_t colour = 0; // 0xRRGGBB
    bool locked = false;

    friend bool operator==(const ruler_guide&, const ruler_guide&) = default;
};
using ruler_guides = std::vector<ruler_guide>; // in the order of their positions

struct guide_settings {
    bool shown = false;
    bool snap = false;
    ruler_guides vertical, horizontal;

    bool IsEmpty() const { return vertical.empty() && horizontal.empty(); }
    ruler_guides& Along(bool upright) { return upright ? vertical : horizontal; }
    const ruler_guides& Along(bool upright) const { return upright ? vertical : horizontal; }

    friend bool operator==(const guide_settings&, const guide_settings&) = default;
};

// After those that lie at the same place. The result is its index.
size_t insert_guide(ruler_guides& guides, const ruler_guide& guide);

void add_guide(canvas* document, Fixed position, bool vertical);

// Of the current document.
void delete_all_guides();
void set_all_guides_colour(uint32_t colour);
