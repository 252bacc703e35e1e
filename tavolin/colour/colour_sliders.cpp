#include "tavolin/colour/colour_sliders.h"

#include "platform/drawing/control_parts.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/colour/colour_readout.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/interface/object_ids.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace
{

constexpr int16_t slider_objects[] = {objects::color_red, objects::color_green, objects::color_blue};
constexpr int label_width = 34, value_width = 34, knob = 6;

bool shows_hue()
{
    return color_readout_mode() == ColourReadout::HueSaturationValue;
}

} // namespace

ColourSlider::ColourSlider(int number) : PaletteItem(slider_objects[number]), m_number(number) {}

RECT ColourSlider::Track() const
{
    RECT track = Place();
    track.left += theme::scaled(label_width);
    track.right -= theme::scaled(value_width);
    return track;
}

int ColourSlider::Shift() const
{
    return shows_hue() ? 24 - 8 * m_number : 16 - 8 * m_number;
}

uint32_t ColourSlider::Word() const
{
    const PaintColour* const selected = current_colors().selected;
    return !selected ? 0 : shows_hue() ? selected->hls : selected->chosen;
}

void ColourSlider::Draw(Graphics& graphics)
{
    const RECT& place = Place();
    const FRect line = {float(place.left), float(place.top), float(place.right - place.left),
                        float(place.bottom - place.top)};
    graphics.SetFont({{}, float(theme::scaled(theme::small_text_size))});
    graphics.DrawString(color_readout_label(m_number), line, theme::text,
                        {Align::Near, Align::Centre, false, false, false});
    graphics.DrawString(color_readout_text(m_number), line, theme::text,
                        {Align::Far, Align::Centre, false, false, false});
    SliderState state;
    state.position = float(Word() >> Shift() & 0xFF) / 255;
    state.pressed = m_pressed;
    draw_slider(graphics, Track(), state);
}

void ColourSlider::SetLevel(int level) const
{
    const uint32_t word = (Word() & ~(0xFFu << Shift())) | uint32_t(level) << Shift();
    shows_hue() ? set_selected_color_hls(word) : set_selected_color_rgb(word);
}

Fixed ColourSlider::GetFixedValue() const
{
    return Fixed(Word() >> Shift() & 0xFF) << 16;
}

bool ColourSlider::Take(const palette_obj& sender)
{
    if (!sender.HasFixedValue())
        return false;
    const ColourTracking tracking;
    SetLevel(std::clamp((sender.GetFixedValue() + 0x8000) >> 16, 0, 255));
    return true;
}

void ColourSlider::Click(const EventRecord& event)
{
    const RECT track = Track();
    if (event.where.h < track.left || event.where.h >= track.right) { // on a text
        if (event.message != kTipBounced)
            display_as_hsv_command(event.modifiers);
        return;
    }
    const int margin = theme::scaled(knob);
    const float start = float(track.left + margin), length = float(track.right - track.left - 2 * margin);
    const int before = int(Word() >> Shift() & 0xFF);
    KnobDrag drag(float(before) / 255, float(event.where.h) - start, length, float(margin));
    std::optional<ColourTracking> tracking;
    Point mouse = event.where;
    m_pressed = true;
    Redraw(true);
    do {
        const std::optional<float> position = drag.PositionAt(float(mouse.h) - start);
        if (position && !tracking)
            tracking.emplace();
        if (tracking)
            SetLevel(position ? int(std::lround(*position * 255)) : before);
    } while (follow_mouse(mouse));
    m_pressed = false;
    Redraw(true);
}
