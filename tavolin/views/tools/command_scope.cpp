#include "tavolin/upcalls/command_scope.h"

#include "tavolin/undo/memory_shortage.h"
#include "tavolin/views/tools/tool_holder.h"

namespace
{

struct ScopeState {
    int depth = 0;
    bool suspended = false; // the tool, by the outermost scope
};

ScopeState& scopes()
{
    static ScopeState state;
    return state;
}

// What the tool does then is no command of its own.
bool finish(Tools::CTool& tool)
{
    struct Unseen {
        Unseen() { ++scopes().depth; }
        ~Unseen() { --scopes().depth; }
    } const unseen;
    return tool.Commit();
}

} // namespace

bool CommandScope::Enter(int command)
{
    ScopeState& state = scopes();
    Tools::CTool& tool = Tools::current_tool();
    if (state.depth == 0 && tool.MustCommitBefore(command)) {
        if (!finish(tool))
            return false;
        Tools::current_tool().Suspend();
        state.suspended = true;
    }
    ++state.depth;
    return true;
}

void CommandScope::EnterUnseen()
{
    ++scopes().depth;
}

bool CommandScope::Settle()
{
    if (!Enter(generic_command))
        return false;
    Leave();
    return true;
}

void CommandScope::LetGo()
{
    if (scopes().depth == 0)
        Tools::ToolHolder::Instance().LetGo();
}

void CommandScope::Leave()
{
    ScopeState& state = scopes();
    if (--state.depth > 0 || !state.suspended)
        return;
    state.suspended = false;
    show_within_memory([] { Tools::current_tool().Resume(); });
}
