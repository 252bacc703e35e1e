#include "tavolin/interface/list_palette.h"

#include "platform/drawing/theme.h"

#include <algorithm>

void arrange_list_palette(const ListPaletteItems& items, int button_size, int width, int height)
{
    constexpr int margin = 8;
    const int edge = theme::scaled(margin), size = theme::scaled(button_size), right = width - edge;
    const int buttons_top = height - edge / 2 - size, bar = theme::scaled(theme::scroll_bar_width);
    const int list_bottom = std::max(edge, items.buttons.empty() ? height - edge : buttons_top - edge / 2);
    items.list->SetPlace({edge, edge, right - bar, list_bottom});
    items.scroll_bar->SetPlace({right - bar, edge, right, list_bottom});
    int left = edge;
    for (PaletteItem* const button : items.buttons) {
        button->SetPlace({left, buttons_top, left + size, buttons_top + size});
        left += size + edge / 2;
    }
}
