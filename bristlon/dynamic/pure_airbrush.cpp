#include "bristlon/dynamic/pure_airbrush.h"

#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/dynamic/deposit.h"
#include "bristlon/dynamic/profile_weight.h"
#include "bristlon/dynamic/spray_cone.h"
#include "bristlon/dynamic/step_plan.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/expressions.h"
#include "bristlon/engine/gradient.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/random.h"

#include <algorithm>
#include <cmath>
#include <vector>

using namespace bristlon;

namespace
{

using Vector = SprayVector;

float dot(const Vector& a, const Vector& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

class PaintCone
{
public:
    PaintCone(const Vector& apex, const SprayAxes& axes, float spread, float opacity, uint32_t color, uint32_t number)
        : m_apex(apex), m_axes(axes), m_rim(std::cos(spread)), m_opacity(opacity), m_color(color), m_number(number)
    {
    }

    PaintCone Moved(int32_t h, int32_t v) const
    {
        PaintCone moved = *this;
        moved.m_apex.x += float(h);
        moved.m_apex.y += float(v);
        return moved;
    }

    // Of the ellipse in which it meets the paper; empty when it reaches the horizon.
    TNxRect Bounds() const
    {
        const double ax = m_axes.axis.x, ay = m_axes.axis.y, x = m_apex.x, y = m_apex.y, h = m_apex.z;
        const double rim = double(m_rim) * m_rim, o = -double(dot(m_axes.axis, m_apex));
        const double a = ax * ax - rim, b = 2 * ax * ay, c = ay * ay - rim;
        const double d = 2 * (ax * o + rim * x), e = 2 * (ay * o + rim * y);
        const double f = o * o - rim * (x * x + y * y + h * h);
        const double g = b * b - 4 * a * c;
        if (!(g < 0))
            return TNxRect::kEmpty;
        const auto extremes = [g](double linear, double constant, float* low, float* high) {
            const double root = linear * linear - 4 * g * constant;
            if (!(root > 0))
                return false;
            *low = float((-linear + std::sqrt(root)) / (2 * g)); // g is negative
            *high = float((-linear - std::sqrt(root)) / (2 * g));
            return true;
        };
        float left, right, top, bottom;
        if (!extremes(2 * b * e - 4 * c * d, e * e - 4 * c * f, &left, &right) ||
            !extremes(2 * b * d - 4 * a * e, d * d - 4 * a * f, &top, &bottom))
            return TNxRect::kEmpty;
        return pixels_around(left, top, right, bottom);
    }

    void Paint(const PaintedTile& tile, const TNxRect& window) const
    {
        const float steps = 1 / (1 - m_rim);
        for (int v = window.top; v < window.bottom; ++v)
            for (int h = window.left; h < window.right; ++h) {
                const Vector way = {float(h) - m_apex.x, float(v) - m_apex.y, -m_apex.z};
                const float length = std::sqrt(dot(way, way));
                const float closeness = dot(m_axes.axis, way) / length;
                if (!(closeness > m_rim))
                    continue;
                float weight = profile_weight(variant().profile, (closeness - m_rim) * steps) * m_opacity;
                const uint32_t color =
                    ColorAt(dot(way, m_axes.right) / length + 0.5f, dot(way, m_axes.down) / length + 0.5f);
                if (variant().brush_source == BrushSource::PatternWithMask)
                    weight *= float(255 - (color >> 24)) / 255;
                tile.Paint(h, v, color, to_fixed(weight < faintest ? InDrops(weight, h, v) : weight));
            }
    }

private:
    // Less would reach one colour channel and not the next: rather this much, and now and then.
    static constexpr float faintest = 0.03f;

    float InDrops(float weight, int h, int v) const
    {
        const float lot = float(lot_at(h + m_origin.h, v + m_origin.v, m_number * 0xC2B2AE3Du) >> 8) * 0x1p-24f;
        return lot * faintest < weight ? faintest : 0;
    }

    uint32_t ColorAt(float across, float down) const
    {
        switch (variant().brush_source) {
        case BrushSource::Gradient:
            return gradient_at(across);
        case BrushSource::GradientRepeat:
            return gradient_at(down);
        case BrushSource::Pattern:
        case BrushSource::PatternWithMask:
            return sample_source_image(down, across, m_color);
        default:
            return m_color;
        }
    }

    Vector m_apex;
    SprayAxes m_axes; // across: the sine of the angle between the axis and the rim
    float m_rim;      // and its cosine
    float m_opacity;
    uint32_t m_color;
    uint32_t m_number; // in the stroke: drops of a hand that rests fall elsewhere each time
    Point m_origin = painted_origin();
};

// `part`: of the paint, where several share it.
PaintCone cone_for(const PointGeometry& from, const PointGeometry& to, bool turned, float part, uint32_t number)
{
    const BrushVariant& brush = variant();
    float height = brush.radius, opacity = brush.opacity;
    if (brush.radius_animator == ExpressionSource::Pressure) {
        const bool inverted = brush.behavior_flags & BehaviorFlags::SizeInvert;
        const float share = inverted ? 1 - from.pressure : from.pressure;
        height *= brush.min_radius_fraction + share * (1 - brush.min_radius_fraction);
    }
    if (brush.opacity_animator == ExpressionSource::Pressure)
        opacity *= from.pressure;
    opacity = changed_part(opacity, part);
    uint32_t color = takes_clone_color() ? mapped_clone_color(from.x, from.y) : *context.main_color;
    if (!takes_clone_color())
        host.cmyk_preview_color(&color);
    const SprayAxes axes(to.tilt, to.bearing, turned, std::sin(brush.spread));
    return {{from.x, from.y, height}, axes, brush.spread, opacity, color, number};
}

// A quick hand goes farther between two samples than a small spot is wide.
std::vector<PaintCone> cones_between(PointGeometry from, const PointGeometry& to, bool turned, uint32_t& cones_before)
{
    constexpr float longest_way = 0.25f; // radii
    constexpr float most = 100;
    const float x = to.x - from.x, y = to.y - from.y, reach = std::max(variant().radius, 1.0f) * longest_way;
    const int count = int(std::clamp(std::ceil(std::hypot(x, y) / reach), 1.0f, most));
    std::vector<PaintCone> cones;
    for (int i = 0; i < count; ++i) {
        cones.push_back(cone_for(from, to, turned, 1.0f / float(count), cones_before++));
        from.x += x / float(count);
        from.y += y / float(count);
    }
    return cones;
}

} // namespace

void CPureAirbrush::StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first, bool,
                             bool option_key)
{
    if (first) {
        m_cones = 0;
        return;
    }
    const std::vector<PaintCone> cones =
        cones_between(point_geometry(*previous), point_geometry(*current), option_key, m_cones);
    set_depth_amount(expressed(variant().depth, depth_expression(), *current));
    TNxRect dirty = TNxRect::kInvalid;
    const auto project = [&](TileOp op) {
        StepPlan<PaintCone> plan(*this, op);
        for (const PaintCone& cone : cones)
            for (const WrappedCopies::Step& copy : plan.copies()) {
                const PaintCone moved = cone.Moved(copy.h, copy.v);
                plan.Add(moved.Bounds(), moved);
            }
        plan.PaintItems(variant().brush_source);
        dirty.Union(plan.painted());
    };
    if (stroke.paints_color)
        project(color_op(*this));
    if (stroke.paints_depth)
        project(TileOp::Depth);
    Update(dirty, false);
}
