#pragma once

#include <cstdint>

// Pixels that were added up with weights, for their mean. Each colour counts by its opacity, so that clear pixels give
// none.
struct ColourSum {
    float blue = 0, green = 0, red = 0, opacity = 0;

    // `full` is what the opacities would make if all pixels were opaque.
    uint32_t Mean(float full) const
    {
        const auto transparency = uint32_t(255.5f - 255 * opacity / full);
        if (transparency >= 255)
            return 0xFF000000;
        const auto mean = [this](float sum) { return uint32_t(int32_t(sum / opacity + 0.5f)); };
        return transparency << 24 | mean(red) << 16 | mean(green) << 8 | mean(blue);
    }
};

// Such sums are made in these, which need no special place in memory.
using EightFloats [[gnu::vector_size(32), gnu::aligned(4)]] = float;
