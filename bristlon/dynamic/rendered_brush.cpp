#include "bristlon/dynamic/rendered_brush.h"

#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/dynamic/profile_weight.h"
#include "bristlon/dynamic/step_expression.h"
#include "bristlon/dynamic/step_plan.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/engine.h"
#include "bristlon/engine/gradient.h"
#include "bristlon/engine/paper.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/store_row.h"
#include "bristlon/store/tile_rows.h"
#include "bristlon/store/well.h"

#include <cmath>

using namespace bristlon;

namespace
{

float radius_at(const BrushTrackingState& state)
{
    const float smallest = variant().min_radius_fraction;
    return (smallest + (1 - smallest) * expression_value(size_expression(), state)) * variant().radius;
}

// The ribbon's strength between its edges: `inward` is 0 there and 1 in the middle.
float ribbon_weight(float inward, float half_width)
{
    const DabProfile profile = variant().profile;
    const bool has_sharp_edge = profile == DabProfile::WaterColor || profile == DabProfile::Trapezoid;
    if (has_sharp_edge && inward * half_width < 1)
        return inward * half_width; // the edge's own pixel
    switch (profile) {
    case DabProfile::Cusp:
    case DabProfile::Cubic:
    case DabProfile::Rounded:
    case DabProfile::WaterColor:
    case DabProfile::Trapezoid:
        return profile_weight(profile, inward);
    default:
        return inward;
    }
}

// The method's own procedure lays the pattern like a dab, if it needs nothing but a mask and the paper.
bool method_lays_masks()
{
    const TileStoreProc tile = store_chain.tile;
    return tile == tile_rows_plain || tile == tile_rows_grain;
}

void lay_by_method(const PaintedTile& tile, int h, int v, uint32_t color, uint8_t coverage)
{
    BrushStateRec state = brush_state();
    state.current_color = color;
    const Point origin = painted_origin();
    const int x = h + origin.h, y = v + origin.v;
    const uint8_t grain = paper_grain_at(x, y);
    const uint32_t under = uint32_t(std::lround(tile.SelectionAt(h, v) * 255)) << 24;
    StoreRowRec run;
    run.selection = state.selection_kind;
    run.count = 1;
    run.dest = &tile.Cell(h, v);
    run.mask = &coverage;
    run.grain = &grain;
    run.under = run.dest;
    if (state.sample_composite) { // the weight stands ready, whichever way the selection counts
        run.selection = state.selection_kind == SelectionKind::None ? SelectionKind::None : SelectionKind::ByMask;
        run.under = &under;
    }
    run.x = x;
    run.y = y;
    store_chain.row(run, state);
}

// How often the pattern is halved in a ribbon of that width.
float halvings_at(float half_width)
{
    const PictureRecord* source = variant().brush_source >= BrushSource::Pattern ? context.clone_source() : nullptr;
    return source ? std::max(std::log2(float(source->height) / (2 * half_width)), 0.0f) : 0;
}

// One triangle of the ribbon, ready to fill.
class RibbonFill
{
public:
    RibbonFill(const RibbonTriangle& triangle, const RibbonSegment& segment)
        : m_corners(triangle.corners),
          m_ends(segment),
          m_halvings{halvings_at(segment.from.half_width), halvings_at(segment.to.half_width)}
    {
        std::ranges::sort(m_corners, {}, [](const RibbonCorner& corner) { return corner.at.y; });
        const FloatPoint a = m_corners[1].at - m_corners[0].at, b = m_corners[2].at - m_corners[0].at;
        const float area = cross(a, b);
        if (area == 0)
            return;
        const auto slopes = [&](float to_a, float to_b, float* by_x, float* by_y) {
            *by_x = (to_a * b.y - to_b * a.y) / area;
            *by_y = (to_b * a.x - to_a * b.x) / area;
        };
        slopes(m_corners[1].along - m_corners[0].along, m_corners[2].along - m_corners[0].along, &m_along_by_x,
               &m_along_by_y);
        slopes(m_corners[1].across - m_corners[0].across, m_corners[2].across - m_corners[0].across, &m_across_by_x,
               &m_across_by_y);
    }

    TNxRect Bounds() const
    {
        const auto [left, right] = std::minmax({m_corners[0].at.x, m_corners[1].at.x, m_corners[2].at.x});
        return pixels_around(left, m_corners[0].at.y, right, m_corners[2].at.y);
    }

    RibbonFill Moved(int32_t h, int32_t v) const
    {
        RibbonFill moved = *this;
        for (RibbonCorner& corner : moved.m_corners)
            corner.at = corner.at + FloatPoint{float(h), float(v)};
        return moved;
    }

    void Paint(const PaintedTile& tile, const TNxRect& window) const
    {
        const auto& [top, middle, bottom] = m_corners;
        for (int v = std::max(window.top, int(std::ceil(top.at.y))); v < window.bottom && float(v) < bottom.at.y; ++v) {
            const float y = float(v), long_side = SideAt(top.at, bottom.at, y);
            const float short_side = y < middle.at.y ? SideAt(top.at, middle.at, y) : SideAt(middle.at, bottom.at, y);
            const float left = std::min(long_side, short_side), right = std::max(long_side, short_side);
            for (int h = std::max(window.left, int(std::ceil(left))); h < window.right && float(h) < right; ++h) {
                const float dx = float(h) - top.at.x, dy = y - top.at.y;
                const float along = top.along + dx * m_along_by_x + dy * m_along_by_y;
                const float across = top.across + dx * m_across_by_x + dy * m_across_by_y;
                PaintPixel(tile, h, v, std::clamp(along, 0.0f, 1.0f), std::clamp(across, 0.0f, 1.0f));
            }
        }
    }

private:
    // The same for both triangles of a side: no gaps, and no pixel twice.
    static float SideAt(FloatPoint upper, FloatPoint lower, float y)
    {
        return upper.x + (lower.x - upper.x) * ((y - upper.y) / (lower.y - upper.y));
    }

    void PaintPixel(const PaintedTile& tile, int h, int v, float along, float across) const
    {
        const float half_width = std::lerp(m_ends.from.half_width, m_ends.to.half_width, along);
        float weight = std::lerp(m_ends.from.opacity, m_ends.to.opacity, along) *
                       ribbon_weight(1 - std::abs(2 * across - 1), half_width);
        const float pattern = std::lerp(m_ends.from.pattern, m_ends.to.pattern, along);
        const float repeated = pattern - std::floor(pattern);
        const auto sample = [&](uint32_t fallback) {
            return sample_source_frame(across, repeated, std::lerp(m_halvings[0], m_halvings[1], along), fallback);
        };
        const uint32_t own = blend_pixels_clamped_f(m_ends.from.color, m_ends.to.color, along);
        uint32_t color = own;
        switch (variant().brush_source) {
        case BrushSource::Color:
            break;
        case BrushSource::Gradient:
            color = gradient_at(across);
            break;
        case BrushSource::GradientRepeat:
            color = gradient_at(repeated);
            break;
        case BrushSource::Pattern:
            color = sample(own);
            break;
        case BrushSource::PatternWithMask:
            color = sample(own);
            weight *= float(255 - (color >> 24)) / 255;
            break;
        case BrushSource::PatternOpacity:
            weight *= float(255 - (sample(0) & 0xFF)) / 255;
            if (tile.kind() == PaintedTile::Kind::Pixels && method_lays_masks())
                return lay_by_method(tile, h, v, own, uint8_t(std::clamp(weight, 0.0f, 1.0f) * 255));
            break;
        }
        tile.Paint(h, v, color, to_fixed(weight));
    }

    std::array<RibbonCorner, 3> m_corners; // from top to bottom
    RibbonSegment m_ends;
    std::array<float, 2> m_halvings; // of the pattern, at both ends
    float m_along_by_x = 0, m_along_by_y = 0, m_across_by_x = 0, m_across_by_y = 0;
};

} // namespace

void CRenderedBrush::Rebuild()
{
    m_loaded_color = m_color = varied_own_color();
}

void CRenderedBrush::BeginStroke(PictureRecord* layer, PictureRecord* document, channel_item* channel)
{
    CBrush::BeginStroke(layer, document, channel);
    Rebuild();
    m_ribbon = {};
    set_brush_state_opacity(to_fixed(variant().opacity));
    set_brush_state_grain(to_fixed(variant().grain));
}

void CRenderedBrush::StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first,
                              bool sample_only, bool)
{
    TNxRect dirty = TNxRect::kInvalid;
    if (first)
        m_tip.Begin();
    if (m_tip.IsInUse())
        m_tip.Follow(*current->point, first);
    if (first)
        FirstDab(previous, current);
    else
        StrokeSegment(previous, current, sample_only, dirty);
    Update(dirty, false);
}

void CRenderedBrush::FirstDab(const BrushTrackingState*, const BrushTrackingState* current)
{
    m_color = m_trail_color = pick_up_color(*this, current->point->x, current->point->y, m_loaded_color);
    m_end.pattern = variant().brush_source == BrushSource::PatternOpacity ? float(random_u16()) / 65536 : 0;
    m_end = EndAt(*current);
}

void CRenderedBrush::MixColor(const BrushTrackingState& current)
{
    const float x = float(current.point->x) / 65536, y = float(current.point->y) / 65536;
    const uint32_t paint = takes_clone_color() ? mapped_clone_color(x, y) : m_loaded_color;
    const float resat = variant().resat, bleed = variant().bleed;
    m_color = paint;
    if (!lays_new_paint_alone(resat))
        m_color = blend_pixels_f(m_trail_color, paint,
                                 std::clamp(resat * expression_value(resaturation_expression(), current), 0.0f, 1.0f));
    m_trail_color = m_color;
    if (bleed != 0)
        m_trail_color = blend_pixels_f(m_color, target_color_at(*this, current.point->x, current.point->y, m_color),
                                       bleed * expression_value(bleed_expression(), current));
}

RibbonEnd CRenderedBrush::EndAt(const BrushTrackingState& state) const
{
    const float margin = variant().profile == DabProfile::Trapezoid ? 0.5f : 0;
    return {{float(state.point->x) / 65536, float(state.point->y) / 65536},
            std::max(radius_at(state) + margin, 0.5f),
            variant().opacity * expression_value(opacity_expression(), state),
            m_color,
            m_end.pattern};
}

void CRenderedBrush::StrokeSegment(const BrushTrackingState*, const BrushTrackingState* current, bool sample_only,
                                   TNxRect& dirty)
{
    MixColor(*current);
    set_depth_amount(expressed(variant().depth, depth_expression(), *current));
    RibbonEnd to = EndAt(*current);
    float pattern_length = m_end.half_width + to.half_width;
    const PictureRecord* source = context.clone_source();
    if (variant().brush_source >= BrushSource::Pattern && source && source->height > 0)
        pattern_length *= float(source->width) / float(source->height);
    to.pattern += std::hypot(to.at.x - m_end.at.x, to.at.y - m_end.at.y) / pattern_length;
    m_ribbon.Extend(m_end, to);
    m_end = to;
    if (!sample_only)
        PaintRibbon(dirty);
}

void CRenderedBrush::PaintRibbon(TNxRect& dirty)
{
    const auto fill = [&](TileOp op) {
        StepPlan<RibbonFill> plan(*this, op);
        for (const RibbonTriangle& triangle : m_ribbon.triangles()) {
            const RibbonFill one(triangle, m_ribbon.segments()[triangle.segment]);
            for (const WrappedCopies::Step& copy : plan.copies()) {
                const RibbonFill moved = one.Moved(copy.h, copy.v);
                plan.Add(moved.Bounds(), moved);
            }
        }
        plan.PaintItems(variant().brush_source);
        dirty.Union(plan.painted());
    };
    if (stroke.paints_color)
        fill(color_op(*this));
    if (stroke.paints_depth)
        fill(TileOp::Depth);
    m_ribbon.Clear();
}

// There and back: each turn closes half of a round dot. Between pixels, where the ways themselves fill none.
void CRenderedBrush::Touch(const BrushTrackingState& at)
{
    constexpr Fixed middle = 0x8000, least_way = 0x400;
    BrushSavePnt here = *at.point;
    here.x = (here.x & ~0xFFFF) + middle;
    BrushSavePnt there = here;
    there.x += least_way;
    const BrushTrackingState start = {&here, 0, 0, 0}, turn = {&there, 0, 0, 0};
    m_end = EndAt(start);
    TNxRect dirty = TNxRect::kInvalid;
    for (const BrushTrackingState* const next : {&turn, &start, &turn})
        StrokeSegment(nullptr, next, false, dirty);
    Update(dirty, false);
}

void CRenderedBrush::EndStroke(TNxRect& dirty)
{
    dirty = TNxRect::kInvalid;
    m_ribbon.Finish();
    PaintRibbon(dirty);
}
