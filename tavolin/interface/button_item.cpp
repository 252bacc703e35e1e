#include "tavolin/interface/button_item.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/interface/icons.h"
#include "tavolin/interface/palette_window.h"

void draw_icon_button(Graphics& graphics, const char* icon, const RECT& place, IconButtonLook look)
{
    using enum IconButtonLook;
    const bool on = look == On || look == OnPressed;
    if (on || look == Pressed) {
        const FRect plate = {float(place.left), float(place.top), float(place.right - place.left),
                             float(place.bottom - place.top)};
        graphics.FillPath(Path().RoundRectangle(plate, float(theme::scaled(theme::corner_radius))),
                          look == On          ? theme::accent
                          : look == OnPressed ? theme::accent_pressed
                                              : theme::button_pressed);
    }
    draw_icon(graphics, icon, place, look == Disabled ? IconLook::Disabled : on ? IconLook::OnAccent : IconLook::Plain);
}

void ButtonItem::Draw(Graphics& graphics)
{
    using enum IconButtonLook;
    draw_icon_button(graphics, m_icon, Place(),
                     !IsEnabled() ? Disabled
                     : m_on       ? (m_pressed ? OnPressed : On)
                     : m_pressed  ? Pressed
                                  : Plain);
}

void ButtonItem::SetLook(const char* new_icon, std::wstring new_help)
{
    m_icon = new_icon;
    m_help = std::move(new_help);
    if (Palette())
        Palette()->UpdateHelpText(*this, m_help);
}

void ButtonItem::ShowPressed(bool now)
{
    if (std::exchange(m_pressed, now) != now)
        Redraw(true);
}

void ButtonItem::Click(const EventRecord& event)
{
    const uint32_t held_at = TickCount() + GetDblTime(); // a press that had to wait may be over
    Point mouse = event.where;
    ShowPressed(true);
    while (follow_mouse(mouse, held_at)) {
        ShowPressed(Holds(mouse));
        if (m_pressed && TickCount() >= held_at && Hold()) {
            ShowPressed(false);
            return;
        }
    }
    const bool inside = m_pressed;
    ShowPressed(false);
    if (inside && event.message != kTipBounced)
        Perform(event);
}

// A switch that is right already stays.
bool ButtonItem::Take(const palette_obj& sender)
{
    if (!IsEnabled())
        return false;
    if (!sender.HasStateValue() || sender.GetState() != m_on)
        Perform({});
    return true;
}
