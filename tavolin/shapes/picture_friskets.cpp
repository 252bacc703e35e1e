#include "tavolin/shapes/frisket.h"

#include "riplib/picture_database.h"
#include "tavolin/commands/interface_state.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/interface/cursors.h"
#include "tavolin/interface/objects.h"

#include <vector>

bool any_selection_path_marked(const picture* holder)
{
    return frisket_list_has_flag(holder->friskets, frisket_flag::active);
}

bool any_selection_path_on(const picture* holder)
{
    return frisket_list_has_flag(holder->friskets, frisket_flag::picked);
}

void clear_picture_friskets(picture* holder)
{
    frisket_list_dispose(holder->friskets);
    update_last_effect_items();
}

void clear_selection_mask_rect(picture* holder, Rect& area, bool)
{
    area = common_rect(area, {0, 0, holder->height, holder->width});
    if (is_empty_rect(area))
        return;
    set_cursor(cursor_busy);
    const std::vector<uint32_t> unselected(rect_width(area), 0xFF000000);
    for (int v = area.top; v < area.bottom; ++v)
        holder->pixels->pb_put_alpha(v, area.left, rect_width(area), unselected.data());
}

void set_frisket_draw_mode(int mode)
{
    constexpr int16_t draw_mode_object = 223;
    canvas* const document = current_document();
    if (!document || mode < 0 || mode > 2)
        return;
    document->path_mode = mode != 0;
    if (mode != 0) {
        document->path_mode_alt = mode == 2;
        document->selection_active = true;
    }
    SetObjectsShortValue(draw_mode_object, int16_t(mode), true);
}
