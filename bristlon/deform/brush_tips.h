#pragma once

#include "bristlon/deform/tip.h"
#include "bristlon/host/stroke.h"

#include <memory>
#include <vector>

namespace bristlon
{

// The deformable tip of a brush that paints in one place: where the tip ends up.
class BitmapTip
{
public:
    void Begin(); // a stroke; makes the tip anew when the variant wants another one, or none
    bool IsInUse() const { return m_tip != nullptr; }

    // Moves the point to where the tip is.
    void Follow(BrushSavePnt& point, bool first);

private:
    std::unique_ptr<DeformableTip> m_tip;
};

// The deformable tip of a bristle brush: it places the bristles, and tells how firmly each touches the paper.
class BristleTip
{
public:
    void Begin(std::vector<BrushBristle>& bristles, const BrushTrackingState& first);
    bool IsInUse() const { return m_tip != nullptr; }

    // What the brush does with its bristles once they are placed.
    enum class Paint { Nothing, FirstDab, Segment };
    Paint Step(std::vector<BrushBristle>& bristles, const BrushTrackingState& current);

    // A stroke that ended before the tip touched down still makes a mark: the brush paints its first dab here, and
    // then, after `Press`, a segment.
    bool HasPainted() const { return m_step > 2; }
    void Press(std::vector<BrushBristle>& bristles, const BrushTrackingState& at);

private:
    void Deform(std::vector<BrushBristle>& bristles, const BrushTrackingState& at, bool first);
    void Splay(double ramp);

    std::unique_ptr<DeformableTip> m_tip;
    SpacePoint m_offset;  // of the bristles from the pen
    double m_splay = 0;   // how far they are pressed apart
    int m_step = 0;       // of the stroke
    int m_ramp_steps = 0; // until the full pressure counts
};

} // namespace bristlon
