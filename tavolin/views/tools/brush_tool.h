#pragma once

#include "tavolin/views/brush_resize.h"
#include "tavolin/views/tools/firm_touch.h"
#include "tavolin/views/tools/path_snap.h"
#include "tavolin/views/tools/stroke_path.h"
#include "tavolin/views/tools/stroke_point_filter.h"
#include "tavolin/views/tools/tool.h"

namespace Tools
{

// What a press of the brush means, by the keys that are held with it.
enum class BrushClick { Paint, Layer, PickColour, Resize, CloneSource, CloneDestination };

// Whether the tool in use copies from a place that the painter chooses, and that choice: Alt and a click make it, too,
// but some desktops keep them for themselves.
bool copies_from_chosen_place();
void copy_from_here(const DocMouseEvent& event);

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
    void DocumentSwitched() override;
    bool EnterKey() override; // ends a chain of lines
    void HideFeedback(DbryEditArea& area, bool leaving) override;
    void DrawFeedback(DbryEditArea& area) override;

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
    void Paint(const DocMouseEvent& event, BrushSavePnt point);
    void EndPiece();
    bool FollowsOutlines(const DocMouseEvent& event) const;
    bool BeginLine(const DocMouseEvent& event);
    void EndLine(canvas& document);
    void GiveBrushBack();

    BrushResize m_resize;
    StrokePath m_path;
    StrokePointFilter m_points;
    FirmTouch m_touch;
    PathSnap m_outlines;
    bool m_tracking = false;
    bool m_between_outlines = false; // the next point begins a stroke
    bool m_draws_line = false;
    DocMouseEvent m_last_event; // of the stroke
};

} // namespace Tools
