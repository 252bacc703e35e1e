#include "tavolin/document/frisket.h"
#include "tavolin/upcalls/position_readouts.h"
#include "tavolin/upcalls/selections.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/row_bands.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/shapes/frisket_rendering.h"
#include "tavolin/upcalls/interface_state.h"

#include <vector>

bool any_selection_path_marked(const picture* holder)
{
    return frisket_list_has_flag(holder->friskets, frisket_flag::active);
}

bool any_selection_path_on(const picture* holder)
{
    return frisket_list_has_flag(holder->friskets, frisket_flag::picked);
}

namespace
{

// Without paths nothing is selected.
void show_rendered_paths(canvas& document)
{
    const Rect traced = document.mask_bounds;
    recompute_selection_marquee(document, &traced);
    if (!any_selection_path_marked(&document)) {
        document.selection_active = document.selection_is_rect = false;
        set_frisket_draw_mode(document, 0);
        if (document.view)
            set_marquee_visible(document.view, false);
    }
    document.UpdateView();
}

} // namespace

void clear_picture_friskets(picture* holder)
{
    frisket_list_dispose(holder->friskets);
    update_last_effect_items();
}

void clear_selection_mask_rect(picture* holder, Rect& area, bool)
{
    area = common_rect(area, holder->Whole());
    if (is_empty_rect(area))
        return;
    set_cursor(cursor_busy);
    const std::vector<uint32_t> unselected(rect_width(area), 0xFF000000);
    RowBands(area).ForEach([&](size_t, int first, int end) {
        for (int v = first; v < end; ++v)
            holder->pixels->pb_put_alpha(v, area.left, rect_width(area), unselected.data());
    });
}

int frisket_draw_mode(const canvas& document)
{
    return !document.path_mode ? 0 : document.path_mode_alt ? 2 : 1;
}

void set_frisket_draw_mode(canvas& document, int mode)
{
    if (mode < 0 || mode > 2)
        return;
    document.path_mode = mode != 0;
    if (mode != 0) {
        document.path_mode_alt = mode == 2;
        document.selection_active = true;
    }
    if (&document == current_document())
        SetObjectsShortValue(objects::mask_mode, int16_t(mode), true);
}

void rebuild_selection_from_friskets(picture* holder)
{
    if (!holder)
        return;
    if (holder->selection_from_paths || holder->selection_is_mask)
        clear_selection_mask_rect(holder, holder->mask_bounds, false);
    const Rect whole = holder->Whole();
    const Rect rendered = common_rect(render_friskets_to_mask(*holder, holder->friskets), whole);
    holder->mask_bounds = is_empty_rect(rendered) ? Rect{} : rendered;
    if (holder->is_canvas)
        show_rendered_paths(static_cast<canvas&>(*holder));
    holder->selection_from_paths = any_selection_path_marked(holder);
    holder->selection_is_mask = false;
    if (holder->selection_is_rect)
        holder->op_rect = holder->mask_bounds;
    show_picked_feather();
    update_last_effect_items();
}
