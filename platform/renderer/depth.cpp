#include "platform/renderer/depth.h"

#include <algorithm>

namespace
{

enum DepthMethod : int16_t { keep = 0, add = 1, subtract = 2, replace = 3 };

thread_local int16_t selected_method = keep;

// Composed heights have more room than stored ones.
int32_t largest_beside(int32_t depth)
{
    return depth <= 0xFFFF ? 0xFFFF : 0xFFFFFF;
}

void add_heights(uint32_t* to, const uint32_t* from, int32_t direction, int32_t count)
{
    for (int32_t i = 0; i < count; i++) {
        const int32_t depth = int32_t(to[i] & 0xFFFFFF);
        const int32_t raised = depth + direction * (int32_t(from[i] & 0xFFFF) - int32_t(flat_depth));
        to[i] = (to[i] & 0xFF000000) | uint32_t(std::clamp(raised, 0, largest_beside(depth)));
    }
}

void cover(uint32_t* to, const uint32_t* from, const uint32_t* pixels, int32_t offset, int32_t count)
{
    for (int32_t i = 0; i < count; i++) {
        const int32_t depth = int32_t(to[i] & 0xFFFFFF);
        const int64_t coverage = pixels ? 255 - (pixels[i] >> 24) : 255;
        const int64_t covered = depth + (int64_t(from[i] & 0xFFFF) + offset - depth) * coverage / 255;
        to[i] = (to[i] & 0xFF000000) | uint32_t(std::clamp<int64_t>(covered, 0, largest_beside(depth)));
    }
}

void combine(int16_t method, uint32_t* to, const uint32_t* from, const uint32_t* pixels, int32_t offset, int32_t count)
{
    if (method == add || method == subtract)
        add_heights(to, from, method == add ? 1 : -1, count);
    else if (method == replace)
        cover(to, from, pixels, offset, count);
}

} // namespace

void depth_combine_setup(int16_t method)
{
    selected_method = method;
}

void call_depth_combine_proc(uint32_t* to, const uint32_t* from, const uint32_t* pixels, int32_t offset, int32_t count)
{
    combine(selected_method, to, from, pixels, offset, count);
}

void depth_composite_add(uint32_t* to, const uint32_t* from, const uint32_t* pixels, int32_t offset, int32_t count)
{
    combine(add, to, from, pixels, offset, count);
}
