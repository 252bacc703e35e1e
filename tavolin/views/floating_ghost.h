#pragma once

#include "platform/drawing/graphics.h"
#include "platform/windows/handles.h"
#include "tavolin/views/brush_footprint.h"
#include "tavolin/views/brush_ghost.h"

// A translucent window that floats over the picture: the brush's footprint, turned and squeezed as the pen is held, a
// bead for the turn of the barrel and a bar for the tilt.
class FloatingGhost : public CBrushGhost
{
public:
    explicit FloatingGhost(DbryEditArea& area) : CBrushGhost(area) {}
    ~FloatingGhost() override { Invalidate(); }

    bool Track(Point window_point) override;
    void Hide() override;
    void Invalidate() override;
    bool FollowsStroke() const override { return true; }
    bool IsDrawnInWindow() const override { return false; }
    void UpdatePenState(const GhostPose& pose) override;

private:
    double Zoom() const;
    std::optional<RakeEnds> Rake() const;
    int Side(const BrushFootprint& footprint) const;
    bool CreateWindow();
    void Render();
    void DrawFootprint(Graphics& graphics, const BrushFootprint& footprint) const;
    void DrawTilt(Graphics& graphics, const BrushFootprint& footprint) const;

    HWND m_window = nullptr;
    int m_side = 0;
    float m_tilt = 0, m_bearing = 0, m_rotation = 0; // degrees, clockwise
};
