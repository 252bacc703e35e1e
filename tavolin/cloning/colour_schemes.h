#pragma once

#include "tavolin/effects/colour_statistics.h"

#include <cstdint>

// The moods that an underpainting can take, each told by what a picture's colours are like on the whole.
inline constexpr int16_t colour_scheme_count = 7; // from 1

// What a picture with these colours should have in the scheme.
ColourStatistics in_colour_scheme(const ColourStatistics& picture, int16_t scheme);
