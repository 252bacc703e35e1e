#include "tavolin/views/tools/tool.h"

#include "tavolin/colour/colour_pick.h"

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

} // namespace Tools
