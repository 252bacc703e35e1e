#include "tavolin/materials/gradients_palette.h"

#include "platform/drawing/theme.h"
#include "tavolin/materials/gradient_items.h"
#include "tavolin/materials/material_selectors.h"
#include "tavolin/upcalls/command_menus.h"

namespace
{

constexpr int margin = 10, gap = 8, selector_height = 36, ring_size = 74, ring_height = 90;
constexpr int type_height = 40;

} // namespace

GradientsPalette::GradientsPalette()
    : m_selector(Add(make_gradient_selector())),
      m_ring(Add(make_gradient_ring())),
      m_types(Add(make_gradient_types())),
      m_orders(Add(make_gradient_orders()))
{
}

int GradientsPalette::HeightFor(int) const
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
    const int edge = theme::scaled(margin), between = theme::scaled(gap);
    const int right = width - edge;
    int top = edge, bottom = edge + theme::scaled(selector_height);
    m_selector->SetPlace({edge, top, right, bottom});

    top = bottom + between;
    bottom = top + theme::scaled(ring_height);
    const int beside = edge + theme::scaled(ring_size) + between, middle = top + theme::scaled(type_height);
    m_ring->SetPlace({edge, top, beside - between, bottom});
    m_types->SetPlace({beside, top, right, middle});
    m_orders->SetPlace({beside, middle + between / 2, right, bottom});
}
