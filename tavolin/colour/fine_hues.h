#pragma once

#include <cstdint>

// A colour in steps of 1/4096, fine enough to turn the hues of a picture and to come back.
struct hls12_color {
    uint16_t hue = 0; // 0 blue, 1365 red, 2731 green
    uint16_t saturation = 0;
    uint16_t lightness = 0;
};

hls12_color rgb_to_hls12(uint32_t pixel);
uint32_t hls12_to_rgb(hls12_color colour); // 0x00RRGGBB
