#include "tavolin/materials/gradients_palette.h"

#include "platform/drawing/theme.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/interface/palette_menu.h"
#include "tavolin/materials/gradient_items.h"
#include "tavolin/materials/material_selectors.h"
#include "tavolin/upcalls/command_menus.h"

namespace
{

constexpr int margin = 10, gap = 8, selector_height = 36, button_size = 28, ring_size = 74, ring_height = 90;
constexpr int type_height = 40;

} // namespace

GradientsPalette::GradientsPalette()
    : selector(Add(make_gradient_selector())),
      menu_button(
          Add(std::make_unique<PaletteMenuButton>(StringTable::Instance().Lookup(L"Gradients Palette", L"Menu")))),
      ring(Add(make_gradient_ring())),
      types(Add(make_gradient_types())),
      orders(Add(make_gradient_orders()))
{
}

int GradientsPalette::Height()
{
    return theme::scaled(2 * margin + selector_height + gap + ring_height);
}

MenuHandle GradientsPalette::Menu() const
{
    constexpr int16_t palette_kind = 19;
    return get_palette_menu(palette_kind);
}

void GradientsPalette::Layout(int width, int)
{
    const int edge = theme::scaled(margin), button = theme::scaled(button_size), between = theme::scaled(gap);
    const int right = width - edge;
    int top = edge, bottom = edge + theme::scaled(selector_height);
    selector->SetPlace({edge, top, right - button - between, bottom});
    menu_button->SetPlace({right - button, top, right, bottom});

    top = bottom + between;
    bottom = top + theme::scaled(ring_height);
    const int beside = edge + theme::scaled(ring_size) + between, middle = top + theme::scaled(type_height);
    ring->SetPlace({edge, top, beside - between, bottom});
    types->SetPlace({beside, top, right, middle});
    orders->SetPlace({beside, middle + between / 2, right, bottom});
}
