#include "tavolin/views/view_zoom.h"

#include "tavolin/document/rects.h"
#include "tavolin/views/document_window.h"
#include "tavolin/views/tools/tool_holder.h"

#include <algorithm>
#include <cmath>

void set_view_scale(Fixed scale, DbryEditArea& area, const Point* centre)
{
    document_view_state& state = area.GetPicture()->view_state;
    if (centre)
        state.view_centre = {centre->h * 65536, centre->v * 65536};
    state.zoom = std::clamp(scale, smallest_zoom, largest_zoom);
    redraw_edit_area(area);
    if (DbryDocWindow* const window = area.GetDocWindow()) {
        window->UpdateScrollBars();
        window->UpdateTitle();
    }
}

void zoom_view_to_fit(DbryEditArea& area, bool allow_enlarging)
{
    const canvas& document = *area.GetPicture();
    const Rect& content = document.view_state.content_rect;
    double scale =
        std::min(double(rect_width(content)) / document.width, double(rect_height(content)) / document.height);
    if (!allow_enlarging)
        scale = std::min(scale, 1.0);
    set_view_scale(Fixed(scale * 65536 + 0.5), area);
}

void wheel_on_current_document(uint32_t, int notches)
{
    DbryEditArea* const area = get_current_edit_area();
    if (!area || Tools::current_tool().HasPainted())
        return;
    Fixed zoom = area->GetPicture()->view_state.zoom;
    for (; notches > 0 && zoom < largest_zoom; --notches)
        zoom = Fixed(int64_t(zoom) * 10 / 9);
    for (; notches < 0 && zoom > smallest_zoom; ++notches)
        zoom = Fixed(int64_t(zoom) * 9 / 10);
    set_view_scale(zoom, *area);
}
