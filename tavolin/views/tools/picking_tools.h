#pragma once

#include "tavolin/views/tools/dragged_frame.h"
#include "tavolin/views/tools/tool.h"

namespace Tools
{

// Takes a colour from the picture.
class CDropperTool : public CTool
{
public:
    using CTool::CTool;
    void MouseDown(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
};

// Chooses layers and moves them.
class CFloaterAdjusterTool : public CTool
{
public:
    using CTool::CTool;
    void MouseDown(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
};

// Fills what is connected and of like colour. Dragging from the click draws the rectangle that the fill stays in.
class CFillTool : public CTool
{
public:
    using CTool::CTool;
    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void CancelStroke() override;
    void AdjustCursor(const DocMouseEvent& event) override;
    void DrawFeedback(DbryEditArea& area) override { m_limit.Draw(area); }

private:
    DraggedFrame m_limit;
    Point m_click = {};
};

} // namespace Tools
