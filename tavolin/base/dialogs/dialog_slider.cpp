#include "tavolin/base/dialogs/dialog_slider.h"

#include "nxcore/strings/wide_string.h"
#include "platform/drawing/control_parts.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/windows/input.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/toolbox/number_labels.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

namespace
{

constexpr double one = 65536;

int arrow_width()
{
    return theme::scaled(14);
}

int knob_margin()
{
    return theme::scaled(6);
}

int value_width()
{
    return theme::scaled(48);
}

std::vector<DialogSlider*>& all_sliders()
{
    static std::vector<DialogSlider*> sliders;
    return sliders;
}

std::string with_decimals(Fixed value, int decimals)
{
    char text[32];
    std::snprintf(text, sizeof text, "%.*f", decimals, value / one);
    std::string number = text;
    localize_decimal_point(number);
    return number;
}

NativeFont text_font()
{
    return {{}, float(theme::scaled(theme::text_size))};
}

FRect to_float(const RECT& rect)
{
    return {float(rect.left), float(rect.top), float(rect.right - rect.left), float(rect.bottom - rect.top)};
}

int title_width(const std::wstring& title)
{
    if (title.empty())
        return 0;
    NativeBitmap paper(1, 1);
    Graphics graphics(paper);
    graphics.SetFont(text_font());
    return graphics.MeasureString(title).cx + theme::scaled(theme::padding);
}

} // namespace

DialogSlider::DialogSlider(DialogPtr dialog, int16_t item, const Range& range, Fixed& value, ValueText text,
                           const std::string& title)
    : m_dialog(dialog), m_item(item), m_range(range), m_value(value), m_text(text), m_title(utf8_to_w(title))
{
    all_sliders().push_back(this);
    const auto draw = [](DialogPtr window, int16_t number) {
        for (DialogSlider* const slider : all_sliders())
            if (slider->m_dialog == window && slider->m_item == number)
                slider->Draw();
    };
    Rect place = {};
    GetDialogItem(dialog, item, nullptr, nullptr, &place);
    SetDialogItem(dialog, item, userItem, static_cast<UserItem>(draw), &place);
}

DialogSlider::~DialogSlider()
{
    std::erase(all_sliders(), this);
}

RECT DialogSlider::Place() const
{
    Rect place = {};
    GetDialogItem(m_dialog, m_item, nullptr, nullptr, &place);
    return {place.left, place.top, place.right, place.bottom};
}

// Sliders below each other begin at the same place.
int DialogSlider::TitleWidth() const
{
    int width = 0;
    for (const DialogSlider* const slider : all_sliders())
        if (slider->m_dialog == m_dialog && slider->Place().left == Place().left)
            width = std::max(width, title_width(slider->m_title));
    return width;
}

RECT DialogSlider::Track() const
{
    RECT track = Place();
    track.left += TitleWidth() + arrow_width();
    track.right -= arrow_width() + (m_text ? value_width() : 0);
    return track;
}

RECT DialogSlider::ArrowBox(Arrow arrow) const
{
    const RECT track = Track();
    return arrow == Arrow::Down ? RECT{track.left - arrow_width(), track.top, track.left, track.bottom}
                                : RECT{track.right, track.top, track.right + arrow_width(), track.bottom};
}

void DialogSlider::Draw()
{
    const CurrentPort port(m_dialog);
    PortGraphics graphics(*m_dialog);
    const RECT place = Place(), track = Track();
    const uint32_t colour = m_enabled ? theme::text : theme::disabled_text;
    graphics.FillRect(place, theme::face);
    graphics.SetFont(text_font());
    graphics.DrawString(m_title, to_float(place), colour, {.vertical = Align::Centre});
    draw_arrow(graphics, ArrowBox(Arrow::Down), Direction::Left, colour);
    draw_arrow(graphics, ArrowBox(Arrow::Up), Direction::Right, colour);
    const float span = float(m_range.maximum) - float(m_range.minimum);
    SliderState state;
    state.position = span > 0 ? (float(m_value) - float(m_range.minimum)) / span : 0;
    state.disabled = !m_enabled;
    state.pressed = m_pressed;
    draw_slider(graphics, track, state);
    if (m_text)
        graphics.DrawString(utf8_to_w(m_text(m_value)), to_float(place), colour,
                            {.horizontal = Align::Far, .vertical = Align::Centre});
}

void DialogSlider::TrackClick(Point press)
{
    if (!m_enabled)
        return;
    const CurrentPort port(m_dialog);
    const RECT track = Track();
    if (press.h >= track.left && press.h < track.right)
        DragKnob(press);
    else if (press.h >= track.left - arrow_width() && press.h < track.left)
        HoldArrow(Arrow::Down, press);
    else if (press.h >= track.right && press.h < track.right + arrow_width())
        HoldArrow(Arrow::Up, press);
}

void DialogSlider::DragKnob(Point place)
{
    const RECT track = Track();
    const double length = std::max(1, track.right - track.left - 2 * knob_margin());
    const double span = double(m_range.maximum) - m_range.minimum;
    const double knob = track.left + knob_margin() + (span > 0 ? length * (m_value - m_range.minimum) / span : 0);
    // Taken hold of beside its middle the knob stays there under the pointer; from farther away it jumps to it.
    const bool is_on_knob = std::abs(place.h - knob) <= knob_margin();
    const double grip = is_on_knob ? place.h - knob : 0;
    m_pressed = true;
    if (is_on_knob)
        Draw();
    for (bool moves = !is_on_knob; moves || wait_click_or_drag(place) == MouseWait::Moved; moves = false) {
        const double position = std::clamp((place.h - grip - track.left - knob_margin()) / length, 0.0, 1.0);
        Take(Fixed(m_range.minimum + span * position));
    }
    m_pressed = false;
    Draw();
}

// Steps at once, and again and again while the button is held on the arrow.
void DialogSlider::HoldArrow(Arrow arrow, Point place)
{
    constexpr uint32_t first_wait = 30, next_wait = 3; // ticks
    const RECT box = ArrowBox(arrow);
    const int64_t step = arrow == Arrow::Up ? m_range.step : -int64_t(m_range.step);
    // A pen trembles: the time counts from the last step, not from the last movement.
    uint32_t wait = first_wait, last_step = TickCount();
    const auto take_step = [&] {
        if (place.h >= box.left && place.h < box.right && place.v >= box.top && place.v < box.bottom)
            Take(Fixed(std::clamp<int64_t>(m_value + step, m_range.minimum, m_range.maximum)));
        last_step = TickCount();
    };
    if (!tip_bounced())
        take_step();
    for (;;) {
        const uint32_t passed = TickCount() - last_step;
        const MouseWait what = wait_click_drag_or_hold(place, passed < wait ? wait - passed : 0);
        if (what == MouseWait::Released)
            return;
        if (what == MouseWait::Moved && TickCount() - last_step < wait)
            continue;
        take_step();
        wait = next_wait;
    }
}

void DialogSlider::Take(Fixed value)
{
    const Fixed before = m_value;
    SetValue(filter ? filter(before, value) : value);
    if (m_value != before && changed)
        changed();
}

void DialogSlider::SetValue(Fixed value)
{
    m_value = std::clamp(value, m_range.minimum, m_range.maximum);
    Draw();
}

void DialogSlider::Enable(bool enable)
{
    m_enabled = enable;
    Draw();
}

std::string slider_text_percent(Fixed value)
{
    return std::to_string(std::lround(value * 100 / one)) + "%";
}

std::string slider_text_whole(Fixed value)
{
    return std::to_string((int64_t(value) + 0x8000) >> 16);
}

std::string slider_text_pixels(Fixed value)
{
    return slider_text_whole(value) + " px";
}

std::string slider_text_1dp(Fixed value)
{
    return with_decimals(value, 1);
}

std::string slider_text_2dp(Fixed value)
{
    return with_decimals(value, 2);
}

std::string slider_text_3dp(Fixed value)
{
    return with_decimals(value, 3);
}
