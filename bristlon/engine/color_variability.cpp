#include "bristlon/engine/color_variability.h"

#include "bristlon/engine/expressions.h"
#include "bristlon/engine/gradient.h"
#include "bristlon/engine/pen_stroke.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/color_set_entry.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/shared/random.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>

namespace bristlon
{

DabJitterProc dab_jitter_proc;

namespace
{

// A random part of the jitter, to both sides.
Fixed scatter(float jitter)
{
    return FixMul(2 * random_u16() - fixed_one, to_fixed(jitter));
}

Fixed fraction_of(int32_t byte)
{
    return FixRatio(int16_t(byte), 255);
}

int32_t byte_of(Fixed fraction)
{
    return fixed_round(FixMul(fraction, 255 << 16));
}

bool is_jittered()
{
    return variant().h_jitter > 0 || variant().s_jitter > 0 || variant().v_jitter > 0;
}

Fixed jittered(int32_t byte, float jitter)
{
    const Fixed fraction = fraction_of(byte);
    return jitter > 0 ? std::clamp(fraction + scatter(jitter), 0, fixed_one) : fraction;
}

// Once around the wheel at most.
Fixed jittered_hue(int32_t byte, float jitter)
{
    Fixed hue = fraction_of(byte);
    if (jitter > 0)
        hue += scatter(jitter);
    return hue < 0 ? hue + fixed_one : hue > fixed_one ? hue - fixed_one : hue;
}

} // namespace

bool jitter_hsvcolor(BrushCMPMessage message, const BrushTrackingState*, uint32_t* color)
{
    if (message == BrushCMPMessage::WorksInHLS)
        return true;
    if (message == BrushCMPMessage::IsActive || !is_jittered())
        return is_jittered();
    const Fixed hue = jittered_hue(int32_t(*color >> 24), variant().h_jitter);
    const Fixed varied = jittered(red_of(*color), variant().s_jitter);
    const Fixed saturation = red_of(*color) == 0 ? 0 : varied; // greys have no hue that could grow stronger
    const Fixed lightness = jittered(green_of(*color), variant().v_jitter);
    // A full turn is the first hue again, so it counts 256 steps.
    const int32_t hue_byte = fixed_round(FixMul(hue, 256 << 16)) & 0xFF;
    *color = pack_pixel(hue_byte, byte_of(saturation), byte_of(lightness), 0);
    return true;
}

bool jitter_rgbcolor(BrushCMPMessage message, const BrushTrackingState*, uint32_t* color)
{
    if (message == BrushCMPMessage::WorksInHLS)
        return false;
    if (message == BrushCMPMessage::IsActive || !is_jittered())
        return is_jittered();
    // One after the other: compilers take arguments in either order, and recorded strokes would have other colours.
    const Fixed red = jittered(red_of(*color), variant().h_jitter);
    const Fixed green = jittered(green_of(*color), variant().s_jitter);
    const Fixed blue = jittered(blue_of(*color), variant().v_jitter);
    *color = pack_pixel(0, byte_of(red), byte_of(green), byte_of(blue));
    return true;
}

bool random_gradation_color(BrushCMPMessage message, const BrushTrackingState*, uint32_t* color)
{
    if (message != BrushCMPMessage::Vary)
        return message == BrushCMPMessage::IsActive;
    *color = gradient_at(float(random_u16()) / 65536);
    return true;
}

bool random_color_set_color(BrushCMPMessage message, const BrushTrackingState*, uint32_t* color)
{
    if (message != BrushCMPMessage::Vary)
        return message == BrushCMPMessage::IsActive;
    const Handle set = *context.color_set;
    if (!set || !*set || *context.color_set_count <= 0)
        return false;
    const auto* entries = reinterpret_cast<const ColorSetEntry*>(*set);
    *color = entries[random_u16() * *context.color_set_count >> 16].rgb;
    return true;
}

bool gradation_color(BrushCMPMessage message, const BrushTrackingState* state, uint32_t* color)
{
    if (message == BrushCMPMessage::WorksInHLS)
        return false;
    const bool active = variant().graduation_animator != ExpressionSource::None;
    if (message == BrushCMPMessage::IsActive || !state)
        return active && message == BrushCMPMessage::IsActive;
    const Fixed share = eval_expression(color_expression(), *state);
    *color = change_colors(*context.secondary_color, *color, [=](int32_t second, int32_t main) {
        return std::clamp(second + fixed_round(FixMul(share, (main - second) * 65536)), 0, 255);
    });
    return true;
}

void jitter_dab_position(Fixed* position, const BrushTrackingState& state)
{
    const Fixed angle = FixMul(random_u16(), fixed_two_pi);
    const Fixed strength = eval_expression(jitter_expression(), state);
    const Fixed reach = FixMul(random_u16(), to_fixed(variant().jitter));
    const Fixed distance = FixMul(FixMul(reach, *context.current_dab_size), strength);
    position[0] = fixed_sum(position[0], FixMul(distance, FracCos(angle) >> 14));
    position[1] = fixed_sum(position[1], FixMul(distance, FracSin(angle) >> 14));
}

} // namespace bristlon

void set_standard_store_level_procs()
{
    using namespace bristlon;
    static constexpr ColorVariabilityProc by_type[] = {jitter_hsvcolor, jitter_rgbcolor, random_gradation_color,
                                                       random_color_set_color};
    const BrushVariant& brush = variant();
    dab_jitter_proc = brush.jitter > 0 ? jitter_dab_position : nullptr;

    ColorVariabilityProc& chosen = *context.color_variability_proc;
    if (size_t(brush.color_variability_type) < std::size(by_type))
        chosen = by_type[size_t(brush.color_variability_type)];
    *context.color_variability_proc_saved = chosen;
    if (!chosen || !chosen(BrushCMPMessage::IsActive, nullptr, nullptr))
        chosen = brush.graduation_animator == ExpressionSource::None ? nullptr : gradation_color;
}
