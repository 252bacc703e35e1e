#include "bristlon/engine/rake.h"

#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/color_variability.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/engine.h"
#include "bristlon/engine/expressions.h"
#include "bristlon/engine/pattern_copies.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/mixing.h"
#include "bristlon/store/selected_area.h"
#include "bristlon/store/well.h"
#include "bristlon/store/well_steps.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <span>
#include <utility>

using namespace bristlon;

namespace
{

constexpr Fixed pi = fixed_two_pi / 2, half_pi = fixed_two_pi / 4;
constexpr Fixed smallest_spacing = fixed_one / 64;

std::array<bristle, 30> rake_bristles;
Fixed rake_direction, last_direction;
BrushSavePnt last_point;
std::optional<StrokeParams> resting; // the stroke's, until it moves

std::span<bristle> bristles_in_use()
{
    return std::span(rake_bristles).first(size_t(std::clamp<int>(variant().njitter, 0, int(rake_bristles.size()))));
}

Fixed shorter_turn(Fixed angle)
{
    return angle < -pi ? angle + fixed_two_pi : angle > pi ? angle - fixed_two_pi : angle;
}

Point pixel_at(const BrushSavePnt& point)
{
    return {int16_t(fixed_round(point.y)), int16_t(fixed_round(point.x))};
}

Fixed distance(const BrushSavePnt& a, const BrushSavePnt& b)
{
    return hypot_long(fixed_sum(a.x, -int64_t(b.x)), fixed_sum(a.y, -int64_t(b.y)));
}

uint32_t rake_canvas_pixel(Point where, uint32_t own)
{
    if (const std::optional<uint32_t> grey = edited_channel_color(where))
        return *grey;
    const bool digital_wet = is_digital_wet_method(variant().pen_type);
    const int kind = variant().wet ? kSecondDatabase : digital_wet ? kWetDatabase : kPixelDatabase;
    uint32_t pixel = host.get_database_pixel(context.stroke_layer(), kind, where.h, where.v);
    if (digital_wet && pixel == 0)
        pixel = 0xFFFFFFFF;
    if (kind == kPixelDatabase && variant().resat != 0 && !is_in_reach(where.h, where.v))
        return own;
    if (kind == kPixelDatabase && meets_clear_pixels() && !smears_layer())
        return taken_up(own, pixel);
    const bool clear = pixel >> 24 == 0xFF;
    return clear && !paints_document() && !smears_layer() ? context.stroke_document()->paper_color : pixel;
}

// New paint, or what lies there, or a mixture.
uint32_t color_on_canvas(Point where, uint32_t own)
{
    const float resat = variant().resat;
    if (resat == 1)
        return own;
    const uint32_t under = rake_canvas_pixel(where, own);
    return resat == 0 ? under : blend_pixels_f(under, own, resat);
}

Fixed reach_of_rake()
{
    return to_fixed(variant().bristle_scale * variant().radius);
}

// Gives every bristle its colour for the stroke.
void color_bristles(Point where)
{
    const bool cloned = variant().clone_sample && context.clone_source();
    const uint32_t own = brush_state().current_color;
    const uint32_t base = cloned ? clone_pixel_at(where) : color_on_canvas(where, own);
    const bool varies = jitter_hsvcolor(BrushCMPMessage::IsActive, nullptr, nullptr);
    const uint32_t hls = !cloned && variant().resat == 1 ? *context.main_color_hls : rgb_to_hls(base);
    for (bristle& each : bristles_in_use()) {
        each.color = base;
        if (varies) {
            uint32_t own_hls = hls;
            jitter_hsvcolor(BrushCMPMessage::Vary, nullptr, &own_hls);
            each.color = hls_to_rgb(own_hls);
            if (!cloned)
                host.cmyk_preview_color(&each.color);
        }
    }
}

// How the rake stands at a pen point.
struct RakePose {
    Fixed heading; // the stroke's, near the last one
    Fixed reach;   // sideways, for one radian
    Fixed contact; // bristles within this angle of the middle touch the paper
};

Fixed turn_rake(Fixed direction)
{
    if (variant().turn == 0)
        return direction;
    Fixed heading = direction;
    if (direction < last_direction - pi)
        heading += fixed_two_pi;
    else if (direction > last_direction + pi)
        heading -= fixed_two_pi;
    rake_direction = shorter_turn(rake_direction + FixMul(to_fixed(variant().turn), heading - last_direction));
    last_direction = direction;
    return heading;
}

RakePose pose_at(const BrushSavePnt& pen, Fixed heading)
{
    const Fixed reach = reach_of_rake(), contact = to_fixed(variant().contact_angle);
    if (variant().pressure_radius)
        return {heading, FixMul(reach, pen.pressure), contact};
    return {heading, reach, FixMul(contact, pen.pressure)};
}

void place_bristle(bristle& each, const BrushSavePnt& pen, const RakePose& pose)
{
    const Fixed offset = shorter_turn(Fixed(each.angle) - rake_direction);
    BristleState& now = each.current;
    now.touching = std::abs(offset) <= pose.contact;
    now.size = fixed_one;
    now.grain = now.opacity = 0;
    // The contact zone spans half a turn from edge to edge.
    const Fixed zone = pose.contact > 0
                           ? Fixed(std::clamp<int64_t>(int64_t(offset) * half_pi / pose.contact, INT32_MIN, INT32_MAX))
                           : offset;
    if (now.touching) {
        const Fract share = variant().behavior_flags & BehaviorFlags::FullEdge ? FracCos(zone) : Fract(1) << 30;
        now.grain = FracMul(share, to_fixed(variant().grain));
        now.opacity = FracMul(share, to_fixed(variant().opacity));
    }
    if (!each.previous.touching)
        each.previous.grain = each.previous.opacity = 0;

    const Fixed aside = FixMul(pose.reach, variant().pressure_radius ? zone : offset);
    now.point = pen;
    now.point.x = fixed_sum(pen.x, -int64_t(FracMul(FracSin(pose.heading), aside)));
    now.point.y = fixed_sum(pen.y, FracMul(FracCos(pose.heading), aside));
}

// The first point had no direction yet.
void start_side_by_side(const RakePose& pose)
{
    for (bristle& each : bristles_in_use()) {
        place_bristle(each, last_point, pose);
        each.previous.point = each.current.point;
    }
}

void store_dab(const DabRecord& dab, BristleState& at, const BrushTrackingState& tracking, const Fixed* position)
{
    const DabPlace place = dab_phase_position(dab, position);
    const bool well = use_pixel_well(), depth_well = use_pixel_well_depth();
    if (well)
        well_before_dab(place.where, *place.mask);
    else
        bleed_step(place.where, at.size, at.color, variant().resat, tracking);
    if (depth_well)
        depth_well_before_dab(place.where, *place.mask);
    PictureRecord* layer = context.stroke_layer();
    for_pattern_copies(layer, place.where, position, [&](Point where, const Fixed* there) {
        Rect rect;
        if (store_dab_at(&rect, layer, *place.mask, where, there))
            host.stroke_dab_painted(&rect, true, false);
    });
    if (well)
        well_after_dab();
    else
        at.color = carry_color(tracking);
    if (depth_well)
        depth_well_after_dab(*place.mask);
}

void rake_dab(BristleState& at, const StrokeParams& params, Fixed speed, Fixed step_x, Fixed step_y)
{
    const BrushTrackingState tracking = {&at.point, speed, step_x, step_y};
    const DabRecord* dab = pick_dab(tracking);
    if (!dab)
        return;
    at.size = dab->size;
    Fixed position[2] = {at.point.x, at.point.y};
    BrushStateRec& state = brush_state();
    if (!params.sub_stroke || params.add_offset) {
        if (params.sub_stroke) {
            position[0] = fixed_sum(position[0], params.offset_x);
            position[1] = fixed_sum(position[1], params.offset_y);
        }
        if (variant().graduation_animator != ExpressionSource::None) {
            gradation_color(BrushCMPMessage::Vary, &tracking, context.main_color);
            state.current_color = *context.main_color;
            host.cmyk_preview_color(&state.current_color);
        }
    }
    const auto strength = [&](const Expression& expression, Fixed full) {
        return std::min(FixMul(eval_expression(expression, tracking), std::clamp(full, 0, 0xFFFF)), fixed_one);
    };
    set_brush_state_grain(strength(grain_expression(), at.grain));
    set_brush_state_opacity(strength(opacity_expression(), at.opacity));
    set_depth_amount(expressed(variant().depth, depth_expression(), tracking));
    advance_dither();
    store_dab(*dab, at, tracking, position);
}

// Where a run of contact begins.
void rake_first_dab(bristle& each, const StrokeParams& params)
{
    const DabColors colors;
    BristleState& start = each.previous;
    const Point where = pixel_at(start.point);
    if (variant().clone_sample && !context.clone_source())
        return;
    start.color = variant().clone_sample ? clone_pixel_at(where) : color_on_canvas(where, each.color);
    brush_state().current_color = start.color;
    constexpr Fixed usual_speed = 10 << 16;
    const Fixed width = start.size; // the spacing goes by it, not by this dab
    rake_dab(start, params, usual_speed, 0, 0);
    start.size = width;
    each.spacing_left = 0;
    each.spacing_ready = false;
}

// What changes from one state of a bristle to the next, for one pixel of way.
class BristleSteps
{
public:
    BristleSteps(const BristleState& from, const BristleState& to, Fixed length)
    {
        const auto step = [=](int64_t change) { return FixDiv(fixed_sum(change, 0), length); };
        const auto turn = [](Fixed change) {
            constexpr Fixed half = 0x8000;
            return change > half ? change - fixed_one : change < -half ? change + fixed_one : change;
        };
        x = step(int64_t(to.point.x) - from.point.x);
        y = step(int64_t(to.point.y) - from.point.y);
        m_pressure = step(to.point.pressure - from.point.pressure);
        m_tilt = step(to.point.tilt - from.point.tilt);
        m_wheel = step(to.point.wheel - from.point.wheel);
        m_bearing = step(turn(to.point.bearing - from.point.bearing));
        m_rotation = step(turn(to.point.rotation - from.point.rotation));
        m_grain = step(to.grain - from.grain);
        m_opacity = step(to.opacity - from.opacity);
        m_speed = step(int64_t(to.speed) - from.speed);
    }

    void Advance(BristleState& state, Fixed way) const
    {
        const auto add = [=](Fixed& value, Fixed step) { value = fixed_sum(value, FixMul(step, way)); };
        add(state.point.x, x);
        add(state.point.y, y);
        add(state.point.pressure, m_pressure);
        add(state.point.tilt, m_tilt);
        add(state.point.wheel, m_wheel);
        add(state.point.bearing, m_bearing);
        add(state.point.rotation, m_rotation);
        add(state.grain, m_grain);
        add(state.opacity, m_opacity);
        add(state.speed, m_speed);
    }

    Fixed x, y;

private:
    Fixed m_pressure, m_tilt, m_wheel, m_bearing, m_rotation, m_grain, m_opacity, m_speed;
};

Fixed spacing_for(const BristleSteps& steps, Fixed size)
{
    const DabMatrix& m = stroke.dab_matrix;
    const Fixed reach = hypot_long(fixed_sum(FixMul(m[0], steps.x), FixMul(m[2], steps.y)),
                                   fixed_sum(FixMul(m[1], steps.x), FixMul(m[3], steps.y)));
    // Where a rake is large its bristles are as well, and need no dab at each tenth of a pixel.
    constexpr float dabs_in_radius = 40;
    return std::max({FixMul(FixMul(to_fixed(variant().advance), reach), size), to_fixed(variant().min_advance),
                     to_fixed(variant().radius / dabs_in_radius), smallest_spacing});
}

void rake_segment(bristle& each, const StrokeParams& params)
{
    Fixed length = distance(each.current.point, each.previous.point);
    if (length == 0 || (variant().clone_sample && !context.clone_source()))
        return;
    const DabColors colors;
    BristleState& cursor = each.previous;
    if (variant().clone_sample)
        brush_state().current_color = clone_pixel_at(pixel_at(each.current.point));
    const int ticks = std::clamp(each.current.point.time - cursor.point.time, 0, 0x7FFF);
    each.current.speed = FixDiv(length, ticks << 16);
    const BristleSteps steps(cursor, each.current, length);

    const bool angles_change = *context.dab_angle_steps > 1, sizes_change = *context.dab_size_steps > 1;
    Fixed spacing = spacing_for(steps, cursor.size);
    if (!each.spacing_ready)
        each.spacing_left = spacing;
    each.spacing_ready = true;
    const uint32_t cloned = brush_state().current_color;
    while (each.spacing_left <= length) {
        steps.Advance(cursor, each.spacing_left);
        brush_state().current_color = variant().clone_sample ? cloned : each.color;
        rake_dab(cursor, params, cursor.speed, steps.x, steps.y);
        length -= each.spacing_left;
        if (angles_change || sizes_change)
            spacing = spacing_for(steps, cursor.size);
        each.spacing_left = spacing;
    }
    each.spacing_left -= length;
    each.current.color = cursor.color;
}

} // namespace

const bristle* GetBristles()
{
    return rake_bristles.data();
}

Fixed GetCurrentDirection()
{
    return rake_direction;
}

void bristlon::rake_first_point(const BrushSavePnt& point, const StrokeParams& params)
{
    rake_direction = last_direction = 0;
    if (!params.skip_undo)
        host.prepare_stroke_undo();
    const Fixed size = variant().pressure_radius ? FixMul(reach_of_rake(), point.pressure) : reach_of_rake();
    BrushSavePnt start = point;
    if (params.sub_stroke && params.add_offset) {
        start.x = fixed_sum(start.x, params.offset_x);
        start.y = fixed_sum(start.y, params.offset_y);
    }
    const std::span<bristle> bristles = bristles_in_use();
    for (size_t i = 0; i < bristles.size(); ++i) {
        bristles[i] = {};
        bristles[i].angle = float(fixed_two_pi * double(i) / double(bristles.size()));
        bristles[i].current.point = point;
        bristles[i].current.size = size;
    }
    color_bristles(pixel_at(start));
    for (bristle& each : bristles) {
        each.current.color = each.color;
        each.previous = each.current;
    }
    stroke.dab_matrix = dab_forward_transform;
    last_point = point;
    resting = params;
}

void bristlon::rake_next_point(const BrushSavePnt& point, const StrokeParams& params)
{
    const Fixed own_mark = to_fixed(2 * variant().radius); // no gap to jump over
    const int64_t farthest = std::max<int64_t>(2 * int64_t(distance(last_point, point)), own_mark);
    const Fixed direction = turn_rake(*params.direction);
    if (std::exchange(resting, {}))
        start_side_by_side(pose_at(last_point, direction));
    const RakePose pose = pose_at(point, direction);
    for (bristle& each : bristles_in_use()) {
        place_bristle(each, point, pose);
        if (distance(each.current.point, each.previous.point) > farthest) { // it jumps instead of drawing
            each.current.touching = false;
            each.current.grain = each.current.opacity = 0;
        }
        if (each.current.touching || each.previous.touching) {
            if (!each.started)
                rake_first_dab(each, params);
            rake_segment(each, params);
            each.started = true;
        } else {
            each.started = false;
        }
        each.previous = each.current;
    }
    last_point = point;
}

void bristlon::rake_draw_end()
{
    const std::optional<StrokeParams> params = std::exchange(resting, {});
    if (!params)
        return;
    const RakePose pose = pose_at(last_point, 0);
    for (bristle& each : bristles_in_use()) {
        place_bristle(each, last_point, pose);
        each.previous = each.current;
        if (each.current.touching)
            rake_first_dab(each, *params);
    }
}
