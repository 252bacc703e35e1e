#include "tavolin/effects/box_blur.h"

#include "tavolin/document/rects.h"

#include <algorithm>
#include <numeric>

namespace
{

// Two passes with smaller boxes look rounder than one; small radii need one only.
struct BoxSizes {
    int reach, first, second;

    explicit BoxSizes(Fixed radius) : reach(std::max(radius, 0) >> 16)
    {
        first = reach <= 2 ? reach : 71 * reach / 100;
        second = reach <= 2 ? 0 : first;
    }
};

struct Span {
    int first, end;
};

Rect grown(Rect area, int by)
{
    return {to_short(area.top - by), to_short(area.left - by), to_short(area.bottom + by), to_short(area.right + by)};
}

// Each value of the span becomes the mean of a box around it.
void soften_rows(byte_area& pixels, Span rows, Span columns, int half)
{
    const int left = pixels.bounds.left, last = rect_width(pixels.bounds) - 1;
    std::vector<uint8_t> before(size_t(last) + 1);
    for (int v = rows.first; v < rows.end; ++v) {
        uint8_t* const row = pixels.Row(v);
        std::copy_n(row, before.size(), before.begin());
        const auto at = [&](int h) { return int(before[size_t(std::clamp(h - left, 0, last))]); };
        int sum = 0;
        for (int h = columns.first - half; h < columns.first + half; ++h)
            sum += at(h);
        for (int h = columns.first; h < columns.end; ++h) {
            sum += at(h + half);
            row[h - left] = uint8_t(sum / (2 * half + 1));
            sum -= at(h - half);
        }
    }
}

// The same downwards, for all columns at once.
void soften_columns(byte_area& pixels, Span rows, Span columns, int half)
{
    byte_area before = pixels;
    const int top = pixels.bounds.top, last = pixels.bounds.bottom - 1;
    const size_t left = size_t(columns.first - pixels.bounds.left), width = size_t(columns.end - columns.first);
    const auto at = [&](int v) { return before.Row(std::clamp(v, top, last)) + left; };
    std::vector<int> sums(width);
    const auto add = [&](int v, int sign) {
        const uint8_t* const row = at(v);
        for (size_t i = 0; i < width; ++i)
            sums[i] += sign * row[i];
    };
    for (int v = rows.first - half; v < rows.first + half; ++v)
        add(v, 1);
    for (int v = rows.first; v < rows.end; ++v) {
        add(v + half, 1);
        uint8_t* const row = pixels.Row(v) + left;
        for (size_t i = 0; i < width; ++i)
            row[i] = uint8_t(sums[i] / (2 * half + 1));
        add(v - half, -1);
    }
}

void soften(byte_area& pixels, const Rect& area, int half)
{
    const Rect inside = common_rect(area, pixels.bounds);
    const Rect wider = common_rect(grown(area, half), pixels.bounds);
    if (half == 0 || is_empty_rect(inside))
        return;
    soften_rows(pixels, {inside.top, inside.bottom}, {inside.left, inside.right}, half);
    soften_columns(pixels, {inside.top, inside.bottom}, {wider.left, wider.right}, half);
}

} // namespace

byte_area::byte_area(const Rect& area, uint8_t value)
    : bounds(area), values(size_t(std::max(rect_width(area), 0)) * size_t(std::max(rect_height(area), 0)), value)
{
}

uint8_t* byte_area::Row(int v)
{
    return &values[size_t(v - bounds.top) * size_t(rect_width(bounds))];
}

Rect box_blur_reach(const Rect& area, Fixed radius)
{
    const BoxSizes sizes(radius);
    return grown(area, sizes.reach + sizes.first + sizes.second);
}

void box_blur(byte_area& pixels, const Rect& area, Fixed radius)
{
    const BoxSizes sizes(radius);
    const Rect around = grown(area, sizes.reach);
    soften(pixels, around, sizes.first);
    soften(pixels, grown(around, sizes.first), sizes.second);
}

void box_filter_row(int width, std::span<const int32_t> source, std::span<int32_t> destination)
{
    const int length = int(source.size());
    if (width < 1 || width > length)
        return;
    int64_t sum = std::accumulate(source.begin(), source.begin() + width - 1, int64_t(0));
    for (int i = 0; i + width <= length; ++i) {
        sum += source[size_t(i + width - 1)];
        destination[size_t(i + width / 2)] = int32_t(sum / width);
        sum -= source[size_t(i)];
    }
}
