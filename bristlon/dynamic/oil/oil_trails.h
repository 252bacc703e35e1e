#pragma once

#include "bristlon/dynamic/oil/oil_trail.h"
#include "bristlon/engine/wrapped_copies.h"

#include <array>

namespace bristlon
{

// The trail of a stroke, and the same again wherever a document that continues beyond its edges shows it.
class OilTrails
{
public:
    void Begin(const PictureRecord* document)
    {
        m_copies = WrappedCopies(document);
        Forget();
    }

    void MoveTo(const OilRibLine& line)
    {
        ForCopies([&](OilTrail& trail, const OilPoint& step) { trail.MoveTo(line.Moved(step)); });
    }
    const OilRibLine& line() const { return m_trails.front().line(); }

    void SweepTo(const CBrush& brush, const OilRib& rib, const OilValues& values, OilPart part, int number,
                 const OilRibLine& line, const OilPoint& direction, TNxRect& dirty)
    {
        ForCopies([&](OilTrail& trail, const OilPoint& step) {
            trail.SweepTo(brush, rib, values, part, number, line.Moved(step), direction, dirty);
        });
    }

    void Forget()
    {
        for (OilTrail& trail : m_trails)
            trail.Forget();
    }
    void LeavePainted(bool leave)
    {
        for (OilTrail& trail : m_trails)
            trail.leaves_painted = leave;
    }

private:
    template <class Visit>
    void ForCopies(const Visit& visit)
    {
        OilTrail* trail = m_trails.data();
        for (const WrappedCopies::Step& step : m_copies)
            visit(*trail++, OilPoint{float(step.h), float(step.v)});
    }

    WrappedCopies m_copies{nullptr};
    std::array<OilTrail, WrappedCopies::most> m_trails;
};

} // namespace bristlon
