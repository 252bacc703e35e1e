#include "tavolin/views/tools/tool_holder.h"

#include "platform/windows/input.h"
#include "tavolin/colour/colour_pick.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/tools/brush_tool.h"

#include <utility>

namespace Tools
{

ToolHolder& ToolHolder::Instance()
{
    static ToolHolder& holder = *new ToolHolder; // tools may still be asked while the program ends
    return holder;
}

ToolHolder::ToolHolder() : current(std::make_unique<CBrushTool>(ToolKind::Brush)) {}

ToolKind ToolHolder::SetTool(ToolKind kind)
{
    while (!stacked.empty())
        PopTemporaryTool();
    const ToolKind previous = current->Kind();
    if (previous != kind) {
        std::unique_ptr<CTool> next = CreateTool(kind);
        if (!next)
            return previous;
        current->Deactivate(kind);
        Retire(std::exchange(current, std::move(next)));
    }
    current->Activate(previous);
    if (DbryEditArea* const area = get_current_edit_area())
        area->StartIdleTimer();
    return current->Kind();
}

bool ToolHolder::PushTemporaryTool(ToolKind kind)
{
    if (current->Kind() == kind)
        return false;
    std::unique_ptr<CTool> next = CreateTool(kind);
    const bool keeps = current->KeepsStateFor(kind);
    if (!next || (!keeps && !current->Commit()))
        return false;
    if (!keeps)
        current->Deactivate(kind);
    const ToolKind previous = current->Kind();
    stacked.push_back({std::exchange(current, std::move(next)), keeps});
    current->Activate(previous);
    return true;
}

void ToolHolder::PopTemporaryTool()
{
    if (stacked.empty())
        return;
    Stacked back = std::move(stacked.back());
    stacked.pop_back();
    const ToolKind temporary = current->Kind();
    current->Deactivate(back.tool->Kind());
    Retire(std::exchange(current, std::move(back.tool)));
    if (!back.kept_state)
        current->Activate(temporary);
}

void ToolHolder::LetGo()
{
    pick_color_end(); // the tool began it, but has no part in it
    if (current->HasPainted()) {
        current->CancelStroke();
        ReleaseCapture();
    }
    while (!stacked.empty())
        PopTemporaryTool();
}

void ToolHolder::DrawFeedback(DbryEditArea& area)
{
    for (const Stacked& below : stacked)
        below.tool->DrawFeedback(area);
    current->DrawFeedback(area);
}

} // namespace Tools

ToolKind current_tool_kind()
{
    return Tools::current_tool().Kind();
}
