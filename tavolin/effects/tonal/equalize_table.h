#pragma once

#include <array>
#include <cstdint>

// How Equalize stretches tones: everything up to the black point becomes black, everything from the white point white.
// `gamma` is the place of the middle tones on a slider of `gamma_width` places.
struct EqualizeSettings {
    int16_t black_point = 0;
    int16_t white_point = 255;
    int16_t gamma = 0;
    int16_t gamma_width = 178;

    friend bool operator==(const EqualizeSettings&, const EqualizeSettings&) = default;
};

// What becomes of each level of a channel.
std::array<uint8_t, 256> build_equalize_table(const EqualizeSettings& settings);
