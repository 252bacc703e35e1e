#include "bristlon/engine/pen_stroke.h"

#include "bristlon/deform/brush_tips.h"
#include "bristlon/dynamic/brush.h"
#include "bristlon/engine/buffers.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/expressions.h"
#include "bristlon/engine/heading.h"
#include "bristlon/engine/plugin_suite.h"
#include "bristlon/engine/rake.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/engine/tilt_smoother.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/methods.h"
#include "bristlon/store/mixing.h"
#include "bristlon/store/stroke_wash.h"
#include "bristlon/wet/digital_wet.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <numbers>
#include <optional>
#include <utility>

using namespace bristlon;

namespace
{

// Nothing is worth more dabs than this many a pixel, and a spacing of 0 would never arrive.
constexpr Fixed smallest_spacing = fixed_one / 64;

// A dynamic brush steps from point to point and needs the one before.
struct DynamicStep {
    BrushSavePnt point;
    BrushTrackingState state;
    BrushSavePnt stepped_at;
    bool has_begun = false;
    bool has_stepped = false;

    void MoveTo(const BrushSavePnt& to, Fixed distance)
    {
        point = to;
        state = {&point, distance, heading.x(), heading.y()};
    }
};
DynamicStep dynamic_step;

CBrush* dynamic_brush()
{
    return *context.dynamic_brush_slot ? (*context.dynamic_brush_slot)->current : nullptr;
}

bool paints_prebuilt_dabs()
{
    return is_classic_dab(variant().dab_type);
}

// The tip of prebuilt dabs, when it gives way: they fall where it touches the paper.
BitmapTip dab_tip;

BrushSavePnt touched_point(const BrushSavePnt& pen, bool first)
{
    BrushSavePnt point = pen;
    if (!paints_prebuilt_dabs() || stroke_hooks.first_point || stroke_hooks.next_point)
        return point;
    if (first)
        dab_tip.Begin();
    if (dab_tip.IsInUse())
        dab_tip.Follow(point, first);
    return point;
}

BrushSavePnt moved_by_offset(const BrushSavePnt& point, const StrokeParams& params)
{
    BrushSavePnt moved = point;
    if (params.add_offset) {
        moved.x += params.offset_x;
        moved.y += params.offset_y;
    }
    return moved;
}

bool paints_single_pixels()
{
    return variant().dab_type == DabType::SinglePixel;
}

// Of single pixels, a line has one in each column or in each row.
Fixed way_between(const BrushSavePnt& from, const BrushSavePnt& to)
{
    const Fixed h = to.x - from.x, v = to.y - from.y;
    return paints_single_pixels() ? std::max(std::abs(h), std::abs(v)) : hypot_long(h, v);
}

// What changes from one dab to the next along a segment, for one pixel of way.
struct SegmentSteps {
    SegmentSteps(const BrushSavePnt& from, const BrushSavePnt& to, Fixed length, Fixed tracking_change)
    {
        if (length == 0)
            return;
        const auto step = [=](Fixed change) { return FixDiv(change, length); };
        x = step(to.x - from.x);
        y = step(to.y - from.y);
        pressure = step(to.pressure - from.pressure);
        tilt = step(to.tilt - from.tilt);
        wheel = step(to.wheel - from.wheel);
        bearing = step(ShorterTurn(to.bearing - from.bearing));
        rotation = step(ShorterTurn(to.rotation - from.rotation));
        tracking = step(tracking_change);
    }

    void Advance(BrushSavePnt& point, Fixed way) const
    {
        point.x += FixMul(way, x);
        point.y += FixMul(way, y);
        point.pressure += FixMul(way, pressure);
        point.tilt += FixMul(way, tilt);
        point.wheel += FixMul(way, wheel);
        point.bearing += FixMul(way, bearing);
        point.rotation += FixMul(way, rotation);
    }

    Fixed x = 0, y = 0, pressure = 0, tilt = 0, wheel = 0, bearing = 0, rotation = 0, tracking = 0;

private:
    static Fixed ShorterTurn(Fixed turn)
    {
        constexpr Fixed half = 0x8000;
        return turn > half ? turn - fixed_one : turn < -half ? turn + fixed_one : turn;
    }
};

// The way between two dabs, by the dab in use and the direction of the segment.
class DabSpacing
{
public:
    explicit DabSpacing(const SegmentSteps& steps) : m_steps(steps) { FollowDab(); }

    // After a dab of another shape.
    void FollowDab() { m_share = FixMul(to_fixed(variant().advance), paints_single_pixels() ? fixed_one : Reach()); }

    Fixed Way() const
    {
        return std::max(
            {FixMul(m_share, *context.current_dab_size), to_fixed(variant().min_advance), smallest_spacing});
    }

private:
    Fixed Reach() const
    {
        const DabMatrix& m = stroke.dab_matrix;
        return hypot_long(fixed_sum(FixMul(m[0], m_steps.x), FixMul(m[2], m_steps.y)),
                          fixed_sum(FixMul(m[1], m_steps.x), FixMul(m[3], m_steps.y)));
    }

    const SegmentSteps& m_steps;
    Fixed m_share = 0; // of the dab's size
};

// A hose whose images follow the stroke's direction lays the first one as soon as there is a direction.
struct FirstImage {
    BrushSavePnt point;
    StrokeParams params;
    StructuredCloneParams hose;
};
std::optional<FirstImage> first_image;

bool images_follow_direction()
{
    const BrushVariant& brush = variant();
    constexpr ExpressionSource direction = ExpressionSource::Angle;
    return painted_stroke(brush) == StrokeType::DuridAzar &&
           (brush.angle_animator == direction || brush.rank1_animator == direction ||
            brush.rank2_animator == direction || brush.rank3_animator == direction);
}

void lay_first_image()
{
    if (std::optional<FirstImage> first = std::exchange(first_image, {}))
        lay_dab({&first->point, 0, heading.x(), heading.y()}, first->params, first->hose);
}

// Lays the dabs that fall on a segment; what is left of the way to the next one stays for the next segment.
void lay_segment(Fixed length, const SegmentSteps& steps, const StrokeParams& params, const StructuredCloneParams& hose)
{
    DabSpacing spacing(steps);
    Fixed way = spacing.Way();
    if (!stroke.spacing_started)
        stroke.spacing_left = way;
    stroke.spacing_started = true;

    const auto lay = [&] {
        lay_first_image();
        lay_dab({&stroke.cursor, stroke.tracking_distance, heading.x(), heading.y()}, params, hose);
        stroke.newest_dab = stroke.cursor;
    };
    if (length == 0) {
        lay();
        stroke.spacing_left = way;
        return;
    }
    const bool angles_change = *context.dab_angle_steps > 1, sizes_change = dab_sizes_change();
    while (length >= stroke.spacing_left) {
        steps.Advance(stroke.cursor, stroke.spacing_left);
        stroke.tracking_distance += steps.tracking;
        lay();
        length -= stroke.spacing_left;
        if (angles_change)
            spacing.FollowDab();
        if (angles_change || sizes_change)
            way = spacing.Way();
        stroke.spacing_left = way;
    }
    stroke.spacing_left -= length;
    stroke.spacing = way;
}

// The parameters of a line of single pixels.
std::optional<StrokeParams> pixel_line;

void begin_pixel_line(const StrokeParams& params)
{
    pixel_line.reset();
    if (paints_single_pixels() && painted_stroke(variant()) == StrokeType::Single)
        pixel_line = params;
}

// It reaches the pixel where the pen was lifted, unless it is dotted.
void end_pixel_line()
{
    const std::optional<StrokeParams> params = std::exchange(pixel_line, {});
    if (!params || stroke.spacing > fixed_one)
        return;
    const auto pixel_of = [&](const BrushSavePnt& point) {
        const BrushSavePnt moved = moved_by_offset(point, *params);
        const Fixed position[] = {moved.x, moved.y};
        return painted_pixel(position);
    };
    if (pixel_of(stroke.cursor) != pixel_of(stroke.newest_dab))
        lay_dab({&stroke.cursor, stroke.tracking_distance, heading.x(), heading.y()}, *params, {});
}

void start_dynamic_stroke(const BrushSavePnt& point, const StrokeParams& params, bool option_key)
{
    CBrush* brush = dynamic_brush();
    if (!brush)
        return;
    const int32_t draws = brush_state().z_drawing_mask; // channels and masks have no depth
    stroke.paints_depth =
        (draws & ImpastoDrawFlags::DrawDepth) && database_ref_is_valid(context.stroke_layer()->depth_plane);
    stroke.paints_color = !stroke.paints_depth || (draws & ImpastoDrawFlags::DrawColor);
    dynamic_step.MoveTo(moved_by_offset(point, params), 0);
    set_depth_amount(expressed(variant().depth, depth_expression(), dynamic_step.state));
    brush->BeginStroke(context.stroke_layer(), context.stroke_document(), *context.paint_target_node);
    dynamic_step.stepped_at = point;
    dynamic_step.has_begun = true;
    dynamic_step.has_stepped = false;
    brush->StrokeTo(nullptr, &dynamic_step.state, true, false, option_key);
}

void continue_dynamic_stroke(const BrushSavePnt& point, Fixed length, const StrokeParams& params, bool option_key)
{
    CBrush* brush = dynamic_brush();
    if (!brush)
        return;
    BrushSavePnt moved = moved_by_offset(point, params);
    const BrushTrackingState state = {&moved, length, heading.x(), heading.y()};
    const Fixed way = hypot_long(point.x - dynamic_step.stepped_at.x, point.y - dynamic_step.stepped_at.y);
    if (way / 65536.0 > variant().radius * 0.25 * variant().boost || variant().continuous_time_deposition) {
        brush->StrokeTo(&dynamic_step.state, &state, false, false, option_key);
        dynamic_step.stepped_at = point;
        dynamic_step.has_stepped = true;
    }
    dynamic_step.MoveTo(moved, length);
}

// New paint may run out along the stroke.
void taper_resaturation(Fixed length)
{
    if (!variant().tapering_resat)
        return;
    const float whole = variant().resat_taper_dist;
    stroke.resat_distance = Fixed(std::min<int64_t>(int64_t(stroke.resat_distance) + length, INT32_MAX));
    stroke.resat = stroke.resat_distance >= to_fixed(whole)
                       ? 0
                       : (whole - float(stroke.resat_distance) / 65536) / whole * variant().resat;
}

// A pen that rests lets the screen catch up, and wet paint creep. By the pen's own time, which recordings keep.
void rest(const BrushSavePnt& pen)
{
    constexpr int32_t patience = 5;
    if (pen.time - stroke.cursor.time <= patience)
        return;
    stroke.cursor.time = pen.time;
    host.stroke_flush_display();
}

// What lies across the way looks back on a part of its own width.
float way_of_heading()
{
    constexpr float part = 0.4f, enough_pixels = 8, shortest = 3, longest = 40;
    const BrushVariant& brush = variant();
    const float reach = painted_stroke(brush) == StrokeType::Rake ? brush.radius * brush.bristle_scale : brush.radius;
    return std::clamp(std::min(reach, enough_pixels + part * reach), shortest, longest);
}

// Such a brush does not come down before the stroke shows its direction.
bool waits_for_heading()
{
    const bool is_oil = variant().dab_type == DabType::DigitalOilTool; // lies across, unless it has an angle
    const ExpressionSource across = is_oil ? ExpressionSource::None : ExpressionSource::Angle;
    const bool turns = painted_stroke(variant()) == StrokeType::Rake ||
                       (!paints_prebuilt_dabs() && variant().angle_animator == across);
    return turns && !stroke_hooks.next_point && !heading.IsCertain();
}

// The newest point while a brush waits.
struct HeldPoint {
    BrushSavePnt point;
    StrokeParams params;
    bool option_key;
};
std::optional<HeldPoint> held;

// A stroke that was too short to be certain still has a direction.
void paint_held_point()
{
    const std::optional<HeldPoint> last = std::exchange(held, {});
    if (!last)
        return;
    if (painted_stroke(variant()) == StrokeType::Rake)
        return rake_next_point(last->point, last->params);
    if (CBrush* brush = dynamic_brush()) {
        BrushSavePnt moved = moved_by_offset(last->point, last->params);
        const BrushTrackingState state = {&moved, 0, heading.x(), heading.y()};
        brush->StrokeTo(&dynamic_step.state, &state, false, false, last->option_key);
        dynamic_step.has_stepped = true;
    }
}

void follow_direction(const BrushSavePnt& point, const StrokeParams& params)
{
    heading.Follow(point);
    const Fixed angle = FixATan2(heading.x(), heading.y());
    *params.direction = angle;
    stroke.angle = float(angle) / 65536 + (angle < 0 ? 2 * std::numbers::pi_v<float> : 0);
    stroke.pressure = point.pressure;
    if (*context.clone_offset_by_direction)
        stroke.clone_distance = FixMul(point.pressure, 10 << 16);
}

} // namespace

void Bristlon_brush_first_point(const BrushSavePnt* pen, const StrokeParams& params, const StructuredCloneParams& hose,
                                bool option_key)
{
    const BrushSavePnt point = touched_point(*pen, true);
    *params.direction = no_stroke_direction;
    stroke.angle = no_stroke_direction / 65536;
    stroke.pressure = point.pressure;
    stroke.time = point.time;
    stroke.clone_jitter_at.reset();
    prepare_brush_state();
    prepare_wet_layer();
    stroke_wash.Begin();
    ready_buffers();
    update_transform(); // building dabs leaves that of the last one
    restart_dither();
    reset_velocity();
    heading.Begin(point, way_of_heading());
    held.reset();
    first_image.reset();
    if (painted_stroke(variant()) == StrokeType::Rake) {
        rake_first_point(point, params);
        stroke.cursor = point;
        return;
    }
    if (painted_stroke(variant()) != StrokeType::Multi && !params.skip_undo)
        host.prepare_stroke_undo();

    stroke.resat = variant().resat;
    stroke.resat_distance = 0;
    stroke.tracking_distance = 0;
    stroke.dab_matrix = dab_forward_transform;
    BrushSavePnt first = point;
    const BrushTrackingState state = {&first, 0, 0, 0};
    if (stroke_hooks.first_point) {
        stroke_hooks.first_point(context.stroke_layer(), state);
    } else if (!paints_prebuilt_dabs()) {
        start_dynamic_stroke(point, params, option_key);
    } else if (images_follow_direction()) {
        pick_dab(state); // for the way to the next one
        first_image = {point, params, hose};
    } else {
        lay_dab(state, params, hose);
    }

    stroke.cursor = stroke.newest_dab = point;
    stroke.dab_matrix = dab_forward_transform;
    stroke.spacing_started = false;
    stroke.spacing_left = 0;
    begin_pixel_line(params);
}

void Bristlon_brush_next_point(const BrushSavePnt* pen, const StrokeParams& params, const StructuredCloneParams& hose,
                               bool option_key)
{
    const BrushSavePnt point = touched_point(*pen, false);
    stroke.time = point.time;
    const Fixed length = way_between(stroke.cursor, point);
    if (length == 0 && !variant().continuous_time_deposition)
        return rest(point);
    follow_direction(point, params);
    held.reset();
    if (waits_for_heading()) {
        held = {point, params, option_key};
        stroke.cursor = point;
        return;
    }
    if (painted_stroke(variant()) == StrokeType::Rake) {
        stroke.cursor = point;
        return rake_next_point(point, params);
    }
    taper_resaturation(length);

    const SegmentSteps steps(stroke.cursor, point, length, length - stroke.tracking_distance);
    if (stroke_hooks.next_point) {
        BrushSavePnt next = point;
        stroke_hooks.next_point({&next, length, steps.x, steps.y});
    } else if (paints_prebuilt_dabs()) {
        lay_segment(length, steps, params, hose);
    } else {
        continue_dynamic_stroke(point, length, params, option_key);
    }
    stroke.cursor = point;
    stroke.tracking_distance = length;
}

void Bristlon_brush_draw_end()
{
    restart_tilt();
    stroke.time.reset();
    if (stroke_hooks.draw_end)
        return stroke_hooks.draw_end();
    paint_held_point();
    lay_first_image();
    end_pixel_line();
    if (!paints_prebuilt_dabs()) {
        CBrush* const brush = dynamic_brush();
        if (brush && std::exchange(dynamic_step.has_begun, false)) {
            if (!std::exchange(dynamic_step.has_stepped, true))
                brush->Touch(dynamic_step.state);
            TNxRect dirty = TNxRect::kInvalid;
            brush->EndStroke(dirty);
            CBrush::Update(dirty, true);
        }
        return;
    }
    if (painted_stroke(variant()) == StrokeType::Rake)
        rake_draw_end();
    stroke_wash.End();
    dry_marker_paint();
}

void dry_marker_paint()
{
    PictureRecord* layer = context.stroke_layer();
    if (is_marker_method(variant().pen_type) && layer && layer->digital_wet)
        layer->digital_wet->DryMarker(layer);
}
