#include "tavolin/layers/layer_removal.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/upcalls/selections.h"

namespace
{

constexpr uint16_t delete_selected_opcode = 49, delete_given_opcode = 33;

// The one below takes over; of the lowest member its group, and below the lowest layer there is only the document.
cruiser* layer_after_removal(const cruiser& removed)
{
    return removed.prev != &removed.holder->members ? static_cast<cruiser*>(removed.prev) : group_around(removed);
}

// Within the newest step.
void take_out(canvas& document, cruiser& removed)
{
    cruiser_group& holder = *removed.holder;
    const cruiser* const current = document.current_layer;
    const bool was_current = current == &removed || (current && holds(removed, *current));
    cruiser* const next_current = layer_after_removal(removed);
    note_layer_changed(&document, &removed);
    removed.selected = false;
    undo_entry_add_removed_layer(&removed);
    update_group_bounds(holder);
    if (was_current)
        set_current_layer(&document, next_current);
}

} // namespace

void delete_selected_layers(canvas& document)
{
    if (document.current_layer && current_item_is_layer_mask(document.current_layer, &document)) {
        delete_layer_mask(document); // what is being edited
        return;
    }
    std::vector<cruiser*> deleted = uppermost_selected(document);
    if (!leave_out_locked_layers(deleted))
        return;
    DocumentChange change(document);
    prepare_undo_layers(int16_t(delete_selected_opcode), &document);
    for (cruiser* const object : deleted)
        remove_layer(&document, object, false);
    if (!document.current_layer)
        choose_next_layer(document); // of locked ones that stay selected
    change.IsDrawn();
    change.Finish();
    record_script_opcode_word(delete_selected_opcode, 1);
}

void remove_layer(canvas* document, cruiser* removed, bool with_undo)
{
    if (!removed->holder)
        return;
    if (!with_undo) {
        take_out(*document, *removed);
        return;
    }
    DocumentChange change(*document);
    prepare_undo_layers(int16_t(delete_given_opcode), document);
    take_out(*document, *removed);
    change.IsDrawn();
    change.Finish();
}

void remove_given_layer(canvas& document, cruiser& given)
{
    record_floating_select(document, &given); // it alone, and not its mask, which may be what is edited
    remove_layer(&document, &given, true);
    record_script_opcode_word(delete_given_opcode, 1);
    record_chosen_layers(document);
}
