#include "tavolin/transforms/resized_areas.h"

#include "tavolin/document/rects.h"

#include <cmath>
#include <utility>

namespace
{

int rounded_down(int64_t number, int divisor)
{
    return int(number / divisor - (number % divisor < 0));
}

std::pair<int16_t, int16_t> part_of_database(const PaintedSide& painted, const ResizedSide& resized)
{
    const int before = resized.window - resized.first;
    return {to_short(std::max(painted.first + before, 0)), to_short(std::min(painted.end + before, resized.length))};
}

} // namespace

int scaled_side(int side, double factor)
{
    return std::max(1, int(side * factor + 0.5));
}

int scaled_place(int place, double factor)
{
    return int(std::floor(place * factor + 0.5));
}

ResizedSide ResizedSide::InDocument(int first, int length, int side, int new_side, double factor)
{
    ResizedSide result = {first, length};
    result.side = side;
    result.new_side = new_side;
    const int before = rounded_down(first, side), count = -rounded_down(-int64_t(first + length), side) - before;
    result.new_first = rounded_down(int64_t(first) * new_side, side);
    result.new_length = -rounded_down(-int64_t(first + length) * new_side, side) - result.new_first;
    if (std::max({count * side, count * new_side, result.new_length}) <= INT16_MAX) {
        result.window = before * side;
        result.window_length = count * side;
        result.new_window = before * new_side;
        result.new_window_length = count * new_side;
        return result;
    }
    result.alone = true; // lengths of 16 bits have no room for whole documents
    result.window = first;
    result.window_length = length;
    result.new_window = result.new_first = scaled_place(first, factor);
    result.new_window_length = result.new_length = scaled_side(length, factor);
    return result;
}

ResampleJob ResizedArea::Job() const
{
    ResampleJob job;
    job.source_height = down.window_length;
    job.source_width = across.window_length;
    job.height = down.new_window_length;
    job.width = across.new_window_length;
    job.first_needed = down.new_first - down.new_window;
    job.end_needed = job.first_needed + down.new_length;
    job.cubic = true;
    return job;
}

PaintedSide::PaintedSide(const ResizedSide& resized, int layer_first, int layer_end)
    : first(0), end(resized.window_length), new_first(0), new_end(resized.new_window_length)
{
    if (layer_first >= layer_end) // an empty layer, which may lie far from the picture
        return;
    if (layer_first == 0) {
        first = -resized.window;
        new_first = -resized.new_window;
    }
    if (layer_end == resized.side) {
        end = resized.side - resized.window;
        new_end = resized.new_side - resized.new_window;
    }
}

Rect PaintedPart::InDatabase(const ResizedArea& area) const
{
    const auto [top, bottom] = part_of_database(down, area.down);
    const auto [left, right] = part_of_database(across, area.across);
    return {top, left, bottom, right};
}
