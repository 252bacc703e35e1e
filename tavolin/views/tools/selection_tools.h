#pragma once

#include "nxcore/geometry/plane_point.h"
#include "platform/drawing/graphics.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/views/tools/dragged_frame.h"
#include "tavolin/views/tools/path_drag.h"
#include "tavolin/views/tools/tool.h"

#include <vector>

namespace Tools
{

// Shift adds to the selection, Option takes away, Command moves layers; a press inside the selection drags its outline.
class CSelectingTool : public CTool
{
public:
    using CTool::CTool;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void CancelStroke() override;
    void Deactivate(ToolKind next) override;
    void AdjustCursor(const DocMouseEvent& event) override;
    void DrawFeedback(DbryEditArea& area) override { m_selection_drag.Draw(area); }

protected:
    bool TakeOtherPress(const DocMouseEvent& event); // one that selects nothing
    SelectionMode ModeOf(const DocMouseEvent& event) const;
    bool EndSelectionDrag(); // where it began; false: there is none

private:
    bool MovesLayers(const DocMouseEvent& event) const;
    bool MovesSelection(const DocMouseEvent& event) const;

    PathDrag m_selection_drag;
};

// Selects by colour: those below the pointer from the press to the release.
class CMagicWandTool : public CSelectingTool
{
public:
    using CSelectingTool::CSelectingTool;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void CancelStroke() override;
    void PrepareForUse() override;
    void BeginInDocument(canvas& document) override;
    void DrawFeedback(DbryEditArea& area) override;

private:
    void BeginSelecting(const DocMouseEvent& event);

    DbryEditArea* m_area = nullptr; // while colours are collected
    bool m_connected = false;       // by the keys, whatever the wand is set to
    SelectionMode m_mode = SelectionMode::Replace;
    DraggedFrame m_limit;
    Point m_first = {};
};

// Draw an outline, in pixels of the document, and select what lies inside.
class COutlineTool : public CSelectingTool
{
public:
    using CSelectingTool::CSelectingTool;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
    void Deactivate(ToolKind next) override;
    void DocumentSwitched() override;
    bool KeepsStateFor(ToolKind kind) const override { return IsDrawing() && changes_only_the_view(kind); }
    void CancelStroke() override;
    bool EnterKey() override;
    bool EscapeKey() override;
    void DrawFeedback(DbryEditArea& area) override;

protected:
    bool IsDrawing() const { return m_area != nullptr; }
    virtual void Begin(FloatPoint place) = 0;
    // `modifiers` lack those that are held since they chose the mode.
    virtual void Drag(FloatPoint place, uint32_t modifiers) = 0;
    virtual bool IsFreehand() const { return false; } // every place of the hand counts
    virtual bool SnapsToGuides() const { return false; }
    virtual bool EndsWithRelease() const { return true; }
    virtual bool EndsWithPress(FloatPoint, uint32_t /*when*/) { return false; }
    virtual std::vector<FloatPoint> Outline() const = 0; // so far, as a chain of lines
    virtual void Select(canvas& document, SelectionMode mode) const;

    void InvertOutline() const;
    void Finish(bool select);
    float WindowPixel() const; // its size in the document, while drawing

private:
    FloatPoint PlaceUnder(const DocMouseEvent& event) const;
    std::vector<FloatPoint> PlacesUntil(const DocMouseEvent& event) const;

    DbryEditArea* m_area = nullptr; // while an outline is being drawn
    SelectionMode m_mode = SelectionMode::Replace;
    uint32_t m_mode_keys = 0;
};

// Rectangle and oval; Shift during the drag keeps both sides equal, Option draws from the middle.
class CSelectionTool : public COutlineTool
{
public:
    using COutlineTool::COutlineTool;

protected:
    void Begin(FloatPoint place) override;
    void Drag(FloatPoint place, uint32_t modifiers) override;
    bool SnapsToGuides() const override { return true; }
    std::vector<FloatPoint> Outline() const override;
    void Select(canvas& document, SelectionMode mode) const override;

private:
    FRect Box() const;

    FloatPoint m_pressed = {};
    FloatPoint m_first = {}, m_last = {}; // opposite corners
};

// Freehand; while Option is pressed during the drag, with straight lines from click to click.
class CLassoTool : public COutlineTool
{
public:
    using COutlineTool::COutlineTool;

    void MouseMove(const DocMouseEvent& event) override;
    void KeyDown(const DocMouseEvent& event) override { FollowOption(event); }
    void KeyUp(const DocMouseEvent& event) override { FollowOption(event); }
    bool DeleteKey() override;
    bool DrawsCorners() const override { return IsDrawing() && m_straight; }
    void AdjustCursor(const DocMouseEvent& event) override;

protected:
    void Begin(FloatPoint place) override;
    void Drag(FloatPoint place, uint32_t modifiers) override;
    bool IsFreehand() const override { return !m_straight; }
    bool EndsWithRelease() const override { return !m_straight; }
    bool EndsWithPress(FloatPoint place, uint32_t when) override;
    std::vector<FloatPoint> Outline() const override { return m_points; }

private:
    void FollowOption(const DocMouseEvent& event);
    void TakeBackCorner();

    std::vector<FloatPoint> m_points; // of straight lines the last one follows the pointer until it is clicked down
    bool m_straight = false;
    bool m_option_was_up = false; // since the first press, where it means something else
    uint32_t m_last_press = 0;
};

// The lasso with straight lines from the start. A click on the first corner, or a double click, closes it.
class CPolygonSelectionTool : public CLassoTool
{
public:
    using CLassoTool::CLassoTool;
};

} // namespace Tools
