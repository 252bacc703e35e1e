#pragma once

#include "platform/toolbox/types.h"

#include <memory>

class DbryEditArea;

struct GhostPose {
    float tilt = 0;    // 0 upright to 1
    float bearing = 0; // turns
    float rotation = 0;
    float wheel = 0;
};

// Shows where and how large the brush would touch the picture.
class CBrushGhost
{
public:
    virtual ~CBrushGhost() = default;

    // Shows it at a point of the window; false: it cannot be shown there.
    virtual bool Track(Point window_point, bool hide) = 0;
    virtual void Hide() = 0;
    virtual bool IsShown() const = 0;
    virtual void Invalidate() = 0;                       // the brush has changed
    virtual bool FollowsStroke() const { return false; } // stays shown while the pen paints, and turns with it
    virtual void UpdatePenState(const GhostPose&) {}
    virtual void SetTipOffset(int /*x*/, int /*y*/) {}
};

// Null when the program shows none.
std::unique_ptr<CBrushGhost> new_brush_ghost(DbryEditArea& area);
bool& brush_ghost_enabled();  // preferences
bool& enhanced_brush_ghost(); // the outline that turns and tilts with the pen
