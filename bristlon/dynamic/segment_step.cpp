#include "bristlon/dynamic/segment_step.h"

#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/mixing.h"

#include <span>

namespace bristlon
{

namespace
{

// The mean of cells, weighed by how much of them a line covers, and where clear pixels are met by how much paint there
// is. Of a layer that is smeared, the mean has its transparency.
class SampleSum
{
public:
    SampleSum(bool smears_layer, bool weighs_paint) : smears_layer_(smears_layer), weighs_paint_(weighs_paint) {}

    void Add(const CBrush& brush, const PaintedTile& tile, int h, int v, uint32_t weight)
    {
        switch (tile.kind()) {
        case PaintedTile::Kind::Pixels: {
            const uint32_t cell = tile.Cell(h, v);
            const uint32_t color = smears_layer_ ? cell : seen_on_target(brush, cell, h, v);
            const uint64_t paint = uint64_t(weight) * (weighs_paint_ ? 255 - (cell >> 24) : 1);
            red_ += uint32_t(red_of(color)) * paint;
            green_ += uint32_t(green_of(color)) * paint;
            blue_ += uint32_t(blue_of(color)) * paint;
            paint_ += paint;
            break;
        }
        case PaintedTile::Kind::TopBytes:
            blue_ += uint64_t(tile.Cell(h, v) >> 24) * weight;
            break;
        case PaintedTile::Kind::Bytes:
            blue_ += tile.ByteAt(h, v) * weight;
            break;
        case PaintedTile::Kind::Depth:
            blue_ += uint64_t(tile.Cell(h, v)) * weight;
            break;
        case PaintedTile::Kind::WaterColor:
        case PaintedTile::Kind::LiquidInk:
            return; // densities are no colours
        }
        weight_ += weight;
    }

    std::optional<uint32_t> Mean() const
    {
        constexpr uint32_t clear = 0xFF000000;
        if (weight_ == 0)
            return std::nullopt;
        if (weighs_paint_ && paint_ == 0)
            return smears_layer_ ? std::optional(clear) : std::nullopt;
        const uint64_t all = weighs_paint_ ? paint_ : weight_;
        const auto mean = [all](uint64_t sum) { return uint32_t((sum + all / 2) / all); };
        const uint32_t transparency = smears_layer_ ? 255 - uint32_t(paint_ / weight_) : 0;
        return transparency << 24 | mean(red_) << 16 | mean(green_) << 8 | mean(blue_);
    }

private:
    const bool smears_layer_, weighs_paint_;
    uint64_t red_ = 0, green_ = 0, blue_ = 0; // a single value counts as blue
    uint64_t weight_ = 0, paint_ = 0;
};

int32_t opacity_of(float opacity)
{
    return to_fixed(opacity);
}

} // namespace

void SegmentStep::Add(const SegmentLine& line)
{
    for (const WrappedCopies::Step& copy : plan_.copies()) {
        const SegmentScan& scan = scans_.emplace_back(line.Moved(copy.h, copy.v));
        plan_.Add(scan.Bounds(), uint32_t(scans_.size() - 1));
    }
}

bool SegmentStep::IsForTeam() const
{
    return plan_.IsForTeam() && !brush_state().pick_up_on_layer;
}

std::optional<uint32_t> SegmentStep::Sample(size_t line) const
{
    SampleSum sum(smears_layer_, weighs_paint_);
    const Rect seen = CanvasReach(*brush_.target, brush_.source, painted_origin()).area();
    const TNxRect reach(seen.left, seen.top, seen.right, seen.bottom);
    const size_t copies = plan_.copies().size();
    for (const SegmentScan& scan : std::span(scans_).subspan(line * copies, copies))
        plan_.tiles().ForTilesUnder(scan.Bounds(), [&](size_t index) {
            const PaintedTile& tile = plan_.tiles().tiles()[index];
            const auto everywhere = [](int32_t) { return SegmentShade{0, 65536}; };
            TNxRect window = tile.area();
            window.Intersect(reach, true);
            scan.Walk(window, everywhere, [&](int h, int v, int coverage, const SegmentShade&) {
                sum.Add(brush_, tile, h, v, uint32_t(tile.WeighedBySelection(h, v, coverage * 257)));
            });
        });
    return sum.Mean();
}

ColorShade::ColorShade(uint32_t from, float from_opacity, uint32_t to, float to_opacity)
    : from_(from), to_(to), from_opacity_(opacity_of(from_opacity)), to_opacity_(opacity_of(to_opacity))
{
}

SegmentShade ColorShade::operator()(int32_t t) const
{
    const auto mix = [t](int32_t from, int32_t to) { return moved_toward(from, to, t); };
    const uint32_t color = from_ == to_ ? to_
                           : is_opaque_ ? change_colors(from_, to_, mix)
                                        : mix_paints(from_, to_, float(t) / 65536);
    return {color, moved_toward(from_opacity_, to_opacity_, t)};
}

DepthShade::DepthShade(uint32_t from, float from_opacity, uint32_t to, float to_opacity)
    : from_(from), to_(to), from_opacity_(opacity_of(from_opacity)), to_opacity_(opacity_of(to_opacity))
{
}

SegmentShade DepthShade::operator()(int32_t t) const
{
    return {uint32_t(moved_toward(int32_t(from_), int32_t(to_), t)), moved_toward(from_opacity_, to_opacity_, t)};
}

} // namespace bristlon
