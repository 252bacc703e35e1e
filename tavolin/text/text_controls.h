#pragma once

#include "tavolin/interface/property_item.h"

// What the property bar offers for texts: font, size, lines, shadow and colour.
std::vector<PropertyItem> make_text_items();

// The rest, for the Text palette, from the top down.
struct TextControlRow {
    std::vector<std::unique_ptr<PaletteItem>> items; // side by side
    int height;                                      // at scale 1
};
std::vector<TextControlRow> make_text_rows();
