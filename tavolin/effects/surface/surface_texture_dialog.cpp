#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "platform/renderer/impasto.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_graphics.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/surface/light_ball.h"
#include "tavolin/effects/surface/surface_texture.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

constexpr int16_t dialog_id = 33, sources_menu = 55;
enum Item : int16_t {
    kPreview = 3,
    kSource = 5,
    kSoften = 6,
    kInverted = 7,
    kAmount = 8,
    kShine = 9,
    kPicture = 10,
    kReflection = 11,
    kBall = 12,
    kBrightness = 13,
    kConcentration = 14,
    kExposure = 15,
    kBallExposure = 16,
    kLightColour = 17,
    kShowLights = 18,
    kDirections = 19,
};

constexpr Fixed one = 0x10000;

std::string whole_text(Fixed value)
{
    return std::to_string(std::lround(value / 65536.0));
}

// What the sliders and the swatch show.
struct Controls {
    Fixed amount, shine, picture, reflection;  // 1.0: all of it
    Fixed brightness = one, concentration = 0; // of the chosen light
    Fixed exposure = one, ball_exposure = one;
    uint32_t colour = 0xFFFFFF; // of the chosen light
};

struct SliderRow {
    Item item;
    Fixed Controls::*value;
    DialogSlider::Range range;
    DialogSlider::ValueText text;
    int16_t title;
};
constexpr SliderRow slider_rows[] = {
    {kAmount, &Controls::amount, {0, 2 * one, one / 100}, slider_text_percent, 55},
    {kShine, &Controls::shine, {0, one, one / 100}, slider_text_percent, 103},
    {kPicture, &Controls::picture, {0, one, one / 100}, slider_text_percent, 104},
    {kReflection, &Controls::reflection, {0, one, one / 100}, slider_text_percent, 119},
    {kBrightness, &Controls::brightness, {0, 2 * one, one / 128}, slider_text_2dp, 41},
    {kConcentration, &Controls::concentration, {0, 7 * one, one}, whole_text, 89},
    {kExposure, &Controls::exposure, {0, 2 * one, one / 128}, slider_text_2dp, 46},
    {kBallExposure, &Controls::ball_exposure, {0, one, one / 256}, slider_text_2dp, 90}};

// Clockwise from the top; right, up.
constexpr std::array<std::array<float, 2>, 8> directions = {
    {{0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}}};

class SurfaceTextureDialog : public EffectDialog
{
public:
    explicit SurfaceTextureDialog(const LitTexture& last)
        : EffectDialog(dialog_id, [this](EffectSurface& surface) { return Shade(surface); }), m_lit(last)
    {
        if (!IsReady())
            return;
        if (!height_source_exists(Texture().source))
            Texture().source = int16_t(HeightSource::Paper);
        Texture().slope = 0;
        m_shown.amount = Fixed(Texture().amount * int64_t(one) / 100);
        m_shown.shine = Texture().shine * 16;
        m_shown.picture = Texture().picture * 16;
        m_shown.reflection = Texture().reflection * 16;
        m_shown.exposure = Fixed(std::lround(Map().exposure * 65536));
        m_shown.ball_exposure = Fixed(std::min(LightBall::BestExposure(Map()), 1.0f) * 65536);
        AddControls();
        ShowLight();
    }

    std::optional<LitTexture> Ask() { return Run() ? std::optional(m_lit) : std::nullopt; }

private:
    SurfaceTexture& Texture() { return m_lit.texture; }
    CEmap& Map() { return *m_lit.lights; }
    const CEmap& Map() const { return *m_lit.lights; }
    LightBall Ball() const { return {PlaceOf(kBall), Map()}; }

    void AddControls()
    {
        AddPreview(kPreview);
        AddPopupWithChannels(kSource, sources_menu, Texture().source,
                             {int16_t(HeightSource::CloneDifference), int16_t(HeightSource::CloneLuminance)});
        constexpr int16_t soften_title = 118, colour_prompt = 384;
        AddSlider(kSoften, {0, 50 * one, one / 3}, Texture().soften, slider_text_1dp, soften_title);
        for (const SliderRow& row : slider_rows)
            AddSlider(row.item, row.range, m_shown.*row.value, row.text, row.title);
        AddCheckBox(kInverted, Texture().inverted);
        AddCheckBox(kShowLights, m_with_marks);
        AddColour(kLightColour, m_shown.colour, colour_prompt);
        AddRadios(kDirections, int(directions.size()), m_lit.direction);
        AddOwnItem(kBall, {.draw = [this](Graphics& graphics, const Rect&) { DrawBall(graphics); },
                           .press = [this](Point press) { return PressBall(press); }});
        m_taken = m_shown;
        m_direction = m_lit.direction;
        changed = [this] { TakeControls(); };
    }

    // --- The preview. The usual slope is that of all the picture, whatever part is on view.

    bool Shade(EffectSurface& surface)
    {
        if (!(Texture().slope > 0) || have_other_heights(m_measured, Texture())) {
            m_measured = Texture();
            Texture().slope = mean_slope(TargetSurface(*Target()), Texture());
        }
        return shade_with(Texture(), Map())(surface);
    }

    // --- Controls

    MapLight& Chosen() { return Map().lights[m_chosen]; }

    void ShowLight()
    {
        const MapLight& light = Chosen();
        m_shown.brightness = Fixed(std::lround(light.brightness * 65536));
        m_shown.concentration = light.concentration * one;
        m_shown.colour = 0;
        for (const float channel : {light.red, light.green, light.blue})
            m_shown.colour = m_shown.colour << 8 | uint32_t(std::lround(std::clamp(channel, 0.0f, 1.0f) * 255));
        for (const int16_t item : {kBrightness, kConcentration, kLightColour})
            RefreshItem(item);
        m_taken = m_shown;
    }

    void TakeControls()
    {
        Texture().amount = int16_t((int64_t(m_shown.amount) * 100 + 0x8000) >> 16);
        Texture().shine = int16_t(m_shown.shine >> 4);
        Texture().picture = int16_t(m_shown.picture >> 4);
        Texture().reflection = int16_t(m_shown.reflection >> 4);
        if (m_lit.direction != m_direction)
            TurnLight();
        else if (TakeLight())
            LightsChanged();
        m_taken = m_shown;
        DrawOwnItem(kBall);
    }

    // True: the light has changed.
    bool TakeLight()
    {
        const auto differs = [this](auto Controls::*value) { return m_shown.*value != m_taken.*value; };
        if (differs(&Controls::brightness))
            Chosen().brightness = float(m_shown.brightness) / 65536;
        if (differs(&Controls::concentration))
            Chosen().concentration = int16_t((m_shown.concentration + 0x8000) >> 16);
        if (differs(&Controls::exposure))
            Map().exposure = float(m_shown.exposure) / 65536;
        if (differs(&Controls::colour)) {
            Chosen().red = float(m_shown.colour >> 16 & 0xFF) / 255;
            Chosen().green = float(m_shown.colour >> 8 & 0xFF) / 255;
            Chosen().blue = float(m_shown.colour & 0xFF) / 255;
        }
        return differs(&Controls::brightness) || differs(&Controls::concentration) || differs(&Controls::exposure) ||
               differs(&Controls::colour);
    }

    // To the button that was pressed, half as high as straight above.
    void TurnLight()
    {
        m_direction = m_lit.direction;
        const auto& [x, y] = directions[size_t(m_direction)];
        const float length = std::sqrt(x * x + y * y + 1);
        Chosen().x = x / length;
        Chosen().y = y / length;
        Chosen().z = 1 / length;
        Map().compute_map();
    }

    void LightsChanged()
    {
        Map().compute_map();
        m_lit.direction = m_direction = -1;
        RefreshItem(kDirections);
    }

    // --- The ball

    void DrawBall(Graphics& graphics)
    {
        Ball().Draw(graphics, float(m_shown.ball_exposure) / 65536, m_with_marks != 0, m_chosen);
    }

    bool PressBall(Point press)
    {
        const CurrentPort port(Dialog());
        const LightBall ball = Ball();
        const int hit = m_with_marks ? ball.LightAt(press) : -1;
        Point from_mark = {0, 0};
        if (hit >= 0) {
            m_chosen = hit;
            const Point mark = ball.MarkOf(Chosen());
            from_mark = {int16_t(press.v - mark.v), int16_t(press.h - mark.h)};
        } else if (!AddLight()) {
            SysBeep(1);
            return false;
        } else {
            PlaceLight(press);
        }
        ShowLight();
        while (wait_click_or_drag(press) == MouseWait::Moved)
            PlaceLight({int16_t(press.v - from_mark.v), int16_t(press.h - from_mark.h)});
        DrawOwnItem(kBall);
        return false;
    }

    bool AddLight()
    {
        if (Map().light_count >= CEmap::light_capacity)
            return false;
        m_chosen = Map().light_count++;
        Chosen() = {0, 4, 1.15f, 0, 0, 1, 1, 1, 1};
        return true;
    }

    void PlaceLight(Point place)
    {
        const auto [x, y, z] = Ball().DirectionAt(place);
        Chosen().x = x;
        Chosen().y = y;
        Chosen().z = z;
        LightsChanged();
        DrawOwnItem(kBall);
        ShowPreview();
    }

    bool FilterKey(uint8_t character, const EventRecord&) override
    {
        constexpr uint8_t delete_character = 127;
        if (character != kBackspaceCharacter && character != delete_character)
            return false;
        if (Map().light_count < 2)
            return false;
        MapLight* const lights = Map().lights;
        std::copy(lights + m_chosen + 1, lights + Map().light_count, lights + m_chosen);
        --Map().light_count;
        m_chosen = std::min<int>(m_chosen, Map().light_count - 1);
        LightsChanged();
        ShowLight();
        DrawOwnItem(kBall);
        ShowPreview();
        return true;
    }

    LitTexture m_lit;
    SurfaceTexture m_measured; // whose slope is known
    int m_chosen = 0;          // light
    int16_t m_direction = -1;  // that the light has
    int16_t m_with_marks = 1;
    Controls m_shown = {}, m_taken = {}; // by the controls; into the settings
};

} // namespace

std::optional<LitTexture> ask_for_surface_texture(const LitTexture& last)
{
    SurfaceTextureDialog dialog(last);
    return dialog.IsReady() ? dialog.Ask() : std::nullopt;
}
