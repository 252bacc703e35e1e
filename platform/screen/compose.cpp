#include "platform/screen/compose.h"

#include "platform/drawing/vectors.h"
#include "platform/screen/region.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace
{
// Both channels of a 0x00AA00BB pair times weight / 255, each rounded to the nearest.
inline uint32_t scale_pair(uint32_t pair, uint32_t weight)
{
    const uint32_t product = pair * weight + 0x00800080;
    return ((product + ((product >> 8) & 0x00FF00FF)) >> 8) & 0x00FF00FF;
}

inline uint32_t scale_pixel(uint32_t pixel, uint32_t weight)
{
    return scale_pair(pixel & 0x00FF00FF, weight) | scale_pair((pixel >> 8) & 0x00FF00FF, weight) << 8;
}

// Both run on every pixel below a translucent window.
[[FOR_WIDE_VECTORS]] void fade_row(uint32_t* __restrict to, const uint32_t* __restrict from, int32_t count,
                                   uint32_t opacity)
{
#pragma omp simd
    for (int32_t i = 0; i < count; ++i)
        to[i] = scale_pixel(from[i], opacity) + scale_pixel(to[i], 255 - opacity);
}

[[FOR_WIDE_VECTORS]] void blend_row(uint32_t* __restrict to, const uint32_t* __restrict from, int32_t count,
                                    uint32_t opacity)
{
#pragma omp simd
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t over = scale_pixel(from[i], opacity);
        to[i] = over + scale_pixel(to[i], 255 - (over >> 24));
    }
}

template <class Mix>
void for_rows(const ComposeStep& step, Mix mix)
{
    const int32_t count = step.part.right - step.part.left;
    for (int32_t y = step.part.top; y < step.part.bottom; ++y)
        mix(step.frame.row(y) + step.part.left, step.source.row(y - step.dy) + step.part.left - step.dx, count);
}
} // namespace

void fill_part(const Surface& frame, const RECT& part, uint32_t colour)
{
    for (int32_t y = part.top; y < part.bottom; ++y)
        std::fill(frame.row(y) + part.left, frame.row(y) + part.right, colour);
}

void shade_part(const Surface& frame, const RECT& part, const RECT& window, int size)
{
    constexpr float darkest = 0.22f;
    const RECT caster = moved(window, 0, size / 4);
    for (int32_t y = part.top; y < part.bottom; ++y) {
        const float dy = float(std::max({caster.top - y, 0, y - caster.bottom + 1}));
        uint32_t* row = frame.row(y);
        for (int32_t x = part.left; x < part.right; ++x) {
            const float dx = float(std::max({caster.left - x, 0, x - caster.right + 1}));
            const float near = std::max(0.f, 1 - std::sqrt(dx * dx + dy * dy) / float(size));
            row[x] = scale_pixel(row[x], uint32_t(255 * (1 - darkest * near * near)));
        }
    }
}

void copy_part(const ComposeStep& step)
{
    for_rows(step, [](uint32_t* to, const uint32_t* from, int32_t count) {
        std::memcpy(to, from, size_t(count) * sizeof *to);
    });
}

void fade_part(const ComposeStep& step, uint32_t opacity)
{
    for_rows(step,
             [opacity](uint32_t* to, const uint32_t* from, int32_t count) { fade_row(to, from, count, opacity); });
}

void blend_part(const ComposeStep& step, uint32_t opacity)
{
    for_rows(step,
             [opacity](uint32_t* to, const uint32_t* from, int32_t count) { blend_row(to, from, count, opacity); });
}
