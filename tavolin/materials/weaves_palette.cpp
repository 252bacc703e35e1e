#include "tavolin/materials/weaves_palette.h"

#include "platform/drawing/theme.h"
#include "tavolin/materials/material_selectors.h"
#include "tavolin/upcalls/command_menus.h"

namespace
{

constexpr int margin = 10, selector_height = 36;

} // namespace

WeavesPalette::WeavesPalette() : m_selector(Add(make_weave_selector())) {}

int WeavesPalette::HeightFor(int) const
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
    const int edge = theme::scaled(margin);
    m_selector->SetPlace({edge, edge, width - edge, edge + theme::scaled(selector_height)});
}
