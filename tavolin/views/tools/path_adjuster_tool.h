#pragma once

#include "tavolin/views/tools/path_drag.h"
#include "tavolin/views/tools/tool.h"

namespace Tools
{

// Picks the paths of a selection and moves, copies, scales, turns and skews them. Command moves layers, except on a
// handle, which it makes turn or skew.
class CPathAdjusterTool : public CTool
{
public:
    using CTool::CTool;

    void PrepareForUse() override;
    void DocumentSwitched() override;
    void Deactivate(ToolKind next) override;
    void CancelStroke() override;
    bool EscapeKey() override;

    void MouseDown(const DocMouseEvent& event) override;
    void MouseMove(const DocMouseEvent& event) override;
    void MouseUp(const DocMouseEvent& event) override;
    void AdjustCursor(const DocMouseEvent& event) override;
    void DrawFeedback(DbryEditArea& area) override { m_drag.Draw(area); }

private:
    PathDrag m_drag;
};

} // namespace Tools
