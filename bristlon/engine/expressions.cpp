#include "bristlon/engine/expressions.h"

#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/shared/random.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <numbers>

namespace bristlon
{

namespace
{

using std::numbers::pi;

std::atomic<Fixed> smoothed_velocity = fixed_one;

// Fast strokes give little. All properties share one value, which changes by small steps only.
Fixed velocity(const BrushTrackingState& state)
{
    constexpr Fixed largest_change = 1024;
    const BrushVariant& brush = variant();
    const bool own = brush.use_brush_tracking;
    const Fixed scale = own ? to_fixed(brush.brush_tracking_vscale) : *context.brush_tracking_scale;
    const Fixed power = own ? to_fixed(brush.brush_tracking_vpower) : *context.brush_tracking_power;
    const Fixed speed = std::min(FixDiv(state.distance, FixMul(scale, to_fixed(brush.velocity_bias))), fixed_one);
    const Fixed wanted = fixed_one - fixed_pow(speed, power);

    Fixed before = smoothed_velocity.load(std::memory_order_relaxed);
    Fixed after;
    do
        after = std::clamp(wanted, before - largest_change, before + largest_change);
    while (!smoothed_velocity.compare_exchange_weak(before, after, std::memory_order_relaxed));
    return after;
}

Fixed direction_match(const BrushTrackingState& state, float direction)
{
    const Fixed along =
        FixMul(state.step_x, to_fixed(std::cos(direction))) + FixMul(state.step_y, to_fixed(std::sin(direction)));
    return FixMul(along, along);
}

Fixed stroke_turn(const BrushTrackingState& state, AngleKind kind)
{
    const Fixed turn = kind == AngleKind::HalfTurn ? fixed_two_pi / 2 : fixed_two_pi;
    Fixed rest = 1 - FixDiv(FixATan2(state.step_x, state.step_y), turn);
    while (rest > fixed_one)
        rest -= fixed_one;
    while (rest < 0)
        rest += fixed_one;
    return rest;
}

Fixed pen_turn(Fixed turn, const Expression& expression)
{
    if (expression.angle == AngleKind::FullTurnSeen || expression.angle == AngleKind::HalfTurn)
        turn -= to_fixed(context.view_rotation() / 65536.0 / (2 * pi));
    if (expression.angle == AngleKind::HalfTurn)
        turn *= 2;
    turn &= 0xFFFF;
    return expression.is_size ? to_fixed(1 - std::sin(turn / 65536.0 * pi)) : turn;
}

Fixed value_of(const Expression& expression, const BrushTrackingState& state)
{
    const BrushSavePnt& pen = *state.point;
    switch (expression.source) {
    case ExpressionSource::Velocity:
        return velocity(state);
    case ExpressionSource::Angle:
        return expression.angle == AngleKind::Match ? direction_match(state, expression.direction)
                                                    : stroke_turn(state, expression.angle);
    case ExpressionSource::Pressure:
        return pen.pressure;
    case ExpressionSource::Wheel:
        return pen.wheel;
    case ExpressionSource::Tilt:
        return pen.tilt;
    case ExpressionSource::Bearing:
        return pen_turn(pen.bearing, expression);
    case ExpressionSource::Rotation:
        return pen_turn(pen.rotation, expression);
    case ExpressionSource::Clone:
        return clone_luminance(pen);
    case ExpressionSource::Random:
        return random_u16();
    default:
        return fixed_one;
    }
}

Expression expression(ExpressionSource source, uint32_t invert_flag, float direction)
{
    return {source, (variant().behavior_flags & invert_flag) != 0, direction};
}

} // namespace

Fixed eval_expression(const Expression& expression, const BrushTrackingState& state)
{
    const Fixed value = std::clamp(value_of(expression, state), 0, fixed_one);
    return expression.inverted ? fixed_one - value : value;
}

void reset_velocity()
{
    smoothed_velocity = fixed_one;
}

Fixed clone_luminance(const BrushSavePnt& point)
{
    if (!context.clone_source())
        return fixed_one;
    return luminance(clone_color_at(int16_t(point.x >> 16), int16_t(point.y >> 16))) * 257;
}

Expression size_expression()
{
    Expression size = expression(variant().radius_animator, BehaviorFlags::SizeInvert, variant().direction_size);
    size.is_size = true;
    return size;
}

Expression angle_expression(AngleKind kind)
{
    Expression angle = expression(variant().angle_animator, BehaviorFlags::AngleInvert, variant().direction_angle);
    angle.angle = kind;
    return angle;
}

Expression jitter_expression()
{
    return expression(variant().jitter_animator, BehaviorFlags::JitterInvert, variant().direction_jitter);
}

Expression opacity_expression()
{
    return expression(variant().opacity_animator, BehaviorFlags::OpacityInvert, variant().direction_opacity);
}

Expression grain_expression()
{
    return expression(variant().grain_animator, BehaviorFlags::GrainInvert, variant().direction_grain);
}

Expression color_expression()
{
    return expression(variant().graduation_animator, BehaviorFlags::ColorInvert, variant().direction_color);
}

Expression bleed_expression()
{
    return expression(variant().bleed_animator, BehaviorFlags::BleedInvert, variant().direction_bleed);
}

Expression resaturation_expression()
{
    return expression(variant().resat_animator, BehaviorFlags::ResaturationInvert, variant().direction_resaturation);
}

Expression depth_expression()
{
    return expression(variant().depth_animator, BehaviorFlags::DepthInvert, variant().direction_depth);
}

Expression feature_size_expression()
{
    return expression(variant().feature_size_animator, BehaviorFlags::FeatureSizeInvert, variant().direction_feature);
}

Expression flow_expression()
{
    return expression(variant().flow_animator, BehaviorFlags::FlowInvert, variant().direction_flow);
}

Expression volume_expression()
{
    return expression(variant().volume_animator, BehaviorFlags::VolumeInvert, variant().direction_volume);
}

Expression rank_expression(int rank)
{
    const ExpressionSource sources[] = {variant().rank1_animator, variant().rank2_animator, variant().rank3_animator};
    constexpr uint32_t first_flag = 0x20000;
    Expression index = expression(sources[rank], first_flag << rank, variant().direction_rank);
    index.angle = AngleKind::FullTurn;
    return index;
}

Fixed expressed(float value, const Expression& expression, const BrushTrackingState& state)
{
    return FixMul(eval_expression(expression, state), to_fixed(value));
}

} // namespace bristlon
