#pragma once

#include "bristlon/host/stroke.h"
#include "nxcore/geometry/rect.h"

#include <functional>
#include <optional>

struct canvas;

namespace Tools
{

// Holds a stroke that began with Shift on a line through its start: level, upright or diagonal, as its first ten
// pixels go.
class AxisConstraint
{
public:
    void Begin(bool constrain, TNxPoint start); // picture coordinates, 16.16
    bool IsOn() const { return m_on; }

    // False until the direction is known. Then points are moved onto the line.
    bool Accept(const canvas& document, const BrushSavePnt& point);
    void Project(BrushSavePnt& point) const;

private:
    bool m_on = false;
    bool m_decided = false;
    TNxPoint m_start;
    double m_angle = 0;
};

// The nearest of the preferred directions, in radians.
double snapped_axis(double angle);

// What becomes of the samples of a pen on their way to the brush: smoothed by the variant's damping, rounded into
// curves, and kept to an axis if asked. Samples are in window coordinates; what comes out is in the document's. 16.16.
class StrokePath
{
public:
    using Sink = std::function<void(const BrushSavePnt&)>;

    // The stroke's first point.
    BrushSavePnt Begin(const canvas& document, const BrushSavePnt& sample, bool constrain);

    // A repeated place counts only for brushes that go on painting while the pen rests.
    void Add(const canvas& document, BrushSavePnt sample, const Sink& sink);

    // Damping leaves the stroke behind the pen: it goes on to where the pen is, at the pace that it had.
    void CatchUp(const canvas& document, const Sink& sink);

    // Where the pen lifts; nothing while an axis is asked for that has no direction yet.
    std::optional<BrushSavePnt> Last(const canvas& document);

private:
    const BrushSavePnt& Recent(int back) const { return m_ring[(m_count - 1 - back) & 3]; }
    void AddDamped(const canvas& document, BrushSavePnt sample, const Sink& sink);
    void AddSmoothed(const canvas& document, const BrushSavePnt& sample, const Sink& sink);
    void LetHairsCatchUp(const canvas& document, int32_t step_time, const Sink& sink);
    void AddCurve(const canvas& document, int points, const Sink& sink);

    BrushSavePnt m_ring[4];
    uint32_t m_count = 0; // samples of this stroke
    TNxPoint m_raw;       // place of the last sample, before smoothing
    AxisConstraint m_axis;
};

} // namespace Tools
