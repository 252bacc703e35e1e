#include "tavolin/materials/weaves_palette.h"

#include "platform/drawing/theme.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/palette_menu.h"
#include "tavolin/materials/material_selectors.h"
#include "tavolin/upcalls/command_menus.h"

namespace
{

constexpr int margin = 10, selector_height = 36, button_size = 28;

std::wstring weaves_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Weaves Palette", key);
}

} // namespace

WeavesPalette::WeavesPalette()
    : selector(Add(make_weave_selector())), menu_button(Add(std::make_unique<PaletteMenuButton>(weaves_text(L"Menu"))))
{
}

int WeavesPalette::Height()
{
    return theme::scaled(2 * margin + selector_height);
}

MenuHandle WeavesPalette::Menu() const
{
    constexpr int16_t palette_kind = 22;
    return get_palette_menu(palette_kind);
}

void WeavesPalette::Layout(int width, int)
{
    const int edge = theme::scaled(margin), button = theme::scaled(button_size);
    const int bottom = edge + theme::scaled(selector_height), right = width - edge;
    selector->SetPlace({edge, edge, right - button - edge, bottom});
    menu_button->SetPlace({right - button, edge, right, bottom});
}
