#include "tavolin/undo/memory_shortage.h"

#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <new>
#include <stdexcept>
#include <utility>

namespace
{

// Where the current document's history stands. What came later can be taken back.
class PlaceInHistory
{
public:
    void Return() const
    {
        end_progress_above(m_progress);
        const std::vector<canvas*>& all = existing_documents();
        if (!m_document || m_document != current_document() || std::ranges::find(all, m_document) == all.end())
            return;
        while (m_document->history.InGroup())
            m_document->history.EndGroup(true);
        undo_rollback_to(m_marker);
    }

private:
    canvas* const m_document = current_document();
    const UndoMarker m_marker = undo_marker();
    const int m_progress = open_progress_dialogs();
};

bool command_runs = false;

void take_back(const PlaceInHistory& before)
{
    memory_ran_out() = true;
    try {
        if (current_tool_kind() == ToolKind::Transform) // it holds layers that may go now
            new_tool(ToolKind::LayerAdjuster);
        before.Return();
    } catch (const std::exception&) {
        // What is left is a step like others.
    }
}

} // namespace

bool& memory_ran_out()
{
    static bool untold = false;
    return untold;
}

bool run_event_within_memory(const std::function<void()>& event)
{
    const PlaceInHistory before;
    try {
        event();
        return true;
    } catch (const std::bad_alloc&) {
        take_back(before);
    } catch (const std::length_error&) { // a container that memory could never hold
        take_back(before);
    }
    return false;
}

bool run_within_memory(const std::function<void()>& command)
{
    if (command_runs) {
        command();
        return true;
    }
    struct Running {
        Running() { command_runs = true; }
        ~Running() { command_runs = false; }
    };
    return run_event_within_memory([&] {
        const Running running;
        command();
    });
}
