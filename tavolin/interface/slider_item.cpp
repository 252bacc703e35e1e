#include "tavolin/interface/slider_item.h"

#include "platform/drawing/control_parts.h"
#include "platform/drawing/theme.h"
#include "platform/screen/region.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/interface/palette_window.h"
#include "tavolin/interface/typing_field.h"

#include <algorithm>
#include <utility>

RECT SliderItem::Track() const
{
    RECT track = Place();
    track.top = track.bottom - theme::scaled(16);
    return track;
}

RECT SliderItem::ValuePlace() const
{
    constexpr int usual_width = 52;
    const RECT& place = Place();
    const int width = std::min(theme::scaled(usual_width), int(place.right - place.left) * 2 / 3);
    return {place.right - width, place.top, place.right, Track().top};
}

void SliderItem::Draw(Graphics& graphics)
{
    const RECT track = Track();
    const RECT& place = Place();
    const FRect line = {float(place.left), float(place.top), float(place.right - place.left),
                        float(track.top - place.top)};
    const std::wstring value = IsEnabled() ? ValueText() : std::wstring();
    const float between = value.empty() ? 0 : float(theme::scaled(theme::padding / 2));
    const auto width = [&graphics](const std::wstring& text) { return float(graphics.MeasureString(text).cx); };
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    if (width(Title()) + between + width(value) > line.width) // rather small than cut
        graphics.SetFont({{}, float(theme::scaled(theme::small_text_size))});
    graphics.DrawString(value, line, theme::text, {Align::Far, Align::Centre, false, false, false});
    FRect name = line;
    name.width -= between + width(value);
    graphics.DrawString(Title(), name, IsEnabled() ? theme::text : theme::disabled_text,
                        {Align::Near, Align::Centre, false, true, false});
    SliderState state;
    state.position = IsEnabled() ? Scale().PositionOf(Number()) : 0;
    state.disabled = !IsEnabled();
    state.pressed = m_pressed;
    draw_slider(graphics, track, state);
}

int16_t SliderItem::CursorAt(Point point) const
{
    constexpr int16_t over_text = 98;
    return IsEnabled() && contains(ValuePlace(), {point.h, point.v}) ? over_text : cursor_arrow;
}

void SliderItem::Click(const EventRecord& event)
{
    if (contains(ValuePlace(), {event.where.h, event.where.v})) {
        BeginTyping();
        return;
    }
    const RECT track = Track();
    if (event.where.v < track.top)
        return;                          // its name
    const int margin = theme::scaled(6); // half the knob
    const float start = float(track.left + margin), length = float(track.right - track.left - 2 * margin);
    const float before = Number();
    KnobDrag drag(Scale().PositionOf(before), float(event.where.h) - start, length, float(margin));
    Point mouse = event.where;
    bool has_moved = false;
    m_pressed = true;
    do {
        const std::optional<float> position = drag.PositionAt(float(mouse.h) - start);
        has_moved |= position.has_value();
        if (has_moved)
            Change(position ? Scale().ValueAt(*position) : before);
        ShowChange();
    } while (follow_mouse(mouse));
    m_pressed = false;
    if (has_moved)
        Finish();
    ShowChange();
}

bool SliderItem::Take(const palette_obj& sender)
{
    if (!sender.HasFixedValue() || !IsEnabled())
        return false;
    const NumberScale scale = ScaleOfTyping();
    Change(std::clamp(float(sender.GetFixedValue() / 65536.0), scale.least, scale.greatest));
    Finish();
    Redraw(false);
    return true;
}

void SliderItem::BeginTyping()
{
    const auto take = [this](float number) {
        const NumberScale scale = ScaleOfTyping();
        const bool fine = scale.form == NumberForm::Number || scale.form == NumberForm::Way;
        Change(fine ? std::clamp(number, scale.least, scale.greatest) : scale.Rounded(number));
        m_typed = true;
        ShowChange();
        return ValueText();
    };
    RECT place = ValuePlace();
    const int height = theme::scaled(theme::field_height);
    place.top = std::max(Place().top, place.bottom - height);
    place.bottom = place.top + height;
    open_typing_field({Palette()->NativeWindow(), place, ValueText(),
                       [=, this](const std::wstring& text) {
                           if (const std::optional<float> number = typed_number(text, Scale().form))
                               take(*number);
                       },
                       [=, this](int steps) {
                           const NumberScale scale = ScaleOfTyping();
                           return take(scale.Rounded(Number() + float(steps) * scale.StepAt(Number())));
                       },
                       [this](bool backwards) { Palette()->TypeBeside(*this, backwards); },
                       [this] {
                           if (!std::exchange(m_typed, false))
                               return;
                           Finish();
                           ShowChange();
                       }});
}
