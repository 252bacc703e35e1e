#include "bristlon/dynamic/bristles/bristle_brush.h"

#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/dynamic/step_expression.h"
#include "bristlon/dynamic/wash.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/engine.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/mixing.h"
#include "bristlon/store/well.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

using namespace bristlon;

namespace
{

constexpr int16_t alert_memory = 11;

// A shorter stroke counts as a touch: its hairs would leave gaps between them.
float shortest_stroke()
{
    constexpr float overlap = 2.5f; // of the hairs' marks, which are a pixel wide
    return std::min(overlap * bristle_spacing() * bristle_spacing(), variant().radius / 2);
}

// The part of each step that hairs stay behind.
float lag()
{
    constexpr float never_arrives = 1, almost = 0.99f;
    const float damping = variant().damping;
    return host.is_brush_line_mode() ? 0 : damping == never_arrives ? almost : std::clamp(damping, 0.0f, almost);
}

// The share of the full size that the pen asks for.
float size_share(const BrushTrackingState& current)
{
    const float smallest = variant().min_radius_fraction;
    return smallest + (1 - smallest) * expression_value(size_expression(), current);
}

float radius_at(const BrushTrackingState& pen)
{
    return size_share(pen) * variant().radius;
}

// A slow hand presses before it moves, and stops before it lifts. Hairs that spread or close meanwhile would leave pale
// ends: over so many pixels, the firmest hand counts.
float way_of_landing()
{
    constexpr float part = 0.1f, enough = 5, most = 0.25f;
    return std::min(std::max(part * variant().radius, enough), most * variant().radius);
}

BrushSavePnt moved_to(BrushSavePnt point, const BrushSavePnt& place)
{
    point.x = place.x;
    point.y = place.y;
    return point;
}

} // namespace

bool CBristleBrush::IsFlatType() const
{
    return is_flat_dab(variant().dab_type);
}

bool CBristleBrush::IsLiquidInkType() const
{
    return is_liquid_ink_dab_type(variant().dab_type);
}

void CBristleBrush::Reload()
{
    Rebuild();
}

void CBristleBrush::Rebuild()
{
    m_bristles = bristles_in_disc(shared);
}

void CBristleBrush::BeginStroke(PictureRecord* layer, PictureRecord* document, channel_item* channel)
{
    CBrush::BeginStroke(layer, document, channel);
    if (IsLiquidInkType() && layer->type == CruiserType::LiquidInk)
        ink_layer = layer;
    if (m_bristles.empty())
        host.show_alert_message(alert_memory);
    set_brush_state_opacity(to_fixed(variant().opacity));
}

void CBristleBrush::StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first,
                             bool sample_only, bool option_key)
{
    if (m_bristles.empty())
        return;
    TNxRect dirty = TNxRect::kInvalid;
    FollowPen(*current, first);
    BrushTrackingState landing;
    if (!first && !m_is_down && !m_tip.IsInUse()) {
        if (FillsItsEnds()) {
            if (current->point->pressure > m_first_point.pressure)
                m_first_point = moved_to(*current->point, m_first_point); // as firm as the hand gets
            if (m_way < way_of_landing())
                return;
            landing = {&m_first_point, 0, m_step_x, m_step_y};
            previous = &landing;
        }
        StartAgain(*previous, *current, option_key);
    }
    PreparePoints(previous, current, option_key);
    if (first) {
        m_is_down = false;
        m_tip.Begin(m_bristles, *current);
    }
    const bool waits_for_way = FillsItsEnds() || variant().angle_animator == ExpressionSource::Angle;
    if (m_tip.IsInUse())
        PaintWithTip(first ? nullptr : previous, current, sample_only, dirty);
    else if (!first) {
        const bool starts = !std::exchange(m_has_moved, true);
        if (starts && FillsItsEnds())
            MoveToRim(*previous->point, radius_at(*previous), -1, &BrushBristle::prev_x, &BrushBristle::prev_y);
        StrokeSegment(previous, current, sample_only, dirty);
        if (FillsItsEnds())
            KeepFirmPlaces(*current, starts);
    } else if (!waits_for_way)
        TouchDown(previous, *current);
    Update(dirty, false);
}

void CBristleBrush::FollowPen(const BrushTrackingState& pen, bool first)
{
    if (first) {
        m_turn.reset();
        m_first_point = m_last_point = *pen.point;
        m_way = 0;
        m_has_moved = false;
    }
    m_way += float(std::hypot(pen.point->x - m_last_point.x, pen.point->y - m_last_point.y)) / 65536;
    m_last_point = *pen.point;
    m_step_x = pen.step_x;
    m_step_y = pen.step_y;
}

void CBristleBrush::TouchDown(const BrushTrackingState* previous, const BrushTrackingState& current)
{
    FirstDab(previous, &current);
    m_is_down = true;
    m_has_moved = false;
}

// The first point has no direction yet: a brush that lies across its way touches down as the second one shows it.
void CBristleBrush::StartAgain(const BrushTrackingState& first, const BrushTrackingState& second, bool option_key)
{
    const BrushTrackingState start = {first.point, second.distance, second.step_x, second.step_y};
    PreparePoints(nullptr, &start, option_key);
    TouchDown(nullptr, start);
}

// A tip needs a step to touch down.
void CBristleBrush::PaintWithTip(const BrushTrackingState* previous, const BrushTrackingState* current,
                                 bool sample_only, TNxRect& dirty)
{
    if (!previous)
        return;
    switch (m_tip.Step(m_bristles, *current)) {
    case BristleTip::Paint::Nothing:
        break;
    case BristleTip::Paint::FirstDab:
        TouchDown(previous, *current);
        break;
    case BristleTip::Paint::Segment:
        StrokeSegment(previous, current, sample_only, dirty);
        break;
    }
}

void CBristleBrush::EndStroke(TNxRect& dirty)
{
    if (FillsItsEnds()) {
        if (!m_is_down)
            LandOnTheSpot();
        FillEnd();
    } else if (!m_bristles.empty() && !HasPainted()) {
        MarkTouch();
    } else if (m_is_down && variant().boost > 0 && lag() > 0 && !m_tip.IsInUse()) {
        ArriveAtPen();
    }
    KeepPaint();
    Reload();
    dirty = TNxRect::kInvalid;
}

// Sprays have painted also where the pen rested.
bool CBristleBrush::HasPainted() const
{
    if (m_tip.IsInUse())
        return m_tip.HasPainted();
    return m_way > shortest_stroke() || (m_has_moved && variant().continuous_time_deposition);
}

bool CBristleBrush::FillsItsEnds() const
{
    return lays_even_wash(variant()) && !IsFlatType() && !m_tip.IsInUse() && !m_bristles.empty();
}

void CBristleBrush::MoveToRim(const BrushSavePnt& middle, float radius, float side, float BrushBristle::*x,
                              float BrushBristle::*y)
{
    const float way_x = float(m_step_x) / 65536, way_y = float(m_step_y) / 65536;
    const float middle_x = float(middle.x) / 65536, middle_y = float(middle.y) / 65536;
    for (BrushBristle& bristle : m_bristles) {
        const float from_x = bristle.*x - middle_x, from_y = bristle.*y - middle_y;
        const float ahead = from_x * way_x + from_y * way_y;
        const float aside = std::min(std::abs(from_x * way_y - from_y * way_x), radius);
        const float farther = side * std::sqrt(radius * radius - aside * aside) - ahead;
        bristle.*x += way_x * farther;
        bristle.*y += way_y * farther;
    }
}

void CBristleBrush::KeepFirmPlaces(const BrushTrackingState& pen, bool anew)
{
    const float radius = radius_at(pen);
    if (!anew && radius < m_firm_radius && m_way - m_firm_way < way_of_landing())
        return;
    m_firm_radius = radius;
    m_firm_way = m_way;
    m_firm_places.clear();
    for (const BrushBristle& bristle : m_bristles)
        m_firm_places.push_back({bristle.x, bristle.y});
}

void CBristleBrush::LandOnTheSpot()
{
    m_last_point = m_first_point;
    m_step_x = fixed_one;
    m_step_y = 0;
    const BrushTrackingState at = {&m_first_point, 0, m_step_x, m_step_y};
    PreparePoints(nullptr, &at, false);
    TouchDown(nullptr, at);
    MoveToRim(m_first_point, radius_at(at), -1, &BrushBristle::prev_x, &BrushBristle::prev_y);
    TNxRect begin = TNxRect::kInvalid;
    StrokeSegment(&at, &at, false, begin);
    Update(begin, false);
    KeepFirmPlaces(at, true);
}

void CBristleBrush::FillEnd()
{
    const BrushTrackingState at = {&m_last_point, 0, m_step_x, m_step_y};
    for (size_t i = 0; i < m_bristles.size(); ++i) {
        BrushBristle& bristle = m_bristles[i];
        bristle.x = bristle.prev_x = m_firm_places[i].x;
        bristle.y = bristle.prev_y = m_firm_places[i].y;
    }
    MoveToRim(m_last_point, m_firm_radius, 1, &BrushBristle::x, &BrushBristle::y);
    PaintLastStep(at); // short of the rim, the end would be paler than the stroke
}

// A brush that steps by its way has no more steps in which its hairs could come after the pen.
void CBristleBrush::ArriveAtPen()
{
    const BrushTrackingState at = {&m_last_point, 0, m_step_x, m_step_y};
    PreparePoints(nullptr, &at, false);
    PaintLastStep(at);
}

void CBristleBrush::PaintLastStep(const BrushTrackingState& at)
{
    const float farther = 1 / (1 - lag());
    for (BrushBristle& bristle : m_bristles) {
        bristle.x = bristle.prev_x + (bristle.x - bristle.prev_x) * farther;
        bristle.y = bristle.prev_y + (bristle.y - bristle.prev_y) * farther;
    }
    TNxRect end = TNxRect::kInvalid;
    StrokeSegment(&at, &at, false, end);
    Update(end, false);
}

void CBristleBrush::MarkTouch()
{
    const BrushTrackingState at = {&m_last_point, 0, 0, 0};
    if (!m_is_down)
        TouchDown(nullptr, at);
    if (m_tip.IsInUse()) {
        m_tip.Press(m_bristles, at);
    } else {
        constexpr float least_moved = 0.1f, pixel = 1; // a single hair leaves no less
        const float dot = std::max(shortest_stroke(), pixel), farther = 1 / std::max(1 - lag(), least_moved);
        for (size_t i = 0; i < m_bristles.size(); ++i) {
            BrushBristle& bristle = m_bristles[i];
            float way = dot;
            if (i < m_ink_trails.size()) { // as much ink as a stroke leaves that passes here
                way = 2 * ink_stamp_radius(bristle);
                m_ink_trails[i].x -= way / 2;
                m_ink_trails[i].spacing = 0;
            }
            bristle.prev_x = bristle.x - way / 2;
            bristle.x = bristle.prev_x + way * farther;
            bristle.slip = 0;
        }
    }
    TNxRect mark = TNxRect::kInvalid;
    StrokeSegment(&at, &at, false, mark);
    Update(mark, false);
}

uint32_t CBristleBrush::GetColor() const
{
    double red = 0, green = 0, blue = 0, weights = 0;
    for (const BrushBristle& bristle : m_bristles) {
        red += red_of(bristle.color) * bristle.weight;
        green += green_of(bristle.color) * bristle.weight;
        blue += blue_of(bristle.color) * bristle.weight;
        weights += bristle.weight;
    }
    if (!(weights > 0))
        return 0;
    return pack_pixel(0, round_to_short(red / weights), round_to_short(green / weights),
                      round_to_short(blue / weights));
}

void CBristleBrush::ResetColors()
{
    for (BrushBristle& bristle : m_bristles)
        bristle.loaded_color = bristle.color = varied_own_color();
}

float CBristleBrush::TurnAt(const BrushTrackingState& current)
{
    float turn = expression_value(angle_expression(AngleKind::FullTurnSeen), current);
    if (variant().angle_animator != ExpressionSource::Angle || (current.step_x == 0 && current.step_y == 0))
        return turn;
    if (m_turn && std::abs(std::remainder(turn - *m_turn, 1.0f)) > 0.25f)
        turn += 0.5f;
    m_turn = turn;
    return turn;
}

void CBristleBrush::PreparePoints(const BrushTrackingState*, const BrushTrackingState* current, bool)
{
    const PointGeometry pen = point_geometry(*current);
    const bool turned = variant().angle_animator != ExpressionSource::None;
    float across = 1, down = 0; // the brush's own x axis
    if (turned) {
        const float angle = TurnAt(*current) * 2 * std::numbers::pi_v<float> + std::numbers::pi_v<float>;
        across = std::cos(angle);
        down = std::sin(angle);
    }
    const StepExpression size(size_expression(), *current);
    const float smallest = variant().min_radius_fraction;
    const bool is_flat = IsFlatType(), leaps = variant().radius_animator == ExpressionSource::Random;
    for (BrushBristle& bristle : m_bristles) {
        const float share = smallest + (1 - smallest) * size.Next();
        const float x = bristle.offset_x * (is_flat ? smallest : share), y = bristle.offset_y * share;
        bristle.SpreadTo(share, leaps ? 0 : std::hypot(is_flat ? 0 : bristle.offset_x, bristle.offset_y));
        bristle.x = pen.x + (turned ? x * across - y * down : -x);
        bristle.y = pen.y + (turned ? -(x * down + y * across) : y);
    }
}

void CBristleBrush::MoveBristles(const BrushTrackingState& current)
{
    const BrushVariant& brush = variant();
    for (const float behind = lag(); BrushBristle & bristle : m_bristles) {
        bristle.x += (bristle.prev_x - bristle.x) * behind;
        bristle.y += (bristle.prev_y - bristle.y) * behind;
    }
    if (!(brush.jitter > 0))
        return;
    const StepExpression size(size_expression(), current), jitter(jitter_expression(), current);
    const float smallest = brush.min_radius_fraction;
    for (BrushBristle& bristle : m_bristles) {
        const float radius = (smallest + (1 - smallest) * size.Next()) * brush.radius;
        const float reach = brush.jitter * jitter.Next() * radius;
        bristle.x += (shared.random.Next() - 0.5f) * reach;
        bristle.y += (shared.random.Next() - 0.5f) * reach;
    }
}

void CBristleBrush::LoadFromCanvas(BrushBristle& bristle)
{
    const Fixed x = to_fixed(bristle.x), y = to_fixed(bristle.y);
    uint32_t color = pick_up_color(*this, x, y, bristle.loaded_color);
    if (takes_clone_color())
        bristle.loaded_color = color = vary_color(color);
    bristle.color = bristle.trail_color = color;
    if (stroke.paints_depth)
        bristle.depth = host.sample_depth(target, x, y);
    bristle.Arrive();
}

void CBristleBrush::StartInk(const BrushTrackingState& current)
{
    const float spacing = size_share(current) * variant().radius * variant().advance;
    m_ink_trails.clear();
    for (BrushBristle& bristle : m_bristles) {
        m_ink_trails.push_back(
            {bristle.x, bristle.y, float(current.point->pressure) / 65536, spacing * bristle.size_factor});
        bristle.Arrive();
    }
}

void CBristleBrush::FirstDab(const BrushTrackingState*, const BrushTrackingState* current)
{
    if (IsLiquidInkType())
        return StartInk(*current);
    const bool mixed = host.mixer_grid_active();
    for (BrushBristle& bristle : m_bristles) {
        if (mixed) {
            const uint32_t paint = host.sample_mixer_grid(bristle.u, bristle.v);
            bristle.loaded_color = paint & 0xFFFFFF;
            bristle.weight *= float(paint >> 24) / 255;
        }
        LoadFromCanvas(bristle);
    }
}

std::vector<BristleWays::Paint> CBristleBrush::ChoosePaints(const BrushTrackingState& previous,
                                                            const BrushTrackingState& current) const
{
    const StepExpression from(opacity_expression(), previous), to(opacity_expression(), current);
    std::vector<BristleWays::Paint> paints;
    paints.reserve(m_bristles.size());
    // Water runs together, and needs all that it gets at the ends of a stroke.
    const bool slips = !is_water_color_dab(variant().dab_type);
    const float way = pen_way(previous, current);
    for (const BrushBristle& bristle : m_bristles) {
        const float share = slips ? bristle.ShareWhileSlipping(way) : 1;
        const float opacity = variant().opacity * bristle.weight * bristle.tip_factor * share;
        paints.push_back({opacity * from.Next(), opacity * to.Next(), bristle.color});
    }
    return paints;
}

// New paint comes into what a bristle carries, and then a part of the canvas. `canvas` may be empty.
void CBristleBrush::MixColors(const std::vector<uint32_t>& canvas, const BrushTrackingState& current)
{
    const BrushVariant& brush = variant();
    const StepExpression resat(resaturation_expression(), current), bleed(bleed_expression(), current);
    const bool cloned = takes_clone_color(), smears = smears_layer(), mixes = !lays_new_paint_alone(brush.resat);
    for (size_t i = 0; i < m_bristles.size(); ++i) {
        BrushBristle& bristle = m_bristles[i];
        if (smears) {
            bristle.color = bristle.trail_color;
            if (!canvas.empty())
                bristle.trail_color = mix_paints(bristle.color, canvas[i], brush.bleed * bleed.Next());
            continue;
        }
        bristle.color = cloned ? vary_color(mapped_clone_color(bristle.x, bristle.y)) : bristle.loaded_color;
        if (mixes)
            bristle.color = blend_pixels_f(bristle.trail_color, bristle.color, brush.resat * resat.Next());
        bristle.trail_color = bristle.color;
        if (!canvas.empty())
            bristle.trail_color =
                blend_pixels_f(bristle.color, taken_up(bristle.color, canvas[i]), brush.bleed * bleed.Next());
    }
}

void CBristleBrush::LayInk(const BrushTrackingState& current, TNxRect& dirty)
{
    if (!ink_layer || m_ink_trails.size() != m_bristles.size())
        return;
    InkStroke ink(*this);
    for (size_t i = 0; i < m_bristles.size(); ++i)
        ink.Follow(m_bristles[i], m_ink_trails[i], current);
    ink.Paint(dirty);
}

void CBristleBrush::StrokeSegment(const BrushTrackingState* previous, const BrushTrackingState* current,
                                  bool sample_only, TNxRect& dirty)
{
    MoveBristles(*current);
    if (IsLiquidInkType()) {
        LayInk(*current, dirty);
    } else {
        set_depth_amount(expressed(variant().depth, depth_expression(), *current));
        // First all bristles look at the canvas, then all paint: none depends on what the others do.
        const BristleWays ways(*this, m_bristles, *current);
        std::vector<BristleWays::Paint> paints = ChoosePaints(*previous, *current);
        ways.FeelDepths(paints);
        const bool bleeds = stroke.paints_color && variant().bleed != 0;
        MixColors(bleeds ? ways.SeeColors() : std::vector<uint32_t>(), *current);
        ways.Lay(paints, sample_only);
        ways.Report(dirty);
        for (size_t i = 0; i < paints.size(); ++i)
            m_bristles[i].depth = paints[i].to_depth;
    }
    for (BrushBristle& bristle : m_bristles)
        bristle.Arrive();
}
