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
    void Begin(const picture_record* document)
    {
        copies_ = WrappedCopies(document);
        Forget();
    }

    void MoveTo(const OilRibLine& line)
    {
        ForCopies([&](OilTrail& trail, const OilPoint& step) { trail.MoveTo(line.Moved(step)); });
    }
    const OilRibLine& line() const { return trails_.front().line(); }

    void SweepTo(const CBrush& brush, const OilRib& rib, const OilValues& values, OilPart part, int number,
                 const OilRibLine& line, const OilPoint& direction, TNxRect& dirty)
    {
        ForCopies([&](OilTrail& trail, const OilPoint& step) {
            trail.SweepTo(brush, rib, values, part, number, line.Moved(step), direction, dirty);
        });
    }

    void Forget()
    {
        for (OilTrail& trail : trails_)
            trail.Forget();
    }
    void LeavePainted(bool leave)
    {
        for (OilTrail& trail : trails_)
            trail.leaves_painted = leave;
    }

private:
    template <class Visit>
    void ForCopies(const Visit& visit)
    {
        OilTrail* trail = trails_.data();
        for (const WrappedCopies::Step& step : copies_)
            visit(*trail++, OilPoint{float(step.h), float(step.v)});
    }

    WrappedCopies copies_{nullptr};
    std::array<OilTrail, WrappedCopies::most> trails_;
};

} // namespace bristlon
