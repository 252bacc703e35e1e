#pragma once

#include "tavolin/views/tools/tool.h"

#include <vector>

namespace Tools
{

// Owns the current tool, and those that a temporary one has pushed aside: the hand while the space bar is down.
class ToolHolder
{
public:
    static ToolHolder& Instance();

    CTool& Current() { return *current; }

    // The present tool has agreed. Kinds that do not exist change nothing.
    ToolKind SetTool(ToolKind kind);

    bool PushTemporaryTool(ToolKind kind); // false: it is current already, or the tool refused
    void PopTemporaryTool();

    void LetGo(); // see CommandScope

    bool CommitCurrent() { return current->Commit(); }
    void DrawFeedback(DbryEditArea& area);

    // A tool may be replaced from within its own operations; it lives until the event loop waits for the next event.
    void FreeRetiredTools() { m_retired.clear(); }

private:
    ToolHolder();
    void Retire(std::unique_ptr<CTool> tool) { m_retired.push_back(std::move(tool)); }

    struct Stacked {
        std::unique_ptr<CTool> tool;
        bool kept_state; // neither committed nor deactivated
    };

    std::unique_ptr<CTool> current;
    std::vector<Stacked> stacked;
    std::vector<std::unique_ptr<CTool>> m_retired;
};

inline CTool& current_tool()
{
    return ToolHolder::Instance().Current();
}

} // namespace Tools
