#include "tavolin/interface/button_item.h"

#include "platform/drawing/theme.h"
#include "tavolin/interface/icons.h"

void ButtonItem::Draw(Graphics& graphics)
{
    const RECT& place = Place();
    if (on || pressed) {
        const FRect plate = {float(place.left), float(place.top), float(place.right - place.left),
                             float(place.bottom - place.top)};
        graphics.FillPath(Path().RoundRectangle(plate, float(theme::scaled(theme::corner_radius))),
                          on ? (pressed ? theme::accent_pressed : theme::accent) : theme::button_pressed);
    }
    draw_icon(graphics, icon, place, !IsEnabled() ? IconLook::Disabled : on ? IconLook::OnAccent : IconLook::Plain);
}

void ButtonItem::Click(const EventRecord& event)
{
    Point mouse = event.where;
    pressed = true;
    Redraw(true);
    while (follow_mouse(mouse))
        if (pressed != Holds(mouse)) {
            pressed = !pressed;
            Redraw(true);
        }
    const bool inside = std::exchange(pressed, false);
    Redraw(true);
    if (inside)
        Perform(event);
}
