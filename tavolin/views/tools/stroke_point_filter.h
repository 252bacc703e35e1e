#pragma once

#include "bristlon/host/stroke.h"

namespace Tools
{

// Keeps runs of points that lie on a line and are alike away from the stroke: only their ends matter.
class StrokePointFilter
{
public:
    void Begin(const BrushSavePnt& point); // begins the stroke
    void Next(const BrushSavePnt& point);
    void Flush(); // sends what is held back
    void DropHeld() { m_holding = false; }

private:
    void Send(const BrushSavePnt& point);

    BrushSavePnt m_sent;
    BrushSavePnt m_run_start;
    BrushSavePnt m_held;
    bool m_holding = false;
};

} // namespace Tools
