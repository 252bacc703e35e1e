#include "tavolin/views/space_bar.h"

#include "platform/windows/input.h"
#include "tavolin/views/tools/tool_holder.h"

bool space_bar_is_down()
{
    return GetKeyState(VK_SPACE) & 0x8000;
}

namespace
{

bool pushed = false;

}

void end_hand_of_space_bar()
{
    if (!pushed || space_bar_is_down() || Tools::current_tool().HasPainted())
        return;
    pushed = false;
    Tools::ToolHolder::Instance().PopTemporaryTool();
}

void follow_space_bar()
{
    Tools::ToolHolder& tools = Tools::ToolHolder::Instance();
    if (tools.Current().HasPainted() || current_tool_kind() == ToolKind::Text)
        return;
    if (space_bar_is_down() && !pushed)
        pushed = tools.PushTemporaryTool(ToolKind::Hand);
    end_hand_of_space_bar();
}
