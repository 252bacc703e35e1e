#pragma once

#include <array>
#include <cstdint>

// The row of ready colours above the mixer's pad, 0x00RRGGBB.

inline constexpr int mixer_colour_count = 42;
using MixerColours = std::array<uint32_t, mixer_colour_count>;

const MixerColours& mixer_colours();
void mixer_color_store(int index, uint32_t rgb);
void mixer_colors_reset(); // as shipped

int selected_mixer_colour(); // its place; -1: none
void mixer_color_select(int index);

// The colours that fit into a row, by their places: bright ones first, then black, greys and white.
struct MixerRow {
    std::array<int, mixer_colour_count> colours{};
    int count = 0;
    float pitch = 0; // from one square to the next

    static constexpr int square = 15;
    int ColourAt(float x) const; // -1: none
};
MixerRow mixer_row(int width); // sizes at scale 1
