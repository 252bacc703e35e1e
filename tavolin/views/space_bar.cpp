#include "tavolin/views/space_bar.h"

#include "platform/windows/input.h"
#include "tavolin/views/tools/tool_holder.h"

bool space_bar_is_down()
{
    return GetKeyState(VK_SPACE) & 0x8000;
}

void follow_space_bar()
{
    static bool pushed = false;
    Tools::ToolHolder& tools = Tools::ToolHolder::Instance();
    if (tools.Current().HasPainted() || current_tool_kind() == ToolKind::Text)
        return;
    if (space_bar_is_down() && !pushed)
        pushed = tools.PushTemporaryTool(ToolKind::Hand);
    else if (!space_bar_is_down() && pushed) {
        tools.PopTemporaryTool();
        pushed = false;
    }
}
