#pragma once

#include "bristlon/dynamic/deposit.h"
#include "bristlon/dynamic/segment.h"
#include "bristlon/dynamic/step_plan.h"

#include <optional>
#include <vector>

namespace bristlon
{

// All lines that the elements of a brush draw in one step.
class SegmentStep
{
public:
    SegmentStep(const CBrush& brush, TileOp op) : brush_(brush), plan_(brush, op) {}

    void Add(const SegmentLine& line);
    const TNxRect& painted() const { return plan_.painted(); }

    // `shades(line)(t)` is what line number `line` lays at t.
    template <class Shades>
    void Paint(const Shades& shades) const
    {
        plan_.PaintAll([&](const PaintedTile& tile, const TNxRect& window, const Crossing& crossing) {
            const auto lay = [&](int h, int v, int coverage, const SegmentShade& shade) {
                tile.Paint(h, v, shade.value, coverage * 257);
            };
            crossing.scan.Walk(window, shades(crossing.line), lay);
        });
    }

    // The mean of what lies under a line: a colour, a depth, or the value of a mask. Nothing when the line covers no
    // pixel. Callable from several threads unless `samples_through_host`.
    std::optional<uint32_t> Sample(size_t line) const;
    static bool samples_through_host();

private:
    struct Crossing { // of a line, or a copy of it, with a tile
        size_t line;
        SegmentScan scan;
    };

    const CBrush& brush_;
    StepPlan<Crossing> plan_;
    std::vector<SegmentLine> lines_;
};

// From one colour and opacity to another.
class ColorShade
{
public:
    ColorShade(uint32_t from, float from_opacity, uint32_t to, float to_opacity);
    SegmentShade operator()(int32_t t) const;

private:
    const uint32_t from_, to_;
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
