#pragma once

#include "tavolin/effects/tonal/equalize_table.h"
#include "tavolin/effects/tonal/tone_histogram.h"

// The darkest and the brightest hundredth of the pixels are left out.
void propose_points(const LevelCounts& luminance, EqualizeSettings& settings);

// Stretches the tones between two points over the whole range.
void equalize_command();
