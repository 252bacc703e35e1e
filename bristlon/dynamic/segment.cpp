#include "bristlon/dynamic/segment.h"

namespace bristlon
{

SegmentScan::SegmentScan(const SegmentLine& line) : m_across(line.RunsAcross())
{
    constexpr float farthest = 1e6f;
    for (const float position : {line.x0, line.y0, line.x1, line.y1})
        if (!(std::abs(position) < farthest))
            return;
    // Pixels reach half a pixel to both sides of their number.
    const double along0 = (m_across ? line.x0 : line.y0) + 0.5, along1 = (m_across ? line.x1 : line.y1) + 0.5;
    const double place0 = (m_across ? line.y0 : line.x0) + 0.5, place1 = (m_across ? line.y1 : line.x1) + 0.5;
    if (along0 == along1)
        return;
    m_forward = along1 > along0;
    m_low = std::min(along0, along1);
    const double high = std::max(along0, along1);
    m_inverse_length = 1 / (high - m_low);
    m_place = m_forward ? place0 : place1;
    m_slope = (place1 - place0) / (along1 - along0);
    m_half_width = std::max(int32_t(0.5 * std::sqrt(1 + m_slope * m_slope) * 65536), 0x8000);
    m_first_row = int(std::floor(m_low));
    m_end_row = int(std::ceil(high));
    m_low_part = int((m_low - m_first_row) * whole);
    m_high_part = int((high - (m_end_row - 1)) * whole);
}

TNxRect SegmentScan::Bounds() const
{
    if (m_first_row >= m_end_row)
        return TNxRect::kEmpty;
    const double at_start = m_place + (m_first_row - m_low) * m_slope, at_end = m_place + (m_end_row - m_low) * m_slope;
    const double reach = m_half_width / 65536.0;
    const int first = int(std::floor(std::min(at_start, at_end) - reach));
    const int end = int(std::ceil(std::max(at_start, at_end) + reach));
    return m_across ? TNxRect(m_first_row, first, m_end_row, end) : TNxRect(first, m_first_row, end, m_end_row);
}

} // namespace bristlon
