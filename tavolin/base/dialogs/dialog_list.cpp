#include "tavolin/base/dialogs/dialog_list.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"

ListHandle new_dialog_list(DialogPtr dialog, int16_t item)
{
    Rect place = {};
    GetDialogItem(dialog, item, nullptr, nullptr, &place);
    const Rect view = {place.top, place.left, place.bottom,
                       int16_t(place.right - theme::scaled(theme::scroll_bar_width))};
    constexpr Rect no_rows = {0, 0, 0, 1};
    const ListHandle list = LNew(dialog, &view, &no_rows, {0, 0}, 0, true);
    Qmw_LSetSelFlags(list, lOnlyOne | lNoNilHilite);
    return list;
}

void draw_dialog_list(DialogPtr dialog, ListHandle list)
{
    LUpdate(dialog->visRgn, list);
    const Rect& view = (*list)->rView;
    PortGraphics graphics(*dialog);
    graphics.FrameRect(
        {view.left - 1, view.top - 1, view.right + theme::scaled(theme::scroll_bar_width) + 1, view.bottom + 1},
        theme::border);
}
