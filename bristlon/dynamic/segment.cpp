#include "bristlon/dynamic/segment.h"

namespace bristlon
{

SegmentScan::SegmentScan(const SegmentLine& line) : across_(line.RunsAcross())
{
    constexpr float farthest = 1e6f;
    for (const float position : {line.x0, line.y0, line.x1, line.y1})
        if (!(std::abs(position) < farthest))
            return;
    // Pixels reach half a pixel to both sides of their number.
    const double along0 = (across_ ? line.x0 : line.y0) + 0.5, along1 = (across_ ? line.x1 : line.y1) + 0.5;
    const double place0 = (across_ ? line.y0 : line.x0) + 0.5, place1 = (across_ ? line.y1 : line.x1) + 0.5;
    if (along0 == along1)
        return;
    forward_ = along1 > along0;
    low_ = std::min(along0, along1);
    const double high = std::max(along0, along1);
    inverse_length_ = 1 / (high - low_);
    place_ = forward_ ? place0 : place1;
    slope_ = (place1 - place0) / (along1 - along0);
    half_width_ = std::max(int32_t(0.5 * std::sqrt(1 + slope_ * slope_) * 65536), 0x8000);
    first_row_ = int(std::floor(low_));
    end_row_ = int(std::ceil(high));
    low_part_ = int((low_ - first_row_) * whole);
    high_part_ = int((high - (end_row_ - 1)) * whole);
}

TNxRect SegmentScan::Bounds() const
{
    if (first_row_ >= end_row_)
        return TNxRect::kEmpty;
    const double at_start = place_ + (first_row_ - low_) * slope_, at_end = place_ + (end_row_ - low_) * slope_;
    const double reach = half_width_ / 65536.0;
    const int first = int(std::floor(std::min(at_start, at_end) - reach));
    const int end = int(std::ceil(std::max(at_start, at_end) + reach));
    return across_ ? TNxRect(first_row_, first, end_row_, end) : TNxRect(first, first_row_, end, end_row_);
}

} // namespace bristlon
