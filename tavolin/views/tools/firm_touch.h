#pragma once

#include "bristlon/host/stroke.h"

#include <optional>

namespace Tools
{

// Dry media build up along the way: a tap, which has none, would leave next to nothing. What is missing follows as a
// slight trembling on the spot, pressed as firmly as the tap was.
class FirmTouch
{
public:
    void Begin(const BrushSavePnt& point);
    void Add(const BrushSavePnt& point);
    void Press(Fixed pressure); // of a pen that may rest, which adds no point
    void Forget() { m_last.reset(); }
    void Finish(); // before the end of the stroke

private:
    std::optional<BrushSavePnt> m_last;
    BrushSavePnt m_firmest;
    double m_way = 0; // in pixels
};

} // namespace Tools
