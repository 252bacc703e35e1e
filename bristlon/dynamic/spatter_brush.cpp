#include "bristlon/dynamic/spatter_brush.h"

#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/dynamic/ink_stroke.h"
#include "bristlon/dynamic/profile_weight.h"
#include "bristlon/dynamic/segment_step.h"
#include "bristlon/dynamic/spray_cone.h"
#include "bristlon/dynamic/step_expression.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/gradient.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"

#include <array>
#include <cmath>

using namespace bristlon;

namespace
{

constexpr int most_drops = 32767; // in one step

struct DiscPoint {
    float u, v;
};

DiscPoint random_in_disc(BrushRandom& random)
{
    for (;;) {
        const float u = 2 * random.Next() - 1, v = 2 * random.Next() - 1;
        if (u * u + v * v < 1)
            return {u, v};
    }
}

// A streak is strongest in its middle.
class StreakShade
{
public:
    static constexpr size_t ramp_size = 257;
    using Ramp = std::array<uint32_t, ramp_size>;

    StreakShade(uint32_t value, float opacity, const Ramp* ramp, uint32_t canvas_color)
        : m_value(value), m_opacity(to_fixed(opacity)), m_ramp(ramp), m_canvas_color(canvas_color)
    {
    }

    SegmentShade operator()(int32_t t) const
    {
        const int32_t strength = t < 0x8000 ? 2 * t : 2 * (0x10000 - t);
        return {ColorAt(t), int32_t((int64_t(m_opacity) * strength + 0x8000) >> 16)};
    }

private:
    uint32_t ColorAt(int32_t t) const
    {
        if (!m_ramp)
            return m_value;
        return blend_pixels_clamped_f((*m_ramp)[size_t(t) >> 8], m_canvas_color, variant().bleed);
    }

    const uint32_t m_value;
    const int32_t m_opacity;
    const Ramp* const m_ramp; // null: one value
    const uint32_t m_canvas_color;
};

} // namespace

void CSpatterBrush::BeginStroke(PictureRecord* layer, PictureRecord* document, channel_item* channel)
{
    CBrush::BeginStroke(layer, document, channel);
    if (variant().dab_type == DabType::LiquidInkAirbrush && layer->type == CruiserType::LiquidInk)
        ink_layer = layer;
}

void CSpatterBrush::StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first, bool,
                             bool option_key)
{
    if (first)
        return;
    const std::vector<Drop> drops = Spray(*previous, *current, option_key);
    if (drops.empty())
        return;
    set_depth_amount(expressed(variant().depth, depth_expression(), *current));
    TNxRect dirty = TNxRect::kInvalid;
    switch (variant().dab_type) {
    case DabType::PixelAirbrush:
        LayPixels(drops, dirty);
        break;
    case DabType::LineAirbrush:
        LayStreaks(drops, dirty);
        break;
    case DabType::LiquidInkAirbrush:
        LayInk(drops, dirty);
        break;
    default:
        LayDots(drops, dirty);
    }
    Update(dirty, false);
}

uint32_t CSpatterBrush::DropColor(float x, float y) const
{
    return takes_clone_color() ? vary_color(mapped_clone_color(x, y)) : varied_own_color();
}

std::vector<CSpatterBrush::Drop> CSpatterBrush::Spray(const BrushTrackingState& previous,
                                                      const BrushTrackingState& current, bool turned)
{
    const BrushVariant& brush = variant();
    const float flow =
        (expression_value(flow_expression(), previous) * (1 - brush.min_flow) + brush.min_flow) * brush.flow;
    const int count = flow >= 0.5f ? int(std::lrint(std::min(flow, float(most_drops)))) : 0;
    if (count < 1)
        return {};

    const PointGeometry from = point_geometry(previous), to = point_geometry(current);
    const SprayCone cone(to.tilt, to.bearing, brush.spread, turned);
    const bool streaks = brush.dab_type == DabType::LineAirbrush;
    const auto height_at = [&](const BrushTrackingState& state) {
        const float smallest = brush.min_radius_fraction;
        const float share = smallest + (1 - smallest) * expression_value(size_expression(), state);
        return cone.HeightFor(brush.radius) * share * (streaks ? 0.5f : 1);
    };
    const auto opacity_at = [&](const BrushTrackingState& state) {
        return brush.opacity * expression_value(opacity_expression(), state);
    };
    const float start_height = height_at(previous), end_height = height_at(current);
    const float start_opacity = opacity_at(previous), end_opacity = opacity_at(current);
    const float jitter = brush.jitter * expression_value(jitter_expression(), previous) * brush.radius;
    const StepExpression feature(feature_size_expression(), previous);
    const bool grows = brush.feature_size_animator != ExpressionSource::None; // else inverting it would leave nothing
    constexpr float usual_size = 0.1f;
    const float size = brush.feature_size == 0 ? usual_size : brush.feature_size;

    std::vector<Drop> drops;
    drops.reserve(size_t(count));
    const int most_tries = 10 * count + 1000; // a can that points away throws into the air
    for (int tries = 0; int(drops.size()) < count && tries < most_tries; ++tries) {
        DiscPoint place = random_in_disc(shared.random);
        const SprayVector ray = cone.Ray(place.u, place.v);
        if (ray.z >= 0)
            continue;
        const float way = float(drops.size()) / float(count + 1);
        const float height = std::lerp(start_height, end_height, way);
        const float inward = 1 - std::hypot(place.u, place.v);
        Drop drop = {};
        drop.dx = -ray.x * height / ray.z;
        drop.dy = -ray.y * height / ray.z;
        if (jitter > 0) {
            place = random_in_disc(shared.random);
            place = {place.u / 2, place.v / 2};
            drop.dx += place.u * jitter;
            drop.dy += place.v * jitter;
        }
        drop.x = std::lerp(from.x, to.x, way) + drop.dx;
        drop.y = std::lerp(from.y, to.y, way) + drop.dy;
        drop.radius = size * (grows ? feature.Next() : 1);
        drop.opacity = std::lerp(start_opacity, end_opacity, way) * profile_weight(brush.profile, inward);
        drop.color = streaks ? DropColor(drop.x + place.u / 2, drop.y + place.v / 2) : DropColor(drop.x, drop.y);
        drops.push_back(drop);
    }
    return drops;
}

void CSpatterBrush::LayDots(const std::vector<Drop>& drops, TNxRect& dirty) const
{
    const auto lay = [&](TileOp op) {
        StepPlan<Drop> plan(*this, op);
        for (const Drop& drop : drops)
            for (const WrappedCopies::Step& copy : plan.copies()) {
                Drop moved = drop;
                moved.x += float(copy.h);
                moved.y += float(copy.v);
                plan.Add(pixels_around(moved.x - drop.radius, moved.y - drop.radius, moved.x + drop.radius + 1,
                                       moved.y + drop.radius + 1),
                         moved);
            }
        plan.PaintAll([](const PaintedTile& tile, const TNxRect& window, const Drop& drop) {
            const float scale = 1 / (drop.radius * drop.radius);
            for (int v = window.top; v < window.bottom; ++v)
                for (int h = window.left; h < window.right; ++h) {
                    const float dx = float(h) - drop.x, dy = float(v) - drop.y;
                    const float square = (dx * dx + dy * dy) * scale;
                    if (!(square < 1))
                        continue;
                    const float weight = 2 * square * std::sqrt(square) - 3 * square + 1;
                    tile.Paint(h, v, drop.color, to_fixed(weight * drop.opacity));
                }
        });
        dirty.Union(plan.painted());
    };
    if (stroke.paints_color || variant().dab_type == DabType::WaterColorAirbrush)
        lay(wet_color_op(*this));
    if (stroke.paints_depth && variant().dab_type != DabType::WaterColorAirbrush)
        lay(TileOp::Depth);
}

void CSpatterBrush::LayPixels(const std::vector<Drop>& drops, TNxRect& dirty) const
{
    const auto lay = [&](TileOp op) {
        StepPlan<Drop> plan(*this, op);
        for (const Drop& drop : drops)
            for (const WrappedCopies::Step& copy : plan.copies()) {
                const float h = std::floor(drop.x + 0.5f) + float(copy.h),
                            v = std::floor(drop.y + 0.5f) + float(copy.v);
                plan.Add(pixels_around(h, v, h + 1, v + 1), drop);
            }
        plan.PaintAll([](const PaintedTile& tile, const TNxRect& window, const Drop& drop) {
            tile.Paint(window.left, window.top, drop.color, to_fixed(drop.opacity));
        });
        dirty.Union(plan.painted());
    };
    if (stroke.paints_color)
        lay(color_op(*this));
    if (stroke.paints_depth)
        lay(TileOp::Depth);
}

void CSpatterBrush::LayStreaks(const std::vector<Drop>& drops, TNxRect& dirty) const
{
    const auto add = [&](SegmentStep& step) {
        for (const Drop& drop : drops)
            step.Add({drop.x, drop.y, drop.x + drop.dx, drop.y + drop.dy});
    };
    if (stroke.paints_color) {
        StreakShade::Ramp ramp;
        const bool graded = variant().brush_source == BrushSource::Gradient;
        for (size_t i = 0; graded && i < ramp.size(); ++i)
            ramp[i] = gradient_at(float(i) / float(ramp.size() - 1));
        std::vector<uint32_t> colors(drops.size()), under(drops.size());
        const float bleed = variant().bleed;
        for (size_t i = 0; i < drops.size(); ++i) {
            colors[i] = drops[i].color;
            if (bleed == 0)
                continue;
            const float x = std::clamp(drops[i].x, 0.0f, float(target->width - 1));
            const float y = std::clamp(drops[i].y, 0.0f, float(target->height - 1));
            under[i] = target_color_at(*this, to_fixed(x + 0.5f), to_fixed(y + 0.5f), colors[i]);
            colors[i] = blend_pixels_clamped_f(colors[i], under[i], bleed);
        }
        SegmentStep step(*this, wet_color_op(*this), drops.size());
        add(step);
        step.Paint(
            [&](size_t i) { return StreakShade(colors[i], drops[i].opacity, graded ? &ramp : nullptr, under[i]); });
        dirty.Union(step.painted());
    }
    if (stroke.paints_depth) {
        SegmentStep step(*this, TileOp::Depth, drops.size());
        add(step);
        std::vector<uint32_t> levels(drops.size(), 0x8000);
        for (size_t i = 0; brush_state().smoothing > 0 && i < drops.size(); ++i)
            levels[i] = step.Sample(i).value_or(0x8000);
        step.Paint([&](size_t i) { return StreakShade(levels[i], drops[i].opacity, nullptr, 0); });
        dirty.Union(step.painted());
    }
}

void CSpatterBrush::LayInk(const std::vector<Drop>& drops, TNxRect& dirty) const
{
    if (!ink_layer)
        return;
    InkStroke ink(*this);
    for (const Drop& drop : drops)
        ink.Drop(drop.x, drop.y, drop.radius, drop.color, drop.opacity);
    ink.Paint(dirty);
}
