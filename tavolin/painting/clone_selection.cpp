#include "tavolin/painting/clone_selection.h"

#include "tavolin/brushes/methods.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/marquee.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/painting/stroke_state.h"

namespace
{

// White without clone colour removes from the selection, and leaves its bounds.
bool adds_to_selection()
{
    return current_variant().clone_sample || current_colors().main.rgb != 0xFFFFFF;
}

void select_on_document(canvas* document, const DirtyRect& painted)
{
    if (!list_is_empty(&document->friskets))
        clear_picture_friskets(document);
    if (adds_to_selection() && !painted.empty)
        recompute_selection_marquee(&painted.rect);
}

void select_on_layer(picture* target, const DirtyRect& painted)
{
    const Rect whole = target->Whole();
    const bool had_paths = !list_is_empty(&target->friskets);
    target->selection_is_mask = true;
    if (had_paths)
        clear_picture_friskets(target);
    if (painted.empty)
        return;
    if (had_paths)
        target->mask_bounds = painted.rect;
    else if (adds_to_selection())
        MacUnionRect(&target->mask_bounds, &painted.rect, &target->mask_bounds);
    SectRect(&target->mask_bounds, &whole, &target->mask_bounds);
}

} // namespace

void copy_clone_source_selection()
{
    const BrushVariant& variant = current_variant();
    if (!is_cloning_method(variant) || !(variant.clone_flags & CloneFlags::CloneCopySourceSelection))
        return;
    const StrokeState& stroke = stroke_state();
    if (stroke.paint_picture == stroke.stroke_document)
        select_on_document(stroke.stroke_document, stroke.flushed_rect);
    else
        select_on_layer(stroke.paint_picture, stroke.flushed_rect);
}
