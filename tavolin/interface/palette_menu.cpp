#include "tavolin/interface/palette_menu.h"

#include "platform/toolbox/menus.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/app/localization/string_table.h"
#include "tavolin/commands/command_menus.h"
#include "tavolin/commands/menu_selection.h"

void open_palette_menu(int16_t kind, Point screen_point)
{
    if (const MenuHandle menu = get_palette_menu(kind))
        do_dynamic_menu_hit(PopUpMenuSelect(menu, screen_point.v, screen_point.h, 0), 0);
}

PaletteMenuButton::PaletteMenuButton(int16_t kind)
    : ButtonItem("PaletteMenu", StringTable::Instance().Lookup(L"Palettes", L"Menu"), nullptr), kind(kind)
{
}

void PaletteMenuButton::Click(const EventRecord&)
{
    Point corner = {int16_t(Place().bottom), int16_t(Place().left)};
    LocalToGlobal(&corner);
    open_palette_menu(kind, corner);
}
