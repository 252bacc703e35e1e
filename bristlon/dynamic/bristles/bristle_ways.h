#pragma once

#include "bristlon/dynamic/bristles/bristle_set.h"
#include "bristlon/dynamic/segment_step.h"

#include <span>
#include <vector>

namespace bristlon
{

// The lines that bristles draw from where they were to where they are, in colour and depth as the stroke paints.
class BristleWays
{
public:
    // `pen` tells where the brush goes: bristles behind paint over what those in front lay down.
    BristleWays(const CBrush& brush, std::span<BrushBristle> bristles, const BrushTrackingState& pen);

    // What one bristle lays on its way: from its paint a step ago to its present colour.
    struct Paint {
        float from_opacity = 0, to_opacity = 0;
        uint32_t from_color = 0;
        uint32_t to_depth = 0x8000;
    };

    // The depth under every way, where the brush smooths depths; else what the bristles carry.
    void FeelDepths(std::span<Paint> paints) const;
    // The colours under the ways. Top bytes tell where there is little paint, or none.
    std::vector<uint32_t> SeeColors() const;

    void Lay(std::span<const Paint> paints, bool sample_only) const;
    void Report(TNxRect& dirty) const;

private:
    const CBrush& m_brush;
    const std::span<BrushBristle> m_bristles;
    const std::vector<uint32_t> m_order; // of the lines: places in `m_bristles`
    SegmentStep m_colors, m_depths;
};

} // namespace bristlon
