#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layers.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

namespace
{

constexpr uint16_t duplicate_opcode = 96;

// The copy stands right above what it was made of, and takes its place as the current one. Null: no memory.
cruiser* duplicate_layer(canvas& document, cruiser& source)
{
    cruiser* const copy = copy_layer_to_new_layer(&source);
    if (!copy)
        return nullptr;
    put_layer(*copy, right_above(place_outside_locks(source)));
    undo_entry_add_object(copy);
    if (document.current_layer == &source)
        set_current_layer(&document, copy);
    note_layer_changed(&document, copy);
    return copy;
}

bool duplicate_command(const ScriptCall& call)
{
    return run_bare_script_command(
        call, {"floating_duplicate_selection", duplicate_opcode, ScriptNeeds::Picture | ScriptNeeds::CurrentLayer},
        duplicate_command, duplicate_selected_layers);
}

const ScriptCommands commands = {duplicate_command};

} // namespace

void duplicate_selected_layers(canvas& document)
{
    if (!document.current_layer)
        return;
    const BusyCursor busy;
    const std::vector<cruiser*> sources = selected_layer_rows(document);
    DocumentChange change(document);
    prepare_undo_layers(int16_t(duplicate_opcode), &document);
    std::vector<cruiser*> copies;
    const bool complete = std::ranges::all_of(sources, [&](cruiser* source) {
        copies.push_back(duplicate_layer(document, *source));
        return copies.back() != nullptr;
    });
    if (complete) {
        unselect_all_layers(&document); // and what groups hold
        for (cruiser* const copy : copies)
            copy->selected = true;
        deselect_points_of_others(document);
    }
    change.IsDrawn();
    change.Finish();
    if (!complete)
        show_alert_message(message_out_of_memory);
    record_script_opcode(duplicate_opcode);
}
