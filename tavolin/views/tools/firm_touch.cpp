#include "tavolin/views/tools/firm_touch.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/painting/stroke.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Tools
{

namespace
{

constexpr double one = 65536;

// The way on which the dabs of a line cover a place, on the mean of those below the brush.
double way_over_a_place(const BrushVariant& brush, double pressure)
{
    const double smallest = brush.radius_animator == ExpressionSource::Pressure ? brush.min_radius_fraction : 1;
    return std::numbers::pi / 2 * brush.radius * (smallest + (1 - smallest) * pressure);
}

double distance(const BrushSavePnt& a, const BrushSavePnt& b)
{
    return std::hypot(double(a.x) - b.x, double(a.y) - b.y) / one;
}

BrushSavePnt part_of_way(BrushSavePnt from, const BrushSavePnt& to, double share)
{
    for (Fixed BrushSavePnt::*const value : {&BrushSavePnt::x, &BrushSavePnt::y, &BrushSavePnt::pressure})
        from.*value += Fixed((double(to.*value) - from.*value) * share);
    return from;
}

} // namespace

void FirmTouch::Begin(const BrushSavePnt& point)
{
    m_last = m_firmest = point;
    m_way = 0;
}

void FirmTouch::Add(const BrushSavePnt& point)
{
    if (!m_last)
        return;
    m_way += distance(*m_last, point);
    m_last = point;
    if (point.pressure > m_firmest.pressure)
        m_firmest = point;
}

void FirmTouch::Press(Fixed pressure)
{
    if (!m_last || pressure <= m_firmest.pressure)
        return;
    m_firmest = *m_last;
    m_firmest.pressure = pressure;
}

void FirmTouch::Finish()
{
    const std::optional<BrushSavePnt> last = std::exchange(m_last, {});
    const BrushVariant& brush = current_variant();
    if (!last || !paints_with_dry_stick(brush))
        return;
    const double way = way_over_a_place(brush, m_firmest.pressure / one), tremor = std::max(0.5, way / 16);
    double missing = way - m_way;
    if (missing <= 0)
        return;
    BrushSavePnt point = *last;
    const auto go_to = [&](const BrushSavePnt& place) {
        const double length = distance(point, place);
        const int32_t time = point.time + int32_t(length) + 1;
        point = length > missing ? part_of_way(point, place, missing / length) : place;
        point.time = time;
        missing -= length;
        stroke_continue_to(point);
    };
    BrushSavePnt left = m_firmest, right = m_firmest;
    left.x = fixed_sum(left.x, -Fixed(tremor / 2 * one));
    right.x = fixed_sum(right.x, Fixed(tremor / 2 * one));
    // Far beside a tiny view there is no place further to the left, and no way to go.
    for (go_to(m_firmest); missing > 0 && left.x > INT32_MIN;)
        go_to(point.x < m_firmest.x ? right : left);
}

} // namespace Tools
