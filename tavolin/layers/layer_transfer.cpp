#include "tavolin/layers/layer_transfer.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/windows.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/colour/profile_changes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

namespace
{

constexpr int16_t paste_name = 39; // of the undo step

Point pointer_in(const canvas& document)
{
    GrafPort* before = nullptr;
    GetPort(&before);
    MacSetPort(document.window);
    Point pointer = {};
    GetMouse(&pointer);
    MacSetPort(before);
    return document.WindowToPicturePoint(pointer);
}

} // namespace

bool transfer_layer_to_document(canvas* target, cruiser* original)
{
    if (!target || !target->window || target->frame_of)
        return false;
    cruiser* const copy = copy_cruiser(target, original);
    if (!copy)
        return false;
    if (canvas* const source = document_of(*original))
        convert_newcomer(*copy, colours_of(*source), *target);
    // Its middle lies below the pointer.
    const Point place = pointer_in(*target);
    const Rect bounds = get_layer_bounds(*copy);
    offset_layer(target, copy, place.h - (bounds.left + bounds.right) / 2, place.v - (bounds.top + bounds.bottom) / 2);
    show_relief_of(*target, *copy);
    DocumentChange change(*target);
    prepare_undo_kind(target, UndoKind::LayerAdded, paste_name, false);
    clear_current_layer(target, false);
    put_layer(*copy, top_of(*target));
    undo_entry_add_object(copy);
    set_current_layer(target, copy);
    note_layer_changed(target, copy);
    change.IsDrawn();
    change.Finish();
    return true;
}
