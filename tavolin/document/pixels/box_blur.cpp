#include "tavolin/document/pixels/box_blur.h"

#include "tavolin/document/rects.h"
#include "tavolin/document/row_bands.h"

#include <algorithm>
#include <numeric>
#include <vector>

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

// Divides sums of so many bytes. Exact, and faster than a division for each pixel.
class MeanOf
{
public:
    explicit MeanOf(int count) : m_factor((uint64_t(1) << 32) / uint64_t(count) + 1) {}
    uint8_t operator()(int sum) const { return uint8_t(uint64_t(uint32_t(sum)) * m_factor >> 32); }

private:
    const uint64_t m_factor;
};

// Each value of the span becomes the mean of a box around it.
void soften_rows(ByteArea& pixels, Span rows, Span columns, int half)
{
    const int left = pixels.bounds.left, last = rect_width(pixels.bounds) - 1, length = columns.end - columns.first;
    const MeanOf mean(2 * half + 1);
    std::vector<uint8_t> before(size_t(length + 2 * half)); // beyond the edge, too
    for (int v = rows.first; v < rows.end; ++v) {
        uint8_t* const row = pixels.Row(v);
        const int first = columns.first - half - left;
        if (std::equal(row + 1, row + last + 1, row)) // all alike
            continue;
        const int begin = std::max(first, 0), end = std::min(first + int(before.size()), last + 1);
        std::fill_n(before.begin(), begin - first, row[0]);
        std::copy(row + begin, row + end, before.begin() + (begin - first));
        std::fill(before.begin() + (end - first), before.end(), row[last]);
        int sum = std::accumulate(before.begin(), before.begin() + 2 * half, 0);
        uint8_t* const changed = row + (columns.first - left);
        for (int i = 0; i < length; ++i) {
            sum += before[size_t(i + 2 * half)];
            changed[i] = mean(sum);
            sum -= before[size_t(i)];
        }
    }
}

// The same downwards, for all columns at once.
void soften_columns(ByteArea& pixels, Span rows, Span columns, int half)
{
    const int top = pixels.bounds.top, last = pixels.bounds.bottom - 1;
    const size_t left = size_t(columns.first - pixels.bounds.left), width = size_t(columns.end - columns.first);
    const auto row_of = [&](int v) { return pixels.Row(v) + left; };
    // What the rows behind the present one were before they changed, as far as a box reaches.
    const size_t kept = size_t(half) + 1;
    std::vector<uint8_t> before(kept * width);
    const auto before_of = [&](int v) { return &before[size_t(v - top) % kept * width]; };

    const MeanOf mean(2 * half + 1);
    std::vector<int> sums(width);
    const auto add = [&](const uint8_t* row, int sign) {
        for (size_t i = 0; i < width; ++i)
            sums[i] += sign * row[i];
    };
    for (int v = std::max(rows.first - half - 1, top); v < rows.first; ++v)
        std::copy_n(row_of(v), width, before_of(v));
    for (int v = rows.first - half; v <= rows.first + half; ++v)
        add(row_of(std::clamp(v, top, last)), 1);
    for (int v = rows.first; v < rows.end; ++v) {
        uint8_t* const row = row_of(v);
        const uint8_t* const left_out = v == rows.first ? nullptr : before_of(std::max(v - 1 - half, top));
        const uint8_t* const taken_in = row_of(std::min(v + half, last));
        const bool is_as_above = left_out && std::equal(left_out, left_out + width, taken_in);
        if (left_out && !is_as_above) {
            add(left_out, -1);
            add(taken_in, 1);
        }
        std::copy_n(row, width, before_of(v));
        if (is_as_above)
            std::copy_n(row_of(v - 1), width, row);
        else
            std::ranges::transform(sums, row, mean);
    }
}

void soften(ByteArea& pixels, const Rect& area, int half)
{
    const Rect inside = common_rect(area, pixels.bounds);
    const Rect wider = common_rect(grown(area, half), pixels.bounds);
    if (half == 0 || is_empty_rect(inside))
        return;
    RowBands(inside).ForEach([&](size_t, int first, int end) {
        soften_rows(pixels, {first, end}, {inside.left, inside.right}, half);
    });
    // Strips of columns are to each other as rows are.
    RowBands(wider.left, wider.right, rect_height(inside)).ForEach([&](size_t, int first, int end) {
        soften_columns(pixels, {inside.top, inside.bottom}, {first, end}, half);
    });
}

} // namespace

ByteArea::ByteArea(const Rect& area)
    : bounds(area),
      count(size_t(std::max(rect_width(area), 0)) * size_t(std::max(rect_height(area), 0))),
      values(std::make_unique_for_overwrite<uint8_t[]>(count))
{
}

// The threads that fill it are the first to touch its memory, which takes time.
ByteArea::ByteArea(const Rect& area, uint8_t value) : ByteArea(area)
{
    if (count > 0)
        RowBands(area).ForEach([&](size_t, int first, int end) {
            std::fill_n(Row(first), size_t(end - first) * size_t(rect_width(area)), value);
        });
}

uint8_t* ByteArea::Row(int v)
{
    return &values[size_t(v - bounds.top) * size_t(rect_width(bounds))];
}

Rect box_blur_reach(const Rect& area, Fixed radius)
{
    const BoxSizes sizes(radius);
    return grown(area, sizes.reach + sizes.first + sizes.second);
}

void box_blur(ByteArea& pixels, const Rect& area, Fixed radius)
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
