#pragma once

#include "platform/toolbox/types.h"

#include <memory>

class DbryEditArea;

struct GhostPose {
    float tilt = 0;    // 0 upright to 1
    float bearing = 0; // turns
    float rotation = 0;
};

// Shows where and how large the brush would touch the picture.
class CBrushGhost
{
public:
    explicit CBrushGhost(DbryEditArea& area) : m_area(area) {}
    virtual ~CBrushGhost() = default;

    // False: it cannot be shown there.
    virtual bool Track(Point window_point) = 0;
    virtual void Hide() = 0;
    virtual void Invalidate() = 0;                       // the brush has changed
    virtual bool FollowsStroke() const { return false; } // stays while the pen paints, and turns with it
    virtual bool IsDrawnInWindow() const = 0;            // where other drawing would spoil it
    virtual void UpdatePenState(const GhostPose&) {}

protected:
    DbryEditArea& m_area;
};

// The outline that turns and tilts with the pen, or the plain one.
enum class GhostKind { None, Outline, Enhanced };
GhostKind wanted_brush_ghost(); // by the painter's preferences and the edition
std::unique_ptr<CBrushGhost> new_brush_ghost(DbryEditArea& area, GhostKind kind);

// Preferences
bool& brush_ghost_enabled();
bool& enhanced_brush_ghost();
