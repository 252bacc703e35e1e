#include "tavolin/effects/surface/light_controls.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/graphics.h"
#include "platform/renderer/impasto.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "tavolin/base/dialogs/mouse_waits.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

constexpr Fixed one = 0x10000;
constexpr int16_t colour_prompt = 384;

} // namespace

LightControls::LightControls(EffectDialog& dialog, CEmap& map, const Items& items, std::function<void()> lights_changed)
    : m_dialog(dialog), m_map(map), m_items(items), m_lights_changed(std::move(lights_changed))
{
    m_shown.exposure = nearest_fixed(map.exposure);
    m_shown.ball_exposure = Fixed(std::min(LightBall::BestExposure(map), 1.0f) * 65536);
}

void LightControls::AddToDialog()
{
    m_dialog.AddSlider(m_items.brightness, {0, 2 * one, one / 128}, m_shown.brightness, slider_text_2dp, 41);
    m_dialog.AddSlider(m_items.concentration, {0, 7 * one, one}, m_shown.concentration, slider_text_whole, 89);
    m_dialog.AddSlider(m_items.exposure, {0, 2 * one, one / 128}, m_shown.exposure, slider_text_2dp, 46);
    m_dialog.AddSlider(m_items.ball_exposure, {0, one, one / 256}, m_shown.ball_exposure, slider_text_2dp, 90);
    m_dialog.AddColour(m_items.colour, m_shown.colour, colour_prompt);
    m_dialog.AddCheckBox(m_items.with_marks, m_with_marks);
    m_dialog.AddOwnItem(m_items.ball, {.draw =
                                           [this](Graphics& graphics, const Rect&) {
                                               Ball().Draw(graphics, float(m_shown.ball_exposure) / 65536,
                                                           m_with_marks != 0, m_chosen);
                                           },
                                       .press =
                                           [this](Point press) {
                                               Press(press);
                                               return false;
                                           }});
    ShowChosen();
}

void LightControls::FollowCurrentColour()
{
    m_choices.emplace(FollowedColour::Main, [this](uint32_t rgb) { TakeColour(rgb); });
}

void LightControls::TakeColour(uint32_t rgb)
{
    m_shown.colour = rgb;
    if (!Take())
        return;
    const CurrentPort port(m_dialog.Dialog());
    m_dialog.RefreshItem(m_items.colour);
    DrawBall();
    m_lights_changed();
}

LightBall LightControls::Ball() const
{
    return {m_dialog.PlaceOf(m_items.ball), m_map};
}

MapLight& LightControls::Chosen()
{
    return m_map.lights[m_chosen];
}

void LightControls::DrawBall()
{
    m_dialog.DrawOwnItem(m_items.ball);
}

void LightControls::ShowChosen()
{
    const MapLight& light = Chosen();
    m_shown.brightness = nearest_fixed(light.brightness);
    m_shown.concentration = light.concentration * one;
    m_shown.colour = 0;
    for (const float channel : {light.red, light.green, light.blue})
        m_shown.colour = m_shown.colour << 8 | uint32_t(std::lround(std::clamp(channel, 0.0f, 1.0f) * 255));
    for (const int16_t item : {m_items.brightness, m_items.concentration, m_items.colour})
        m_dialog.RefreshItem(item);
    m_taken = m_shown;
}

bool LightControls::Take()
{
    Values before = m_taken;
    m_taken = m_shown;
    before.ball_exposure = m_shown.ball_exposure; // lights nothing but the ball
    if (before == m_shown)
        return false;
    MapLight& light = Chosen();
    if (before.brightness != m_shown.brightness)
        light.brightness = float(m_shown.brightness) / 65536;
    if (before.concentration != m_shown.concentration)
        light.concentration = int16_t((m_shown.concentration + 0x8000) >> 16);
    if (before.exposure != m_shown.exposure)
        m_map.exposure = float(m_shown.exposure) / 65536;
    if (before.colour != m_shown.colour) {
        light.red = float(m_shown.colour >> 16 & 0xFF) / 255;
        light.green = float(m_shown.colour >> 8 & 0xFF) / 255;
        light.blue = float(m_shown.colour & 0xFF) / 255;
    }
    m_map.compute_map();
    return true;
}

// It becomes the last one.
void LightControls::TurnChosen(float x, float y)
{
    const MapLight light = TakeOutChosen();
    const float direction[] = {x, y, 1}, colour[] = {light.red, light.green, light.blue};
    m_map.add_light(light.brightness, direction, colour, light.concentration);
    m_chosen = m_map.light_count - 1;
    m_map.compute_map();
}

MapLight LightControls::TakeOutChosen()
{
    MapLight* const lights = m_map.lights;
    const MapLight light = Chosen();
    std::copy(lights + m_chosen + 1, lights + m_map.light_count, lights + m_chosen);
    --m_map.light_count;
    return light;
}

void LightControls::Changed()
{
    m_map.compute_map();
    DrawBall();
    m_lights_changed();
}

void LightControls::Press(Point press)
{
    const LightBall ball = Ball();
    const int hit = m_with_marks ? ball.LightAt(press) : -1;
    Point from_mark = {0, 0};
    if (hit >= 0) {
        if (std::exchange(m_chosen, hit) != hit)
            m_lights_changed(); // what was said of the other one is not true of this
        const Point mark = ball.MarkOf(Chosen());
        from_mark = {int16_t(press.v - mark.v), int16_t(press.h - mark.h)};
    } else if (!Add()) {
        SysBeep(1);
        return;
    } else {
        Place(press);
    }
    ShowChosen();
    while (wait_click_or_drag(press) == MouseWait::Moved)
        Place({int16_t(press.v - from_mark.v), int16_t(press.h - from_mark.h)});
    DrawBall();
}

bool LightControls::Add()
{
    constexpr float upwards[] = {0, 0, 1}, white[] = {1, 1, 1};
    if (!m_map.add_light(1.15f, upwards, white, 4))
        return false;
    m_chosen = m_map.light_count - 1;
    return true;
}

void LightControls::Place(Point place)
{
    const auto [x, y, z] = Ball().DirectionAt(place);
    Chosen().x = x;
    Chosen().y = y;
    Chosen().z = z;
    Changed();
}

bool LightControls::DeleteByKey(uint8_t character)
{
    constexpr uint8_t delete_character = 127;
    if ((character != kBackspaceCharacter && character != delete_character) || m_map.light_count < 2)
        return false;
    TakeOutChosen();
    m_chosen = std::min<int>(m_chosen, m_map.light_count - 1);
    ShowChosen();
    Changed();
    return true;
}
