#include "tavolin/interface/slider_item.h"

#include "platform/drawing/control_parts.h"
#include "platform/drawing/theme.h"

#include <algorithm>

RECT SliderItem::Track() const
{
    RECT track = Place();
    track.top = track.bottom - theme::scaled(16);
    return track;
}

void SliderItem::Draw(Graphics& graphics)
{
    const RECT track = Track();
    const RECT& place = Place();
    const FRect line = {float(place.left), float(place.top), float(place.right - place.left),
                        float(track.top - place.top)};
    const uint32_t colour = IsEnabled() ? theme::text : theme::disabled_text;
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    graphics.DrawString(Title(), line, colour, {Align::Near, Align::Centre, false, true, false});
    if (IsEnabled())
        graphics.DrawString(ValueText(), line, colour, {Align::Far, Align::Centre, false, false, false});
    SliderState state;
    state.position = IsEnabled() ? Position() : 0;
    state.disabled = !IsEnabled();
    state.pressed = pressed;
    draw_slider(graphics, track, state);
}

void SliderItem::Click(const EventRecord& event)
{
    const RECT track = Track();
    const int margin = theme::scaled(6); // half the knob
    const float length = float(std::max(1, track.right - track.left - 2 * margin));
    Point mouse = event.where;
    pressed = true;
    do {
        MoveTo(std::clamp(float(mouse.h - track.left - margin) / length, 0.0f, 1.0f));
        Redraw(true);
    } while (follow_mouse(mouse));
    pressed = false;
    Finish();
    Redraw(true);
}
