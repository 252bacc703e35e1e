#pragma once

#include "tavolin/effects/tone_histogram.h"
#include "tavolin/effects/tone_tables.h"

#include <cstdint>

// Stretches the tones between two points over the whole range.
struct ToneRange {
    int16_t black = 0, white = 255; // these levels become black and white
    int16_t gamma = 89;             // place of the middle tone between them,
    int16_t gamma_width = 178;      // of so many places
};

ToneTable equalize_table(ToneRange range); // whatever the numbers are

// The darkest and the brightest hundredth of the pixels are left out.
void propose_points(const LevelCounts& luminance, ToneRange& range);

void equalize_command();
