#pragma once

#include "platform/toolbox/types.h"

#include <array>
#include <cstdint>

struct picture;

// A picture and its copies, each half as large as the one before. Reference layers share it; each holds one use.
struct image_pyramid {
    static constexpr int max_levels = 15;

    struct level {
        picture* pixels = nullptr; // one use is held; null: to be loaded
        int16_t height = 0;
        int16_t width = 0;
    };

    int16_t level_count = 0;
    int16_t use_count = 1;
    bool stored_levels = false; // missing levels can be made again
    std::array<level, max_levels> levels;
    Fixed resolution = 72 << 16;
    int16_t resolution_unit = 1;
};

// Drops one use; the last one releases the pictures. Null is allowed.
void release_image_pyramid(image_pyramid* pyramid);
