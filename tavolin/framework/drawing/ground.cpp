#include "tavolin/framework/drawing/ground.h"

#include "platform/drawing/context.h"
#include "platform/windows/window.h"
#include "tavolin/framework/core/object.h"
#include "tavolin/framework/drawing/shapes.h"

namespace Framework
{

using Utility::Color;
using Utility::ColorKey;

uint32_t ground_colour(Object& element)
{
    const Color face = Utility::system_color(COLOR_BTNFACE);
    for (Object* each = &element; each; each = each->GetParent())
        if (const Color colour = color_of(each->GetDrawingTraits(), ColorKey::Background, face); colour.alpha > 0)
            return colour.ToOpaque();
    return face.ToOpaque();
}

void draw_element_ground(Graphics& graphics, Object& element, HWND window, Utility::IDrawingTraits& traits)
{
    RECT area = {};
    GetClientRect(window, &area);
    const HWND around = element.GetParentWindow();
    if (!traits.HasColor(ColorKey::GradientOne) || traits.HasColor(ColorKey::Background) || !around) {
        graphics.FillRect(area, ground_colour(element));
        return;
    }
    RECT gradient = {};
    GetClientRect(around, &gradient);
    POINT corner = {0, 0};
    ClientToScreen(around, &corner);
    ScreenToClient(window, &corner);
    const auto colour = [&](ColorKey key, uint32_t otherwise) {
        return traits.GetColor(key, Color::FromArgb(otherwise)).ToOpaque();
    };
    fill_gradient(graphics, colour(ColorKey::GradientOne, 0), colour(ColorKey::GradientTwo, 0xFFFFFF), area,
                  {corner.x, corner.y, corner.x + gradient.right, corner.y + gradient.bottom});
}

} // namespace Framework
