#include "tavolin/views/tools/tool.h"

#include "tavolin/colour/colour_pick.h"
#include "tavolin/views/tools/brush_tool.h"

namespace Tools
{

void CTool::MouseDown(const DocMouseEvent&) {}

void CTool::MouseUp(const DocMouseEvent&) {}

bool CTool::ShapeClick(const DocMouseEvent& event)
{
    if (event.ToolModifiers() != optionKey)
        return false;
    pick_color_at_click(event, false);
    painted = true;
    return true;
}

std::unique_ptr<CTool> CreateTool(ToolKind kind)
{
    switch (kind) {
    case ToolKind::Brush:
        return std::make_unique<CBrushTool>(kind);
    default:
        return nullptr;
    }
}

} // namespace Tools
