#include "tavolin/undo/memory_shortage.h"

#include "riplib/tile_manager.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/lost_pixels.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>
#include <new>
#include <stdexcept>
#include <system_error>
#include <utility>

namespace
{

// The newest step that stays.
struct FinishedStep {
    const canvas* document = nullptr;
    UndoMarker marker = {};
};
FinishedStep last_finished;

// Where the current document's history stands. What came later can be taken back.
class PlaceInHistory
{
public:
    // A stroke that goes on is not over.
    bool HasFinishedSteps() const
    {
        if (!IsCurrent() || undo_marker(*m_document) <= Marker())
            return false;
        const undo_stack_entry* const newest = newest_undo_entry(m_document);
        return !newest || !newest->in_use;
    }

    // Neither memory nor disk had room for all of them.
    bool LacksPixels() const { return IsCurrent() && has_lost_pixels(*m_document); }

    void Return() const
    {
        end_progress_above(m_progress);
        if (!IsCurrent())
            return;
        while (m_document->history.InGroup())
            m_document->history.EndGroup(true);
        if (undo_rollback_to(*m_document, Marker()) && m_was_whole)
            forget_lost_pixels(*m_document); // where a change found no room, the pixels are the old ones
    }

private:
    bool IsCurrent() const { return m_document && m_document == current_document() && document_exists(m_document); }

    UndoMarker Marker() const
    {
        return last_finished.document == m_document ? std::max(m_marker, last_finished.marker) : m_marker;
    }

    canvas* const m_document = current_document();
    const bool m_was_whole =
        m_document && (ITileManager::instance().GetFailures() == 0 || !has_lost_pixels(*m_document));
    const UndoMarker m_marker = undo_marker();
    const int m_progress = open_progress_dialogs();
};

bool command_runs = false;

void take_back(const PlaceInHistory& before)
{
    memory_ran_out() = true;
    show_within_memory([] {
        if (current_tool_kind() != ToolKind::Transform)
            return;
        put_current_tool_away(); // it holds layers that may go now, and must not ask whether to change them
        new_tool(ToolKind::LayerAdjuster);
    });
    try {
        before.Return();
    } catch (const std::exception&) {
        // What is left is a step like others.
    }
}

bool has_lost_pixels_since(const PlaceInHistory& before)
{
    return ITileManager::instance().GetPixelsLost() && before.HasFinishedSteps() && before.LacksPixels();
}

} // namespace

bool& memory_ran_out()
{
    static bool untold = false;
    return untold;
}

bool is_lack_of_memory()
{
    try {
        throw;
    } catch (const std::bad_alloc&) {
        return true;
    } catch (const std::length_error&) {
        return true;
    } catch (const std::system_error& error) {
        return error.code() == std::errc::resource_unavailable_try_again;
    } catch (...) {
        return false;
    }
}

void keep_finished_steps()
{
    last_finished = {current_document(), undo_marker()};
}

bool run_event_within_memory(const std::function<void()>& event)
{
    const PlaceInHistory before;
    const bool lacked_pixels = ITileManager::instance().GetPixelsLost();
    try {
        event();
        if (lacked_pixels || !has_lost_pixels_since(before))
            return true;
        take_back(before);
        ITileManager::instance().SetPixelsLost(before.LacksPixels());
    } catch (...) {
        if (!is_lack_of_memory())
            throw;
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
    const bool done = run_event_within_memory([&] {
        const Running running;
        command();
    });
    if (done)
        keep_finished_steps();
    return done;
}
