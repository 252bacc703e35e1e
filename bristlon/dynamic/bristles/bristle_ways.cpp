#include "bristlon/dynamic/bristles/bristle_ways.h"

#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/shared/fixed_math.h"

namespace bristlon
{

BristleWays::BristleWays(const CBrush& brush, std::span<BrushBristle> bristles)
    : brush_(brush),
      bristles_(bristles),
      colors_(brush, wet_color_op(brush), stroke.paints_color ? bristles.size() : 0),
      depths_(brush, TileOp::Depth, stroke.paints_depth ? bristles.size() : 0)
{
    for (const BrushBristle& bristle : bristles_) {
        const SegmentLine way = {bristle.prev_x, bristle.prev_y, bristle.x, bristle.y};
        if (stroke.paints_color)
            colors_.Add(way);
        if (stroke.paints_depth)
            depths_.Add(way);
    }
}

void BristleWays::FeelDepths(std::span<Paint> paints) const
{
    const bool smooths = stroke.paints_depth && brush_state().smoothing > 0;
    const int count = int(bristles_.size());
#pragma omp parallel for schedule(static) if (smooths && depths_.IsForTeam())
    for (int i = 0; i < count; ++i)
        paints[size_t(i)].to_depth = smooths ? depths_.Sample(size_t(i)).value_or(0x8000) : bristles_[size_t(i)].depth;
}

std::vector<uint32_t> BristleWays::SeeColors() const
{
    constexpr uint32_t nothing = 0xFFFFFFFF; // no colour: its top byte is 0
    std::vector<uint32_t> seen(bristles_.size(), nothing);
    const int count = int(bristles_.size());
#pragma omp parallel for schedule(static) if (colors_.IsForTeam())
    for (int i = 0; i < count; ++i)
        seen[size_t(i)] = colors_.Sample(size_t(i)).value_or(nothing);
    for (size_t i = 0; i < seen.size(); ++i) // a bristle that rests has no way
        if (seen[i] == nothing)
            seen[i] = target_color_at(brush_, to_fixed(bristles_[i].x), to_fixed(bristles_[i].y));
    return seen;
}

void BristleWays::Lay(std::span<const Paint> paints, bool sample_only) const
{
    if (stroke.paints_color && !sample_only)
        colors_.Paint([&](size_t i) {
            return ColorShade(paints[i].from_color, paints[i].from_opacity, bristles_[i].color, paints[i].to_opacity);
        });
    if (stroke.paints_depth)
        depths_.Paint([&](size_t i) {
            return DepthShade(bristles_[i].depth, paints[i].from_opacity, paints[i].to_depth, paints[i].to_opacity);
        });
}

void BristleWays::Report(TNxRect& dirty) const
{
    dirty.Union(colors_.painted());
    dirty.Union(depths_.painted());
}

} // namespace bristlon
