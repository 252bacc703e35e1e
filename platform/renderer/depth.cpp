#include "platform/renderer/depth.h"

#include <algorithm>
#include <atomic>

namespace
{

enum DepthMethod : int16_t { keep = 0, add = 1, subtract = 2, replace = 3 };

std::atomic<int16_t> selected_method = keep;

constexpr int64_t largest_stored = 0xFFFF;
constexpr int64_t largest_composed = 0xFFFFFF;

int64_t combined_depth(int16_t method, int64_t depth, uint32_t from, int64_t coverage, int32_t offset)
{
    const int64_t height = from & 0xFFFF;
    switch (method) {
    case add:
        return depth + height - flat_depth;
    case subtract:
        return depth - height + flat_depth;
    case replace:
        return depth + (height + offset - depth) * coverage / 255;
    }
    return depth;
}

void combine(int16_t method, uint32_t* to, const uint32_t* from, const uint32_t* pixels, int32_t offset, int32_t count)
{
    if (method == keep)
        return;
    for (int32_t i = 0; i < count; i++) {
        const int64_t depth = to[i] & 0xFFFFFF;
        const int64_t coverage = pixels ? 255 - (pixels[i] >> 24) : 255;
        const int64_t limit = depth <= largest_stored ? largest_stored : largest_composed;
        const int64_t result = std::clamp<int64_t>(combined_depth(method, depth, from[i], coverage, offset), 0, limit);
        to[i] = (to[i] & 0xFF000000) | uint32_t(result);
    }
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
