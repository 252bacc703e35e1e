#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <vector>

struct canvas;

// A line across the whole document that tools snap to.
struct RulerGuide {
    Fixed position = 0;  // of the picture, from its left or upper edge
    uint32_t colour = 0; // 0xRRGGBB
    bool locked = false;

    friend bool operator==(const RulerGuide&, const RulerGuide&) = default;
};
using RulerGuides = std::vector<RulerGuide>; // in the order of their positions

struct GuideSettings {
    bool shown = false;
    bool snap = false;
    RulerGuides vertical, horizontal;

    bool IsEmpty() const { return vertical.empty() && horizontal.empty(); }
    RulerGuides& Along(bool upright) { return upright ? vertical : horizontal; }
    const RulerGuides& Along(bool upright) const { return upright ? vertical : horizontal; }

    friend bool operator==(const GuideSettings&, const GuideSettings&) = default;
};

// After those that lie at the same place. The result is its index.
size_t insert_guide(RulerGuides& guides, const RulerGuide& guide);

void add_guide(canvas* document, Fixed position, bool vertical);

void delete_all_guides(canvas& document);
void set_all_guides_colour(canvas& document, uint32_t colour);

// Of the current document.
void delete_all_guides();
void set_all_guides_colour(uint32_t colour);
