#include "tavolin/base/toolbox/menu_lines.h"

void append_menu_text(MenuHandle menu, const std::wstring& text)
{
    MacAppendMenu(menu, ConstPascal("\1 "));
    SetMenuItemTextUnicode(menu, CountMenuItems(menu), text);
}

void append_menu_line(MenuHandle menu)
{
    MacAppendMenu(menu, ConstPascal("\2(-"));
}

void clear_menu(MenuHandle menu, int16_t kept)
{
    while (CountMenuItems(menu) > kept)
        DeleteMenuItem(menu, CountMenuItems(menu));
}
