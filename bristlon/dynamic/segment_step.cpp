#include "bristlon/dynamic/segment_step.h"

#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"

namespace bristlon
{

namespace
{

// Means of pixels, weighed by how much of them a line covers.
class SampleSum
{
public:
    void AddColor(uint32_t color, double weight)
    {
        red_ += red_of(color) * weight;
        green_ += green_of(color) * weight;
        blue_ += blue_of(color) * weight;
        weight_ += weight;
    }
    void AddValue(uint32_t value, double weight)
    {
        blue_ += value * weight;
        weight_ += weight;
    }

    bool IsEmpty() const { return weight_ == 0; }
    uint32_t Color() const { return pack_pixel(0, Mean(red_), Mean(green_), Mean(blue_)); }
    uint32_t Value() const { return uint32_t(Mean(blue_)); }

private:
    int32_t Mean(double sum) const { return int32_t(sum / weight_ + 0.5); }

    double red_ = 0, green_ = 0, blue_ = 0, weight_ = 0;
};

int32_t opacity_of(float opacity)
{
    return to_fixed(opacity);
}

} // namespace

void SegmentStep::Add(const SegmentLine& line)
{
    for (const WrappedCopies::Step& copy : plan_.copies()) {
        const SegmentScan scan(line.Moved(copy.h, copy.v));
        plan_.Add(scan.Bounds(), {lines_.size(), scan});
    }
    lines_.push_back(line);
}

bool SegmentStep::samples_through_host()
{
    return brush_state().pick_up_on_layer;
}

std::optional<uint32_t> SegmentStep::Sample(size_t line) const
{
    SampleSum sum;
    bool colors = false;
    for (const WrappedCopies::Step& copy : plan_.copies()) {
        const SegmentScan scan(lines_[line].Moved(copy.h, copy.v));
        plan_.tiles().ForTilesUnder(scan.Bounds(), [&](size_t index) {
            const PaintedTile& tile = plan_.tiles().tiles()[index];
            const auto everywhere = [](int32_t) { return SegmentShade{0, 65536}; };
            const auto add = [&](int h, int v, int coverage, const SegmentShade&) {
                switch (tile.kind()) {
                case PaintedTile::Kind::Pixels:
                case PaintedTile::Kind::TopBytes:
                    sum.AddColor(seen_on_target(brush_, tile.Cell(h, v), h, v), coverage);
                    colors = true;
                    break;
                case PaintedTile::Kind::Bytes:
                    sum.AddValue(tile.ByteAt(h, v), coverage);
                    break;
                case PaintedTile::Kind::Depth:
                    sum.AddValue(tile.Cell(h, v), coverage);
                    break;
                case PaintedTile::Kind::WaterColor:
                case PaintedTile::Kind::LiquidInk:
                    break; // densities are no colours
                }
            };
            scan.Walk(tile.area(), everywhere, add);
        });
    }
    if (sum.IsEmpty())
        return std::nullopt;
    return colors ? sum.Color() : sum.Value();
}

ColorShade::ColorShade(uint32_t from, float from_opacity, uint32_t to, float to_opacity)
    : from_(from), to_(to), from_opacity_(opacity_of(from_opacity)), to_opacity_(opacity_of(to_opacity))
{
}

SegmentShade ColorShade::operator()(int32_t t) const
{
    const auto mix = [t](int32_t from, int32_t to) { return moved_toward(from, to, t); };
    return {from_ == to_ ? to_ : change_colors(from_, to_, mix), moved_toward(from_opacity_, to_opacity_, t)};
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
