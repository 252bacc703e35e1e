#include "tavolin/undo/undo_commands.h"

#include "tavolin/document/canvas.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_history.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/document_looks.h"
#include "tavolin/upcalls/scripted_work.h"

namespace
{

constexpr BareScriptCommand undo_record = {"undo", 35, ScriptNeeds::Picture | ScriptNeeds::SomethingToUndo};
constexpr BareScriptCommand redo_record = {"redo", 154, ScriptNeeds::Picture};

constexpr UndoMarker empty_history = 0;

void history_changed(canvas& document)
{
    document.clone_document_stale = true;
    publish_undo_state();
    tell_document_changed(document);
}

// Recordings take back what they did themselves. What was there before is the painter's: after the next stroke nobody
// could bring it back.
uint64_t newest_before_scripts = 0, newest_at_pause = 0;

uint64_t serial_from_now_on()
{
    return group_undo_stack_entry().serial;
}

const PlaybackWatcher watcher([](PlaybackMode) { newest_before_scripts = serial_from_now_on(); }, [](bool) {});

bool is_newer(const UndoQueue& steps, uint64_t serial)
{
    return !steps.empty() && steps.front()->serial > serial;
}

bool may_be_played(UndoQueue UndoHistory::*queue)
{
    const ScriptPlaybackNode* const script = current_playback();
    const canvas* const document = current_document();
    if (!script || !script->is_recording || !document)
        return true;
    return is_newer(document->history.*queue, newest_before_scripts);
}

bool undo_command(const ScriptCall& call)
{
    return run_bare_script_command(call, undo_record, undo_command, [] {
        if (may_be_played(&UndoHistory::undo))
            undo_last(false);
    });
}

bool redo_command(const ScriptCall& call)
{
    return run_bare_script_command(call, redo_record, redo_command, [] {
        if (may_be_played(&UndoHistory::redo))
            redo_last();
    });
}

// Whoever plays a crop has left the layers before it, and would stay on the canvas.
void record_undo(canvas& document)
{
    record_script_opcode(undo_record.opcode);
    const undo_stack_entry* const undone = newest_redo_entry(&document);
    if (undone && undone->kind == UndoKind::CanvasSize)
        return_to_layers(document, ChosenLayers(document));
}

const ScriptCommands commands = {undo_command, redo_command};

} // namespace

void keep_steps_from_script()
{
    newest_at_pause = serial_from_now_on();
}

void return_steps_to_script()
{
    const canvas* const document = current_document();
    if (document &&
        (is_newer(document->history.undo, newest_at_pause) || is_newer(document->history.redo, newest_at_pause)))
        newest_before_scripts = serial_from_now_on();
}

void undo_newest_step(canvas& document, bool discard)
{
    const AgreedCommand agreed; // what the tool holds may stand on the step
    if (!agreed)
        return;
    finish_undo_step();
    UndoHistory& history = document.history;
    UndoQueue& steps = discard ? history.Active() : history.undo; // what is taken back for good may lie in a group
    if (steps.empty())
        return;
    // Out of the queue while it swaps: memory that runs short must not take it away.
    UndoQueue step;
    step.splice(step.begin(), steps, steps.begin());
    step.front()->Undo();
    if (discard)
        history.ClearRedo(); // what came after it may change what goes with it
    else
        history.redo.splice(history.redo.begin(), step);
    show_within_memory([&] {
        if (!discard)
            record_undo(document);
        history_changed(document);
    });
}

void undo_last(bool discard)
{
    if (canvas* const document = current_document())
        undo_newest_step(*document, discard);
}

void redo_last()
{
    canvas* document = current_document();
    if (!document || document->history.redo.empty())
        return;
    const AgreedCommand agreed;
    UndoHistory& history = document->history;
    if (!agreed || history.redo.empty()) // after what the tool finished there is nothing to do again
        return;
    finish_undo_step();
    UndoQueue step;
    step.splice(step.begin(), history.redo, history.redo.begin());
    step.front()->Redo();
    history.undo.splice(history.undo.begin(), step);
    keep_finished_steps();
    show_within_memory([&] {
        record_script_opcode(redo_record.opcode);
        history_changed(*document);
    });
}

UndoMarker undo_marker(const canvas& document)
{
    return document.history.undo.empty() ? empty_history : document.history.undo.front()->serial;
}

UndoMarker undo_marker()
{
    const canvas* const document = current_document();
    return document ? undo_marker(*document) : empty_history;
}

bool undo_rollback_to(canvas& document, UndoMarker marker)
{
    if (undo_marker(document) <= marker) // the marked step itself may have been given up for memory
        return false;
    UndoQueue& steps = document.history.undo;
    finish_undo_step();
    while (undo_marker(document) > marker) {
        const std::unique_ptr<base_undo_stack_entry> step = std::move(steps.front());
        steps.pop_front();
        step->Swap();
    }
    invalidate_picture_rect(&document, nullptr);
    history_changed(document);
    return true;
}

bool undo_rollback_to(UndoMarker marker)
{
    canvas* const document = current_document();
    return document && undo_rollback_to(*document, marker);
}
