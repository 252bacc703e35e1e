#include "bristlon/dynamic/bristle_brush.h"

#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/dynamic/segment_step.h"
#include "bristlon/dynamic/step_expression.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/engine.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"

#include <cmath>
#include <numbers>

using namespace bristlon;

namespace
{

constexpr int16_t alert_memory = 11;

// The share of the full size that the pen asks for.
float size_share(const BrushTrackingState& current)
{
    const float smallest = variant().min_radius_fraction;
    return smallest + (1 - smallest) * expression_value(size_expression(), current);
}

} // namespace

bool CBristleBrush::IsSprayType() const
{
    return type == 7 || type == 12 || type == 17;
}

bool CBristleBrush::IsFlatType() const
{
    return type == 1 || type == 10 || type == 15 || type == 20;
}

bool CBristleBrush::IsLiquidInkType() const
{
    return type >= 9 && type <= 12;
}

void CBristleBrush::Reload()
{
    Rebuild();
}

void CBristleBrush::Rebuild()
{
    bristles_ = bristles_in_disc(shared, IsSprayType());
}

void CBristleBrush::BeginStroke(picture_record* layer, picture_record* document, channel_item* channel)
{
    CBrush::BeginStroke(layer, document, channel);
    if (IsLiquidInkType() && layer->type == CruiserType::LiquidInk)
        ink_layer = layer;
    if (bristles_.empty())
        host.show_alert_message(alert_memory);
    set_brush_state_opacity(to_fixed(variant().opacity));
}

void CBristleBrush::StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first,
                             bool sample_only, bool option_key)
{
    if (bristles_.empty())
        return;
    TNxRect dirty = TNxRect::kInvalid;
    PreparePoints(previous, current, option_key);
    if (first)
        FirstDab(previous, current);
    else
        StrokeSegment(previous, current, sample_only, dirty);
    Update(dirty, false);
}

void CBristleBrush::EndStroke(TNxRect& dirty)
{
    Reload();
    dirty = TNxRect::kInvalid;
}

uint32_t CBristleBrush::GetColor() const
{
    double red = 0, green = 0, blue = 0, weights = 0;
    for (const BrushBristle& bristle : bristles_) {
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
    for (BrushBristle& bristle : bristles_)
        bristle.loaded_color = bristle.color = vary_color(*context.main_color);
}

void CBristleBrush::PreparePoints(const BrushTrackingState*, const BrushTrackingState* current, bool)
{
    const PointGeometry pen = point_geometry(*current);
    const bool turned = variant().angle_animator != ExpressionSource::None;
    float across = 1, down = 0; // the brush's own x axis
    if (turned) {
        const float turn = expression_value(angle_expression(AngleKind::Match), *current);
        const float angle = turn * 2 * std::numbers::pi_v<float> + std::numbers::pi_v<float>;
        across = std::cos(angle);
        down = std::sin(angle);
    }
    const StepExpression size(size_expression(), *current);
    const float smallest = variant().min_radius_fraction;
    for (BrushBristle& bristle : bristles_) {
        const float share = smallest + (1 - smallest) * size.Next();
        const float x = bristle.offset_x * (IsFlatType() ? smallest : share), y = bristle.offset_y * share;
        bristle.x = pen.x + (turned ? x * across - y * down : -x);
        bristle.y = pen.y + (turned ? -(x * down + y * across) : y);
    }
}

void CBristleBrush::MoveBristles(const BrushTrackingState& current)
{
    const BrushVariant& brush = variant();
    if (!host.is_brush_line_mode()) {
        constexpr float never_arrives = 1, almost = 0.99f;
        const float lag = brush.damping == never_arrives ? almost : brush.damping;
        for (BrushBristle& bristle : bristles_) {
            bristle.x += (bristle.prev_x - bristle.x) * lag;
            bristle.y += (bristle.prev_y - bristle.y) * lag;
        }
    }
    if (!(brush.jitter > 0))
        return;
    const StepExpression size(size_expression(), current), jitter(jitter_expression(), current);
    const float smallest = brush.min_radius_fraction;
    for (BrushBristle& bristle : bristles_) {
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
    bristle.has_last = false;
    bristle.prev_x = bristle.x;
    bristle.prev_y = bristle.y;
}

void CBristleBrush::StartInk(const BrushTrackingState& current)
{
    const float spacing = size_share(current) * variant().radius * variant().advance;
    ink_trails_.clear();
    for (BrushBristle& bristle : bristles_) {
        ink_trails_.push_back(
            {bristle.x, bristle.y, float(current.point->pressure) / 65536, spacing * bristle.size_factor});
        bristle.prev_x = bristle.x;
        bristle.prev_y = bristle.y;
    }
}

void CBristleBrush::FirstDab(const BrushTrackingState*, const BrushTrackingState* current)
{
    if (IsLiquidInkType())
        return StartInk(*current);
    const bool mixed = host.mixer_grid_active();
    for (BrushBristle& bristle : bristles_) {
        if (mixed) {
            const uint32_t paint = host.sample_mixer_grid(bristle.u, bristle.v);
            bristle.loaded_color = paint & 0xFFFFFF;
            bristle.weight *= float(paint >> 24) / 255;
        }
        LoadFromCanvas(bristle);
    }
}

std::vector<CBristleBrush::Move> CBristleBrush::ChooseMoves(const BrushTrackingState& previous,
                                                            const BrushTrackingState& current)
{
    const BrushVariant& brush = variant();
    const StepExpression from(opacity_expression(), previous), to(opacity_expression(), current);
    const StepExpression resat(resaturation_expression(), current), bleed(bleed_expression(), current);
    std::vector<Move> moves;
    moves.reserve(bristles_.size());
    for (const BrushBristle& bristle : bristles_) {
        const float opacity = brush.opacity * bristle.weight * bristle.tip_factor;
        moves.push_back({.from_opacity = opacity * from.Next(),
                         .to_opacity = opacity * to.Next(),
                         .resat = brush.resat == 1 ? 1 : std::clamp(brush.resat * resat.Next(), 0.0f, 1.0f),
                         .bleed = brush.bleed == 0 ? 0 : brush.bleed * bleed.Next(),
                         .from_color = bristle.color,
                         .canvas_color = 0,
                         .canvas_depth = bristle.depth});
    }
    return moves;
}

void CBristleBrush::MixColors(std::vector<Move>& moves)
{
    const bool cloned = takes_clone_color(), fresh = variant().resat == 1;
    for (size_t i = 0; i < moves.size(); ++i) {
        BrushBristle& bristle = bristles_[i];
        const uint32_t paint = cloned ? vary_color(mapped_clone_color(bristle.x, bristle.y)) : bristle.loaded_color;
        bristle.color = fresh ? paint : blend_pixels_f(bristle.trail_color, paint, moves[i].resat);
        bristle.trail_color =
            moves[i].bleed == 0 ? bristle.color : blend_pixels_f(bristle.color, moves[i].canvas_color, moves[i].bleed);
    }
}

// First all bristles look at the canvas, then all paint: what one of them does not depend on the others.
void CBristleBrush::PaintMoves(std::vector<Move>& moves, bool sample_only, TNxRect& dirty)
{
    SegmentStep colors(*this, wet_color_op(*this)), depths(*this, TileOp::Depth);
    for (BrushBristle& bristle : bristles_) {
        const SegmentLine way = bristle.Way();
        const SegmentLine line = bristle.has_last ? way.JoinedTo(bristle.last_segment) : way;
        if (stroke.paints_color)
            colors.Add(line);
        if (stroke.paints_depth)
            depths.Add(line);
        bristle.has_last = true;
        bristle.last_segment = way;
    }

    constexpr size_t bristles_worth_a_team = 400;
    const int count = int(moves.size());
    const bool smooths = stroke.paints_depth && brush_state().smoothing > 0;
    const bool bleeds = stroke.paints_color && variant().bleed != 0;
    const bool alone = SegmentStep::samples_through_host() || moves.size() < bristles_worth_a_team;
    std::vector<uint8_t> missed(moves.size()); // the canvas under a bristle that does not move
    if (bleeds || smooths) {
#pragma omp parallel for schedule(static) if (!alone)
        for (int i = 0; i < count; ++i) {
            Move& move = moves[size_t(i)];
            if (const std::optional<uint32_t> color = bleeds ? colors.Sample(size_t(i)) : std::nullopt)
                move.canvas_color = *color;
            else
                missed[size_t(i)] = bleeds;
            if (smooths)
                move.canvas_depth = depths.Sample(size_t(i)).value_or(0x8000);
        }
    }
    for (size_t i = 0; i < moves.size(); ++i)
        if (missed[i])
            moves[i].canvas_color = target_color_at(*this, to_fixed(bristles_[i].x), to_fixed(bristles_[i].y));
    MixColors(moves);

    if (stroke.paints_color && !sample_only)
        colors.Paint([&](size_t i) {
            return ColorShade(moves[i].from_color, moves[i].from_opacity, bristles_[i].color, moves[i].to_opacity);
        });
    if (stroke.paints_depth)
        depths.Paint([&](size_t i) {
            return DepthShade(bristles_[i].depth, moves[i].from_opacity, moves[i].canvas_depth, moves[i].to_opacity);
        });
    dirty.Union(colors.painted());
    dirty.Union(depths.painted());
}

void CBristleBrush::LayInk(const BrushTrackingState& current, TNxRect& dirty)
{
    if (!ink_layer || ink_trails_.size() != bristles_.size())
        return;
    InkStroke ink(*this);
    for (size_t i = 0; i < bristles_.size(); ++i)
        ink.Follow(bristles_[i], ink_trails_[i], current);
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
        std::vector<Move> moves = ChooseMoves(*previous, *current);
        PaintMoves(moves, sample_only, dirty);
        for (size_t i = 0; i < moves.size(); ++i)
            bristles_[i].depth = moves[i].canvas_depth;
    }
    for (BrushBristle& bristle : bristles_) {
        bristle.prev_x = bristle.x;
        bristle.prev_y = bristle.y;
    }
}
