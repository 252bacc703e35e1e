#pragma once

#include "tavolin/upcalls/ended_pictures.h"

#include <array>
#include <cstdint>

struct layer_transform;
struct picture;

// A picture and its copies, each half as large as the one before. Reference layers share it; each holds one use.
struct image_pyramid {
    static constexpr int max_levels = 15;

    int16_t level_count = 0;
    int16_t use_count = 1;
    std::array<picture*, max_levels> levels = {}; // one use of each is held
};

// Takes over the caller's use of the source, which is the first level. Each level is half as large as the one before,
// until it fits into a small square; with little memory there are fewer. Null: not even the first.
image_pyramid* build_image_pyramid(picture* source);

// The smallest level that is still larger than what the transform makes of it; never the last of
// several.
const picture& pyramid_level_for(const image_pyramid& pyramid, const layer_transform& transform);
