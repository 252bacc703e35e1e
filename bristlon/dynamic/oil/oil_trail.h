#pragma once

#include "bristlon/dynamic/oil/oil_deposit.h"
#include "nxcore/geometry/rect.h"

#include <deque>
#include <vector>

namespace bristlon
{

// The surface that an oil brush sweeps: a quadrilateral from each place of the brush to the next. It remembers what the
// latest ones painted, so that a slow or turning brush does not lay its paint twice.
class OilTrail
{
public:
    // The brush stands here, without painting.
    void MoveTo(const OilRibLine& line) { m_line = line; }
    const OilRibLine& line() const { return m_line; }

    // Paints from where the brush stands to `line`, and grows `dirty` by it. `direction` is that of the stroke.
    void SweepTo(const CBrush& brush, const OilRib& rib, const OilValues& values, OilPart part, int number,
                 const OilRibLine& line, const OilPoint& direction, TNxRect& dirty);

    void Forget() { m_history.clear(); }
    bool leaves_painted = false; // pixels that the latest places painted stay as they are

private:
    // The pixels of one quadrilateral that were painted well, row by row.
    struct Painted {
        struct Span {
            int first = 0, last = -1; // inclusive
        };

        bool Covers(int column, int row) const;

        int first_row = 0;
        std::vector<Span> spans;
        OilRibLine line;
        OilPoint direction;
    };

    struct Sweep;

    void Fan(const Sweep& sweep, OilPoint crossing, OilRibLine& line);
    void LimitGrowth(OilRibLine& line) const;
    void Fill(const Sweep& sweep, const OilRibLine& from, const OilRibLine& to);
    void Remember(const OilPoint& direction);
    bool IsPainted(int column, int row) const;

    OilRibLine m_line;
    Painted m_current;
    std::deque<Painted> m_history; // newest first
};

} // namespace bristlon
