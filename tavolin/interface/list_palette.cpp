#include "tavolin/interface/list_palette.h"

#include "platform/drawing/theme.h"
#include "tavolin/upcalls/command_menus.h"

#include <algorithm>

void draw_list_hint(Graphics& graphics, const RECT& place, const std::wstring& hint)
{
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    graphics.DrawString(
        hint, {float(place.left), float(place.top), float(place.right - place.left), float(place.bottom - place.top)},
        theme::disabled_text, {Align::Centre, Align::Centre, true, true, false});
}

int ListPalette::HeightFor(int) const
{
    return theme::scaled(m_form.height);
}

int ListPalette::LeastHeight() const
{
    return theme::scaled(m_form.least_height);
}

MenuHandle ListPalette::Menu() const
{
    return get_palette_menu(m_form.menu);
}

void ListPalette::Layout(int width, int height)
{
    constexpr int margin = 8;
    const int edge = theme::scaled(margin), size = theme::scaled(m_form.button_size), right = width - edge;
    const int buttons_top = height - edge / 2 - size, bar = theme::scaled(theme::scroll_bar_width);
    const int list_bottom = std::max(edge, m_buttons.empty() ? height - edge : buttons_top - edge / 2);
    m_list->SetPlace({edge, edge, right - bar, list_bottom});
    m_scroll_bar->SetPlace({right - bar, edge, right, list_bottom});
    int left = edge;
    for (PaletteItem* const button : m_buttons) {
        button->SetPlace({left, buttons_top, left + size, buttons_top + size});
        left += size + edge / 2;
    }
}
