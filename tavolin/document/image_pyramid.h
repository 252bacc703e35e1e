#pragma once

#include <array>
#include <cstdint>

struct picture;

// A picture and its copies, each half as large as the one before. Reference layers share it; each holds one use.
struct image_pyramid {
    static constexpr int max_levels = 15;

    int16_t level_count = 0;
    int16_t use_count = 1;
    std::array<picture*, max_levels> levels = {}; // one use of each is held
};
