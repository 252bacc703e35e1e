#pragma once

#include "tavolin/brushes/control_items.h"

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
    BrushSection section;
    const char* command; // that shows and hides it

    std::vector<ControlRow> MakeRows() const;
};
std::span<const ControlSection> brush_control_sections();

// Further copies of single controls, by their objects; null where there is none.
std::vector<std::unique_ptr<PaletteItem>> copy_brush_controls(std::span<const int16_t> objects);
