#include "bristlon/dynamic/bristles/blend_brush.h"

#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/dynamic/step_expression.h"
#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/shared/value_noise.h"
#include "bristlon/store/selected_area.h"

#include <cmath>

using namespace bristlon;

namespace
{

float amount_of(uint32_t paint)
{
    return float(paint >> 24) / 255;
}

// Numbers between two pen points, as records hold them.
struct Mix {
    double share;
    int32_t operator()(int32_t from, int32_t to) const { return int32_t(from * (1 - share) + to * share); }
};

BrushSavePnt point_between(const BrushSavePnt& from, const BrushSavePnt& to, const Mix& mix)
{
    BrushSavePnt point;
    point.x = mix(from.x, to.x);
    point.y = mix(from.y, to.y);
    point.time = mix(from.time, to.time);
    point.pressure = mix(from.pressure, to.pressure);
    point.tilt = mix(from.tilt, to.tilt);
    point.bearing = mix(from.bearing, to.bearing);
    point.wheel = mix(from.wheel, to.wheel);
    point.rotation = mix(from.rotation, to.rotation);
    return point;
}

// The brush turns on its way from one pen point to the next, and not all at once.
BrushTrackingState state_between(const BrushTrackingState& from, const BrushTrackingState& to, const Mix& mix)
{
    BrushTrackingState state = {nullptr, mix(from.distance, to.distance), mix(from.step_x, to.step_x),
                                mix(from.step_y, to.step_y)};
    const bool has_way = (from.step_x != 0 || from.step_y != 0) && (state.step_x != 0 || state.step_y != 0);
    if (!has_way) { // the stroke began there, or turned back
        state.step_x = to.step_x;
        state.step_y = to.step_y;
    }
    return state;
}

} // namespace

std::optional<uint32_t> CBristleBlendBrush::PaintUnder(const BrushBristle& bristle) const
{
    const Point here = {int16_t(to_fixed(bristle.y) >> 16), int16_t(to_fixed(bristle.x) >> 16)};
    if (takes_clone_color())
        return 0xFF000000 | clone_pixel_at(here);
    const Point there = CanvasReach(*target, source, painted_origin()).Repeated(here);
    if (bristle.paint_load > 0 && !is_in_reach(there.h, there.v))
        return std::nullopt;
    return paint_at(*this, there.h, there.v);
}

void CBristleBlendBrush::FirstDab(const BrushTrackingState*, const BrushTrackingState*)
{
    const BrushVariant& brush = variant();
    m_rates = {.load = brush.oil_load * 3,
               .viscosity = brush.oil_viscosity * 0.01f,
               .blend = brush.oil_blend * 0.2f,
               .wetness = brush.oil_wetness * 0.1f,
               .trailoff = std::pow(1 - brush.oil_trailoff, 5.0f) * 0.1f + 0.0005f};
    constexpr uint32_t next_field = 1000000;
    m_noise_offset = int32_t(uint32_t(m_noise_offset) + next_field);

    const bool mixed = host.mixer_grid_active();
    for (BrushBristle& bristle : m_bristles) {
        bristle.thickness = 0.1f + 0.9f * shared.random.Next();
        bristle.paint_load = m_rates.load * (1 + (shared.random.Next() - 0.5f) * brush.oil_bristling) * bristle.weight;
        if (mixed) {
            const uint32_t paint = host.sample_mixer_grid(bristle.u, bristle.v);
            bristle.loaded_color = bristle.color = paint & 0xFFFFFF;
            bristle.paint_load *= amount_of(paint);
        } else {
            bristle.color = bristle.loaded_color;
        }
        bristle.trail_color = PaintUnder(bristle).value_or(0);
        if (takes_clone_color())
            bristle.loaded_color = bristle.color = vary_color(bristle.trail_color & 0xFFFFFF);
        if (stroke.paints_depth)
            bristle.depth = host.sample_depth(target, to_fixed(bristle.x), to_fixed(bristle.y));
        bristle.Arrive();
    }
}

void CBristleBlendBrush::StrokeSegment(const BrushTrackingState* previous, const BrushTrackingState* current,
                                       bool sample_only, TNxRect& dirty)
{
    constexpr float longest_step = 0.5f; // radii
    constexpr float most_steps = 1000;
    const float radius = variant().radius;
    if (!(radius > 0))
        return;
    const PointGeometry from = point_geometry(*previous), to = point_geometry(*current);
    const float steps = std::hypot(to.x - from.x, to.y - from.y) / (radius * longest_step);
    if (steps > 1)
        PaintSubSteps(*previous, *current, int(std::min(steps, most_steps) + 0.5f) + 1, sample_only, dirty);
    else
        PaintStep(*previous, *current, *current, sample_only, dirty);
}

void CBristleBlendBrush::PaintSubSteps(const BrushTrackingState& previous, const BrushTrackingState& current, int count,
                                       bool sample_only, TNxRect& dirty)
{
    BrushSavePnt from = *previous.point;
    BrushTrackingState start = previous;
    for (int i = 1; i <= count; ++i) {
        const Mix mix = {double(i) / count};
        BrushSavePnt to = point_between(*previous.point, *current.point, mix);
        BrushTrackingState end = state_between(previous, current, mix);
        end.point = &to;
        start.point = &from;
        PreparePoints(&start, &end, false);
        if (m_tip.IsInUse())
            m_tip.Step(m_bristles, end);
        PaintStep(start, end, current, sample_only, dirty);
        start = end;
        from = to;
    }
}

void CBristleBlendBrush::PaintStep(const BrushTrackingState& previous, const BrushTrackingState& current,
                                   const BrushTrackingState& way, bool sample_only, TNxRect& dirty)
{
    Clump(point_geometry(current)); // before they stay behind, or an uneven hand would shift them across their way
    MoveBristles(current);
    set_depth_amount(expressed(variant().depth, depth_expression(), current));

    const BristleWays ways(*this, m_bristles, way);
    const StepExpression from(opacity_expression(), previous), to(opacity_expression(), current);
    std::vector<BristleWays::Paint> paints;
    paints.reserve(m_bristles.size());
    const float pen = pen_way(previous, current);
    for (const BrushBristle& bristle : m_bristles) {
        const float opacity = std::min(1.0f, bristle.paint_load) * variant().opacity * bristle.tip_factor *
                              bristle.ShareWhileSlipping(pen);
        paints.push_back({opacity * from.Next(), opacity * to.Next(), bristle.color});
    }
    ways.FeelDepths(paints);
    MixTrails();
    ways.Lay(paints, sample_only);
    ways.Report(dirty);
    for (size_t i = 0; i < m_bristles.size(); ++i) {
        ExchangePaint(m_bristles[i]);
        m_bristles[i].depth = paints[i].to_depth;
        m_bristles[i].Arrive();
    }
}

// Moves bristles to where a field of noise rises.
void CBristleBlendBrush::Clump(const PointGeometry& pen)
{
    const float clumpiness = variant().oil_clumpiness, radius = variant().radius;
    if (!(clumpiness > 0))
        return;
    constexpr float probe = 0.01f, steepest = 0.01f;
    const auto noise = [this](float u, float v) { // eight lattice cells across the brush
        const auto place = [this](float offset) {
            return int32_t(uint32_t(to_fixed((offset + 1) * 4)) + uint32_t(m_noise_offset));
        };
        return noise_at(place(u), place(v));
    };
    const float reach = radius * (clumpiness + 0.25f);
    for (BrushBristle& bristle : m_bristles) {
        const float u = (pen.x - bristle.x) / radius, v = (pen.y - bristle.y) / radius;
        bristle.x += reach * std::min(steepest, noise(u + probe, v) - noise(u - probe, v));
        bristle.y += reach * std::min(steepest, noise(u, v + probe) - noise(u, v - probe));
    }
}

void CBristleBlendBrush::MixTrails()
{
    constexpr float least = 0.06f;
    const float bristling = variant().oil_bristling;
    const bool cloned = takes_clone_color();
    for (BrushBristle& bristle : m_bristles) {
        if (cloned)
            bristle.color = vary_color(mapped_clone_color(bristle.x, bristle.y));
        const float own = shared.random.Next() * bristling + (1 - bristling) * bristle.thickness;
        const float wanted = m_rates.blend * (1 + (own - 0.5f) * 0.25f) * amount_of(bristle.trail_color);
        // Less than a level a step would reach one channel and not the next: rather more, and now and then.
        const float share = wanted < least ? (shared.random.Next() * least < wanted ? least : 0) : wanted;
        if (share > 0)
            bristle.color = blend_pixels_f(bristle.color, bristle.trail_color, share);
    }
}

// Takes paint up where the canvas has more than the bristle, and lays some down where it has less.
void CBristleBlendBrush::ExchangePaint(BrushBristle& bristle)
{
    const std::optional<uint32_t> found = PaintUnder(bristle);
    const uint32_t under = bristle.trail_color = found.value_or(0);
    if (!found)
        return;
    const float on_canvas = amount_of(under), offered = on_canvas * bristle.weight;
    const float load = std::min(1.0f, bristle.paint_load);
    const float fullness = bristle.weight > 0 ? load / bristle.weight : 1;
    const float bristling = variant().oil_bristling;
    const float own = (1 - bristling) * shared.random.Next() + bristling * bristle.thickness;
    if (on_canvas > fullness && load < offered) {
        constexpr float empty = 0.000001f;
        if (load < empty)
            bristle.color = under & 0xFFFFFF;
        bristle.paint_load = std::min(offered, bristle.paint_load + own * offered * m_rates.wetness);
    } else if (on_canvas < 1 && load > 0 && on_canvas < fullness) {
        constexpr float nearly_empty = 0.25f, barest = 0.1f;
        const float thirst = 1 / std::max(on_canvas, barest);
        const float rate = fullness < nearly_empty ? m_rates.trailoff : m_rates.viscosity;
        bristle.paint_load = std::max(0.0f, bristle.paint_load - own * thirst * rate);
    }
}

// The mixer shows a dirty brush as a grid of its bristles' colours.
void CBristleBlendBrush::GiveColorsToMixer() const
{
    constexpr int side = 100;
    std::vector<uint32_t> nearest(side * side), grid(side * side);
#pragma omp parallel for schedule(static)
    for (int cell = 0; cell < side * side; ++cell) {
        const float u = float(cell / side) / side * 2 - 1, v = float(cell % side) / side * 2 - 1;
        const auto distance = [=](const BrushBristle& bristle) {
            return (bristle.u - u) * (bristle.u - u) + (bristle.v - v) * (bristle.v - v);
        };
        nearest[size_t(cell)] = std::ranges::min_element(m_bristles, {}, distance)->color;
    }
    for (int i = 0; i < side; ++i)
        for (int j = 0; j < side; ++j)
            grid[size_t((i + 1) * j)] = nearest[size_t(i * side + j)]; // as the mixer reads it
    host.set_mixer_grid(grid.data());
}

void CBristleBlendBrush::KeepPaint()
{
    if (variant().oil_dirty_mode && !m_bristles.empty())
        GiveColorsToMixer();
}
