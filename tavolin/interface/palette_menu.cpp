#include "tavolin/interface/palette_menu.h"

#include "platform/toolbox/quickdraw.h"
#include "tavolin/interface/palette_window.h"
#include "tavolin/upcalls/command_menus.h"

PaletteMenuButton::PaletteMenuButton(std::wstring help, int16_t object_id)
    : ButtonItem("PaletteMenu", std::move(help), {}, object_id)
{
}

void PaletteMenuButton::Perform(const EventRecord&)
{
    Point corner = {int16_t(Place().bottom + 1), int16_t(Place().left)};
    LocalToGlobal(&corner);
    open_palette_menu(Palette()->Menu(), corner);
}

void open_palette_menu(MenuHandle menu, Point screen_point)
{
    if (menu)
        do_dynamic_menu_hit(PopUpMenuSelect(menu, screen_point.v, screen_point.h, 0), 0);
}
