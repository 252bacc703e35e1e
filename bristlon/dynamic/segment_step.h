#pragma once

#include "bristlon/dynamic/deposit.h"
#include "bristlon/dynamic/segment.h"
#include "bristlon/dynamic/step_plan.h"
#include "bristlon/store/well.h"

#include <optional>
#include <vector>

namespace bristlon
{

// All lines that the elements of a brush draw in one step.
class SegmentStep
{
public:
    SegmentStep(const CBrush& brush, TileOp op, size_t expected_lines)
        : brush_(brush),
          smears_layer_(op == TileOp::Pixels && smears_layer()),
          weighs_paint_(op == TileOp::Pixels && (smears_layer() || meets_clear_pixels())),
          plan_(brush, op)
    {
        scans_.reserve(expected_lines * plan_.copies().size());
    }

    void Add(const SegmentLine& line);
    const TNxRect& painted() const { return plan_.painted(); }

    // `shades(line)(t)` is what line number `line` lays at t.
    template <class Shades>
    void Paint(const Shades& shades) const
    {
        plan_.PaintAll([&](const PaintedTile& tile, const TNxRect& window, uint32_t scan) {
            const auto lay = [&](int h, int v, int coverage, const SegmentShade& shade) {
                tile.Paint(h, v, shade.value, coverage * 257);
            };
            scans_[scan].Walk(window, shades(scan / plan_.copies().size()), lay);
        });
    }

    // The mean of what lies under a line: a colour, a depth, or the value of a mask. Nothing when the line covers no
    // pixel.
    std::optional<uint32_t> Sample(size_t line) const;

    // Whether several threads should sample, and may: the application's colours are for one.
    bool IsForTeam() const;

private:
    const CBrush& brush_;
    const bool smears_layer_; // what it samples has a transparency
    const bool weighs_paint_; // clear pixels do not count
    StepPlan<uint32_t> plan_;
    std::vector<SegmentScan> scans_; // of every line and its copies
};

// From one colour and opacity to another; top bytes are transparencies.
class ColorShade
{
public:
    ColorShade(uint32_t from, float from_opacity, uint32_t to, float to_opacity);
    SegmentShade operator()(int32_t t) const;

private:
    const uint32_t from_, to_;
    const bool is_opaque_ = (from_ | to_) >> 24 == 0;
    const int32_t from_opacity_, to_opacity_;
};

// From one depth and opacity to another.
class DepthShade
{
public:
    DepthShade(uint32_t from, float from_opacity, uint32_t to, float to_opacity);
    SegmentShade operator()(int32_t t) const;

private:
    const uint32_t from_, to_;
    const int32_t from_opacity_, to_opacity_;
};

} // namespace bristlon
