#include "tavolin/painting/clone_selection.h"

#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/selection.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/selections.h"

#include <utility>

namespace
{

// What an unselected document held before the stroke.
std::unique_ptr<saved_selection> mask_before;

bool copies_selection()
{
    const BrushVariant& variant = current_variant();
    return is_cloning_method(variant) && variant.clone_flags & CloneFlags::CloneCopySourceSelection;
}

bool paints_canvas()
{
    const StrokeState& stroke = stroke_state();
    return stroke.paint_picture == stroke.stroke_document && !stroke.PaintsChannel();
}

void select_what_came(canvas& document, const saved_selection& before)
{
    recompute_selection_marquee(document, nullptr);
    if (!document.selection_is_mask) {
        restore_selection(before);
        return;
    }
    document.selection_active = true;
    if (document.view)
        set_marquee_visible(document.view, true);
}

} // namespace

void begin_copied_selection(canvas& document)
{
    mask_before.reset();
    if (!copies_selection())
        return;
    undo_entry_save_selection(&document);
    if (!stroke_state().active || !paints_canvas() || picture_has_selection(&document))
        return;
    mask_before = capture_selection(&document, true);
    Rect whole = document.Whole();
    undo_entry_alias_rect(whole);
    set_cursor_hold(true); // it shows the brush
    clear_selection_mask_rect(&document, whole, false);
    set_cursor_hold(false);
}

void end_copied_selection()
{
    const std::unique_ptr<saved_selection> before = std::exchange(mask_before, nullptr);
    const DirtyRect& painted = stroke_state().flushed_rect;
    if (!copies_selection() || !paints_canvas())
        return;
    canvas& document = *stroke_state().stroke_document;
    if (!list_is_empty(&document.friskets))
        clear_picture_friskets(&document);
    document.selection_is_rect = false;
    if (before)
        select_what_came(document, *before);
    else if (!painted.empty)
        recompute_selection_marquee(document, &painted.rect);
}
