#pragma once

#include <cstdint>

// How paint is laid onto what is below it, by the numbers that layers and files store. Those between have no method.
enum CombineMethod : int16_t {
    normal_method = 0, // paint covers what is below
    dye_method = 1,    // paint with density, the usual method of painted layers: its thin pixels show dark
    colorize_method = 2,
    negative_method = 3,
    second_multiply_method = 4, // of older files
    highlights_method = 5,
    lightness_to_hue_method = 6,
    second_normal_method = 8,
    dissolve_method = 9,
    multiply_method = 11,
    screen_method = 12,
    overlay_method = 13,
    soft_light_method = 14,
    hard_light_method = 15,
    darken_method = 17,
    lighten_method = 18,
    difference_method = 19,
    hue_method = 21,
    saturation_method = 22,
    color_method = 23,
    luminosity_method = 24,
    dye_blend_method = 25,
};
inline constexpr int16_t method_count = dye_blend_method + 1;
