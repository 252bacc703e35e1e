#pragma once

#include <cstdint>

// One square of a colour set. A set is a block of these, followed by the names.
struct ColorSetEntry {
    int32_t order = 0;           // place in the file that it came from
    uint32_t rgb = 0;            // 0x00RRGGBB
    uint32_t second_rgb = 0;     // 0xFFFFFFFF: none
    uint32_t name_offset = 0;    // from the start of the block
    int32_t hue_variability = 0; // 16.16
    int32_t saturation_variability = 0;
    int32_t value_variability = 0;
};
