#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/modified.h"
#include "tavolin/layers/current_layer.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"

namespace
{

constexpr int16_t delete_opcode = 33;

// The one below takes over; of the lowest member its group, and below the lowest layer there is only the document.
cruiser* layer_after_removal(canvas& document, cruiser_group& holder, const cruiser& removed)
{
    if (removed.prev != &holder.members)
        return static_cast<cruiser*>(removed.prev);
    return &holder == &document ? nullptr : &holder;
}

} // namespace

void remove_layer(canvas* document, cruiser* removed, bool with_undo)
{
    cruiser_group* const holder = find_parent_group(*document, removed);
    if (!holder)
        return;
    const bool was_current = document->current_layer == removed;
    cruiser* const next_current = layer_after_removal(*document, *holder, *removed);
    if (with_undo)
        prepare_undo_layers(delete_opcode, document);
    note_layer_changed(document, removed);
    removed->selected = false;
    undo_entry_add_removed_layer(removed);
    if (holder != document)
        update_group_bounds(*holder);
    if (was_current)
        set_current_layer(document, next_current);
    if (with_undo)
        finish_undo_step();
    mark_document_modified(document, true);
    layers_changed();
}
