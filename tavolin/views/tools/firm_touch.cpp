#include "tavolin/views/tools/firm_touch.h"

#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/painting/engine_state.h"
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
    m_way += std::hypot(double(point.x) - m_last->x, double(point.y) - m_last->y) / one;
    m_last = point;
    if (point.pressure > m_firmest.pressure)
        m_firmest = point;
}

void FirmTouch::Finish()
{
    const std::optional<BrushSavePnt> last = std::exchange(m_last, {});
    const BrushVariant& brush = current_variant();
    if (!last || !paints_with_dry_stick(brush))
        return;
    const double way = way_over_a_place(brush, m_firmest.pressure / one), missing = way - m_way;
    const double tremor = std::max(0.5, way / 16);
    BrushSavePnt point = m_firmest;
    point.time = last->time;
    for (int i = 0; i < missing / tremor; ++i) {
        ++point.time;
        point.x = m_firmest.x + (i % 2 ? 0 : Fixed(tremor * one));
        stroke_continue_to(point);
    }
}

} // namespace Tools
