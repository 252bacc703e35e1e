#include "bristlon/dynamic/oil/oil_values.h"

#include "bristlon/dynamic/step_expression.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace bristlon
{

namespace
{

constexpr float full_amount_of_paint = 1000000;

// Brush files may hold any number.
int32_t amount_of(float share, float more = 0)
{
    const float amount = share * full_amount_of_paint + more;
    return amount > 0 ? int32_t(std::min(amount, 2 * full_amount_of_paint)) : 0;
}

// Grows ever faster.
float blend_curve(float blend)
{
    if (!(blend > 0))
        return 0;
    if (blend <= 0.25f)
        return blend + 0.25f;
    if (blend <= 0.5f)
        return 7 * blend - 1.25f;
    if (blend <= 0.75f)
        return 21 * blend - 8.25f;
    return 50 * blend - 30;
}

} // namespace

void OilValues::ReadVariant()
{
    constexpr float least_load = 10000, shortest_trail = 10000;
    const BrushVariant& brush = variant();
    wetness = brush.oil_wetness;
    wet_amount = amount_of(wetness);
    load = brush.oil_load > 0 ? amount_of(brush.oil_load, least_load) : 0;
    trail_length =
        std::max(brush.oil_trailoff * (load > 0 ? float(load) * 0.5f : full_amount_of_paint * 0.25f), shortest_trail);
    viscosity = brush.oil_viscosity * 10000;
    blend = 0.5f * blend_curve(brush.oil_blend) * (1 + (0.5f - brush.oil_viscosity) * 0.25f) *
            (1 + (brush.oil_wetness - 0.5f) * 0.25f);
    bristling = brush.oil_bristling;
    clumpiness = brush.oil_clumpiness;
}

void OilValues::StartStroke()
{
    ReadVariant();
    angle = 0;
    grain_factor = 1;
    grain_inverse = 1 - variant().grain;
    grain_curve = grain_inverse <= 0 ? 0 : grain_inverse < 0.25f ? std::sqrt(grain_inverse) : 2 * grain_inverse;
    const float low = *context.paper_grain_min, high = *context.paper_grain_max;
    if (high < (high - low) * grain_curve + low)
        grain_curve *= grain_curve;
    if (stroke.paints_depth) {
        depth_scale = variant().depth * 255;
        depth_scale_inverse = depth_scale > 0 ? 1 / depth_scale : 0;
    }
}

void OilValues::FollowPen(const BrushTrackingState& pen)
{
    constexpr float pi = std::numbers::pi_v<float>;
    const BrushVariant& brush = variant();
    // It lies across its way by itself.
    has_angle = brush.angle_animator != ExpressionSource::None && brush.angle_animator != ExpressionSource::Angle;
    if (has_angle)
        angle = expression_value(angle_expression(AngleKind::FullTurnSeen), pen) * 2 * pi + pi / 2;
    size = brush.min_radius_fraction + (1 - brush.min_radius_fraction) * expression_value(size_expression(), pen);
    if (stroke.paints_depth)
        depth_factor = expression_value(depth_expression(), pen);
    pressure = std::clamp(float(pen.point->pressure) / 65536, 0.0f, 1.0f);
    wetness = (pressure * 0.5f + 0.5f) * brush.oil_wetness;
    wet_amount = amount_of(wetness);
    opacity = expression_value(opacity_expression(), pen);
    if (brush.grain_animator != ExpressionSource::None)
        grain_factor = expression_value(grain_expression(), pen) * 0.5f + 0.5f;
}

} // namespace bristlon
