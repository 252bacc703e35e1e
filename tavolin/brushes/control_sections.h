#pragma once

#include "tavolin/interface/palette_item.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

// What stands in the palette of the brush's controls.

struct ControlRow {
    std::unique_ptr<PaletteItem> item;
    int height;
    uint16_t expression = 0; // shown only while this one is the stroke's direction
};

struct ControlSection {
    int16_t number;
    std::vector<ControlRow> (*make_rows)();
};
std::span<const ControlSection> brush_control_sections();
