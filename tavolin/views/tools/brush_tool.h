#pragma once

#include "tavolin/views/brush_resize.h"
#include "tavolin/views/tools/stroke_path.h"
#include "tavolin/views/tools/stroke_point_filter.h"
#include "tavolin/views/tools/tool.h"

namespace Tools
{

// What a press of the brush means, by the keys that are held with it.
enum class BrushClick { Paint, Layer, PickColour, Resize, CloneSource, CloneDestination };

// Paints. Also the base of the tools that paint with a brush of their own.
class CBrushTool : public CTool
{
public:
    using CTool::CTool;
    ~CBrushTool() override;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void TrackModal(const DocMouseEvent& press) override;
    void AdjustCursor(const DocMouseEvent& event) override;
    bool FollowRest() override;
    void CancelStroke() override;

    void Activate(ToolKind previous) override;
    void Deactivate(ToolKind next) override;
    void HideFeedback(DbryEditArea& area, bool leaving) override;

    bool UsesBrush() const override { return true; }

    // A command that comes by its key while the pen is down finds the stroke complete.
    bool MustCommitBefore(int) const override { return m_tracking; }
    bool Commit() override;

protected:
    BrushClick ClickMeaning(const DocMouseEvent& event) const;

private:
    bool BeginStroke(const DocMouseEvent& event);
    bool PrepareBrush(const DocMouseEvent& event);
    void StartTracking(const DocMouseEvent& event);
    void ReadPen(const DocMouseEvent& event);
    void EndStroke(const DocMouseEvent& event);

    BrushResize m_resize;
    StrokePath m_path;
    StrokePointFilter m_points;
    bool m_tracking = false;
    DocMouseEvent m_last_event; // of the stroke
};

} // namespace Tools
