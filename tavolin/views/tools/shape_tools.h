#pragma once

#include "tavolin/views/tools/tool.h"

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

// Tools that draw and change shapes. Command lends the shape selection, Option picks a colour.
class CShapeTool : public CTool
{
public:
    using CTool::CTool;
    void AdjustCursor(const DocMouseEvent& event) override;
};

// Rectangle and oval; Shift keeps both sides equal.
class CNewShapeTool : public CShapeTool
{
public:
    using CShapeTool::CShapeTool;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void CancelStroke() override;
    void DrawFeedback(DbryEditArea& area) override { m_outline.Draw(area); }

private:
    Rect AreaTo(const DocMouseEvent& event) const;

    DraggedLine m_outline;
    Point m_pressed = {}; // of the window
    Rect m_area = {};     // of the document
};

} // namespace Tools
