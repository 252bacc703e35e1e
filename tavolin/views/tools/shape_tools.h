#pragma once

#include "tavolin/document/guide_snapping.h"
#include "tavolin/shapes/outline_drags.h"
#include "tavolin/views/tools/tool.h"

#include <optional>
#include <vector>

namespace Tools
{

// A line over the picture that follows the pointer. In 16.16 pixels of the document.
class DraggedLine
{
public:
    DbryEditArea* Area() const { return m_area; } // null: nothing is being dragged
    void Begin(DbryEditArea& area) { m_area = &area; }
    void Move(std::vector<TNxPoint> line);
    void End();
    void Draw(const DbryEditArea& area) const; // inverted: twice leaves the picture as it was

private:
    DbryEditArea* m_area = nullptr;
    std::vector<TNxPoint> m_line;
};

// Tools that draw and change shapes. With Command all of them select shapes, with Option they pick a colour.
class CShapeTool : public CTool
{
public:
    using CTool::CTool;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
    void CancelStroke() override;
    void Activate(ToolKind previous) override;
    void ResetTool() override;
    void DrawFeedback(DbryEditArea& area) override { m_line.Draw(area); }

protected:
    // What a press drags from then on; null: nothing, or it is done.
    virtual std::unique_ptr<OutlineDrag> BeginDrag(const DocMouseEvent& event) = 0;

    // Selects what lies there, and drags it; beside all shapes it begins a rectangle.
    std::unique_ptr<OutlineDrag> SelectAt(const DocMouseEvent& event, bool whole_shapes);

    static TNxPoint PlaceOf(const DocMouseEvent& event);
    bool IsStillClick(const DocMouseEvent& event) const; // a press that trembles

    DraggedLine m_line;

private:
    bool TakesWholeShapes(const DocMouseEvent& event) const;
    std::unique_ptr<OutlineDrag> SelectPointAt(canvas& document, TNxPoint place, uint32_t modifiers);
    void Hold(TNxPoint place); // what was pressed snaps itself, wherever beside it the pointer is
    void EndMarquee(const DocMouseEvent& event);

    std::unique_ptr<OutlineDrag> m_drag;
    DocMouseEvent m_press;
    std::optional<HeldHandle> m_held;
    TNxPoint m_beside; // from there to the press, where drags begin
    bool m_marquee_takes_shapes = false;
};

// Rectangle and oval; Shift keeps both sides equal.
class CNewShapeTool : public CShapeTool
{
public:
    using CShapeTool::CShapeTool;

    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void CancelStroke() override;

protected:
    std::unique_ptr<OutlineDrag> BeginDrag(const DocMouseEvent& event) override;

private:
    Rect AreaTo(const DocMouseEvent& event) const;

    bool m_is_drawing = false;
    Point m_pressed = {}; // of the window
    Rect m_area = {};     // of the document
};

class CShapePenTool : public CShapeTool
{
public:
    using CShapeTool::CShapeTool;

protected:
    std::unique_ptr<OutlineDrag> BeginDrag(const DocMouseEvent& event) override;
};

// Freehand lines become smooth outlines.
class CQuickCurveTool : public CShapeTool
{
public:
    using CShapeTool::CShapeTool;

    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void CancelStroke() override;

protected:
    std::unique_ptr<OutlineDrag> BeginDrag(const DocMouseEvent& event) override;

private:
    bool StaysAtPress(const canvas& document) const;

    std::vector<TNxPoint> m_samples; // while a line is being drawn
    Point m_last = {};               // accepted place of the window
    uint32_t m_last_time = 0;
};

class CDirectSelectionTool : public CShapeTool
{
public:
    using CShapeTool::CShapeTool;

protected:
    std::unique_ptr<OutlineDrag> BeginDrag(const DocMouseEvent& event) override;
};

// Scissors, and those that add, remove and convert points.
class CPointTool : public CShapeTool
{
public:
    using CShapeTool::CShapeTool;
    void AdjustCursor(const DocMouseEvent& event) override;

protected:
    std::unique_ptr<OutlineDrag> BeginDrag(const DocMouseEvent& event) override;
};

} // namespace Tools
