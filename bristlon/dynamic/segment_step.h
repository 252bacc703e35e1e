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
        : m_brush(brush),
          m_weighs_paint(op == TileOp::Pixels && (smears_layer() || meets_clear_pixels())),
          m_plan(brush, op)
    {
        m_scans.reserve(expected_lines * m_plan.copies().size());
    }

    void Add(const SegmentLine& line);
    const TNxRect& painted() const { return m_plan.painted(); }

    // `shades(line)(t)` is what line number `line` lays at t.
    template <class Shades>
    void Paint(const Shades& shades) const
    {
        m_plan.PaintAll([&](const PaintedTile& tile, const TNxRect& window, uint32_t scan) {
            const auto lay = [&](int h, int v, int coverage, const SegmentShade& shade) {
                tile.Paint(h, v, shade.value, coverage * 257);
            };
            m_scans[scan].Walk(window, shades(scan / m_plan.copies().size()), lay);
        });
    }

    // The mean of what lies under a line: a colour, a depth, or the value of a mask. Nothing when the line covers no
    // pixel.
    std::optional<uint32_t> Sample(size_t line) const;

    // Whether several threads should sample, and may: the application's colours are for one.
    bool IsForTeam() const;

private:
    const CBrush& m_brush;
    const bool m_weighs_paint; // clear pixels do not count, and what it samples has a transparency
    StepPlan<uint32_t> m_plan;
    std::vector<SegmentScan> m_scans; // of every line and its copies
};

// From one colour and opacity to another; top bytes are transparencies.
class ColorShade
{
public:
    ColorShade(uint32_t from, float from_opacity, uint32_t to, float to_opacity);
    SegmentShade operator()(int32_t t) const;

private:
    const uint32_t m_from, m_to;
    const bool m_is_opaque = (m_from | m_to) >> 24 == 0;
    const int32_t m_from_opacity, m_to_opacity;
};

// From one depth and opacity to another.
class DepthShade
{
public:
    DepthShade(uint32_t from, float from_opacity, uint32_t to, float to_opacity);
    SegmentShade operator()(int32_t t) const;

private:
    const uint32_t m_from, m_to;
    const int32_t m_from_opacity, m_to_opacity;
};

} // namespace bristlon
