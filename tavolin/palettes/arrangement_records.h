#pragma once

#include "tavolin/palettes/arrangement.h"

#include <functional>
#include <span>
#include <vector>

// Arrangements as records of resource files. All of it is 16-bit words: a head, and an entry for each palette.

std::vector<int16_t> arrangement_record(const PaletteArrangement& arrangement,
                                        const std::function<bool(PaletteId)>& is_shown);

struct StoredArrangement {
    struct Shown {
        PaletteId id;
        bool shown;
    };
    std::vector<Shown> palettes;
    std::optional<PaletteArrangement> arrangement; // older records tell only what was shown
};
StoredArrangement read_arrangement_record(std::span<const int16_t> record);

// Layouts also keep which sections Brush Controls shows.
void store_brush_sections(std::span<int16_t> record, int32_t sections);
std::optional<int32_t> stored_brush_sections(std::span<const int16_t> record);
