#include "tavolin/effects/surface/lighting_dialog.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/base/dialogs/preset_grid.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/surface/light_ball.h"
#include "tavolin/effects/surface/lighting_presets.h"
#include "tavolin/effects/surface/target_miniature.h"
#include "tavolin/materials/library_mover.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace
{

constexpr int16_t dialog_id = 87;
enum Item : int16_t {
    kPreview = 3,
    kBrightness = 4,
    kDistance = 5,
    kElevation = 6,
    kSpread = 7,
    kLightColour = 8,
    kExposure = 9,
    kAmbient = 10,
    kAmbientColour = 11,
    kSave = 12,
    kPresets = 13,
    kPresetName = 14,
    kLibrary = 15,
    kMover = 16,
};

constexpr Fixed one = 0x10000, pi = 205888;

struct SliderRow {
    Item item;
    DialogSlider::Range range;
    DialogSlider::ValueText text;
    int16_t title;
};
constexpr SliderRow slider_rows[] = {{kBrightness, {0, 2 * one, one / 128}, slider_text_2dp, 41},
                                     {kDistance, {one / 10, 10 * one, one / 10}, slider_text_2dp, 42},
                                     {kElevation, {pi / 180, pi / 2, one / 100}, slider_text_radians, 43},
                                     {kSpread, {one / 100, pi, one / 100}, slider_text_radians, 44},
                                     {kExposure, {0, 2 * one, one / 100}, slider_text_2dp, 46},
                                     {kAmbient, {0, one, one / 100}, slider_text_2dp, 45}};

float to_real(Fixed value)
{
    return float(value) / 65536;
}

// What the controls show: of the chosen light, and of all the picture.
struct Controls {
    Fixed brightness = one, distance = 2 * one, elevation = one / 2, spread = pi / 2;
    Fixed exposure = one, ambient = 0;
    uint32_t light_colour = 0xFFFFFF, ambient_colour = 0xFFFFFF;
};

std::array<float, 2> level_direction(const SpotLight& light)
{
    const auto& [x, y, z] = light.direction;
    const float length = std::hypot(x, y);
    return length > 1e-4f ? std::array{x / length, y / length} : std::array{1.0f, 0.0f};
}

void set_elevation(SpotLight& light, std::array<float, 2> level, Fixed elevation)
{
    const float angle = to_real(elevation);
    light.direction = {std::cos(angle) * level[0], std::cos(angle) * level[1], std::sin(angle)};
}

NativeBitmap bitmap_of(const TargetMiniature& miniature, const Lighting& lighting)
{
    std::vector<uint32_t> pixels = miniature.Pixels();
    const int width = miniature.Width(), height = miniature.Height();
    const LitArea lit(lighting, {0, 0, int16_t(height), int16_t(width)});
    for (int v = 0; v < height; ++v)
        lit.Light(v, 0, {&pixels[size_t(v) * size_t(width)], size_t(width)});
    pixels = miniature.Shown(pixels);
    NativeBitmap bitmap(width, height);
    std::ranges::transform(pixels, bitmap.Row(0), [](uint32_t pixel) { return pixel | 0xFF000000; });
    return bitmap;
}

std::string& last_preset()
{
    static std::string name;
    return name;
}

// --- The dialog

class LightingDialog : public EffectDialog
{
public:
    LightingDialog() : EffectDialog(dialog_id, nullptr)
    {
        if (!IsReady())
            return;
        const Rect place = PlaceOf(kPreview);
        const int margin = 2 * Margin();
        m_miniature.emplace(
            TargetMiniature::Within(*Target(), rect_width(place) - margin, rect_height(place) - margin));
        m_small.emplace(TargetMiniature::Within(*Target(), theme::scaled(PresetGrid::picture_width),
                                                theme::scaled(PresetGrid::picture_height)));
        m_presets.emplace(Dialog(), kPresets);
        AddControls();
        ListPresets(last_preset());
    }

    std::optional<Lighting> Ask() { return Run() ? std::optional(m_lighting) : std::nullopt; }

private:
    static int Margin() { return theme::scaled(18); } // for what stands over the picture's edge
    static int ArmLength() { return theme::scaled(22); }

    void AddControls()
    {
        Fixed* const values[] = {&m_shown.brightness, &m_shown.distance, &m_shown.elevation,
                                 &m_shown.spread,     &m_shown.exposure, &m_shown.ambient};
        for (size_t i = 0; i < std::size(slider_rows); ++i) {
            const SliderRow& row = slider_rows[i];
            m_sliders[i] = &AddSlider(row.item, row.range, *values[i], row.text, row.title);
        }
        constexpr int16_t light_prompt = 384, ambient_prompt = 383;
        AddColour(kLightColour, m_shown.light_colour, light_prompt);
        AddColour(kAmbientColour, m_shown.ambient_colour, ambient_prompt);
        AddOwnItem(kPreview, {.draw = [this](Graphics& graphics, const Rect& place) { DrawPreview(graphics, place); },
                              .press = [this](Point press) { return PressPreview(press); }});
        AddOwnItem(kPresets, {.draw = [this](Graphics&, const Rect&) { m_presets->Draw(); },
                              .press =
                                  [this](Point press) {
                                      m_presets->Click(press, Modifiers());
                                      TakePreset();
                                      return false;
                                  }});
        AddButton(kSave, [this] { SavePreset(); });
        AddButton(kLibrary, [this] {
            if (run_open_lighting_library())
                ListPresets({});
        });
        AddButton(kMover, [this] {
            if (run_library_mover(LibraryKind::Lighting)) { // the lights stay as they are
                m_presets->Fill(Presets(), m_preset);
                DrawOwnItem(kPresets);
            }
        });
        changed = [this] { TakeControls(); };
    }

    NativeBitmap OnScreen(NativeBitmap picture) const
    {
        translate_for_screen(Target()->Document(),
                             {picture.Row(0), size_t(picture.Width()) * size_t(picture.Height())});
        return picture;
    }

    // --- Presets

    std::vector<PresetGrid::Preset> Presets() const
    {
        std::vector<PresetGrid::Preset> presets;
        for (const std::string& name : lighting_names())
            if (const std::optional<Lighting> lighting = load_lighting_preset(name))
                presets.push_back({name, OnScreen(bitmap_of(*m_small, *lighting))});
        return presets;
    }

    void ListPresets(const std::string& chosen)
    {
        std::vector<PresetGrid::Preset> presets = Presets();
        const bool known = std::ranges::count(presets, chosen, &PresetGrid::Preset::name) > 0;
        const std::string first = presets.empty() ? std::string() : presets.front().name;
        m_presets->Fill(std::move(presets), known ? chosen : first);
        m_preset.clear();
        TakePreset();
        ShowLighting();
    }

    void TakePreset()
    {
        const PresetGrid::Preset* const preset = m_presets->Chosen();
        if (!preset || preset->name == m_preset)
            return;
        m_preset = last_preset() = preset->name;
        SetItemText(kPresetName, PascalName(m_preset).text);
        if (const std::optional<Lighting> lighting = load_lighting_preset(m_preset)) {
            m_lighting = *lighting;
            m_chosen = 0;
            ShowLighting();
        }
    }

    void SavePreset()
    {
        const std::optional<std::string> name = ask_preset_name(m_preset);
        if (name && save_lighting_preset(*name, m_lighting, bitmap_of(*m_small, m_lighting)))
            ListPresets(*name);
    }

    // --- Controls

    SpotLight* Chosen() { return m_chosen < m_lighting.lights.size() ? &m_lighting.lights[m_chosen] : nullptr; }

    // Brings all controls up to the lighting.
    void ShowLighting()
    {
        const float intensity = *std::ranges::max_element(m_lighting.ambient);
        m_shown.exposure = to_fixed(m_lighting.exposure);
        m_shown.ambient = to_fixed(intensity);
        m_shown.ambient_colour = 0;
        for (const float level : m_lighting.ambient) {
            const float part = intensity > 0 ? std::clamp(level / intensity, 0.0f, 1.0f) : 1;
            m_shown.ambient_colour = m_shown.ambient_colour << 8 | uint32_t(std::lround(part * 255));
        }
        ShowLight();
    }

    void ShowLight()
    {
        if (const SpotLight* const light = Chosen()) {
            m_shown.brightness = to_fixed(light->brightness);
            m_shown.distance = to_fixed(light->distance);
            m_shown.elevation = to_fixed(std::asin(std::clamp(light->direction[2], -1.0f, 1.0f)));
            m_shown.spread = to_fixed(light->spread);
            m_shown.light_colour = light->colour;
            m_level = level_direction(*light);
        } else {
            m_shown.light_colour = 0xFFFFFF;
        }
        for (const size_t of_light : {0, 1, 2, 3})
            m_sliders[of_light]->Enable(Chosen() != nullptr);
        EnableItem(kLightColour, Chosen() != nullptr);
        RefreshItems();
        m_taken = m_shown;
        ShowLit();
    }

    // Only what the painter changed: the rest may be beyond the reach of its slider.
    void TakeControls()
    {
        SpotLight* const light = Chosen();
        const auto differs = [this](auto Controls::*value) { return m_shown.*value != m_taken.*value; };
        if (light && differs(&Controls::brightness))
            light->brightness = to_real(m_shown.brightness);
        if (light && differs(&Controls::distance))
            light->distance = to_real(m_shown.distance);
        if (light && differs(&Controls::elevation))
            set_elevation(*light, m_level, m_shown.elevation);
        if (light && differs(&Controls::spread))
            light->spread = to_real(m_shown.spread);
        if (light && differs(&Controls::light_colour))
            light->colour = m_shown.light_colour;
        if (differs(&Controls::exposure))
            m_lighting.exposure = to_real(m_shown.exposure);
        if (differs(&Controls::ambient) || differs(&Controls::ambient_colour))
            for (size_t i = 0; i < 3; ++i)
                m_lighting.ambient[i] =
                    to_real(m_shown.ambient) * float(m_shown.ambient_colour >> (16 - 8 * i) & 0xFF) / 255;
        m_taken = m_shown;
        ShowLit();
    }

    // --- The picture with its lights

    void ShowLit()
    {
        m_lit = OnScreen(bitmap_of(*m_miniature, m_lighting));
        DrawOwnItem(kPreview);
    }

    Rect PicturePlace() const
    {
        const Rect place = PlaceOf(kPreview);
        const int left = (place.left + place.right - m_miniature->Width()) / 2;
        const int top = (place.top + place.bottom - m_miniature->Height()) / 2;
        return {int16_t(top), int16_t(left), int16_t(top + m_miniature->Height()),
                int16_t(left + m_miniature->Width())};
    }

    // Where a light is aimed at, and the end of an arm that points to where it stands.
    struct Marks {
        float h, v, arm_h, arm_v;
    };

    Marks MarksOf(const SpotLight& light) const
    {
        const Rect picture = PicturePlace();
        const auto within = [](float part) { return std::clamp(part, -1.0f, 2.0f); };
        const float h = float(picture.left) + within(light.x) * float(rect_width(picture));
        const float v = float(picture.top) + within(light.y) * float(rect_height(picture));
        const auto [x, y] = level_direction(light);
        return {h, v, h + x * float(ArmLength()), v + y * float(ArmLength())};
    }

    static float DotSize() { return float(theme::scaled(5)); }
    static float HandleSize() { return float(theme::scaled(3)); }

    void DrawPreview(Graphics& graphics, const Rect& place)
    {
        const Rect picture = PicturePlace();
        graphics.Clip(RECT{place.left, place.top, place.right, place.bottom});
        const RECT inside = {picture.left, picture.top, picture.right, picture.bottom};
        for (const RECT& edge : {RECT{place.left, place.top, place.right, inside.top},
                                 RECT{place.left, inside.bottom, place.right, place.bottom},
                                 RECT{place.left, inside.top, inside.left, inside.bottom},
                                 RECT{inside.right, inside.top, place.right, inside.bottom}})
            graphics.FillRect(edge, theme::face);
        graphics.CopyPixels(picture.left, picture.top, m_lit.Width(), m_lit.Height(), m_lit.Row(0), m_lit.Width());
        for (const SpotLight& light : m_lighting.lights)
            DrawLight(graphics, light, &light == Chosen());
    }

    void DrawLight(Graphics& graphics, const SpotLight& light, bool chosen) const
    {
        const auto [h, v, arm_h, arm_v] = MarksOf(light);
        const auto line = float(theme::scaled(1));
        graphics.Line(h, v, arm_h, arm_v, {0xFF000000, 3 * line, true, {}});
        graphics.Line(h, v, arm_h, arm_v, {0xFF000000 | light.colour, line, true, {}});
        draw_light_mark(graphics, arm_h, arm_v, HandleSize(), light.colour, chosen);
        draw_light_mark(graphics, h, v, DotSize(), light.colour, chosen);
    }

    bool PressPreview(Point press)
    {
        const CurrentPort port(Dialog());
        const auto near = [press](float h, float v, float radius) {
            return std::hypot(float(press.h) - h, float(press.v) - v) <= radius + float(theme::scaled(2));
        };
        for (size_t i = m_lighting.lights.size(); i-- > 0;) { // the last one is on top
            const Marks marks = MarksOf(m_lighting.lights[i]);
            const bool on_dot = near(marks.h, marks.v, DotSize());
            if (!on_dot && !near(marks.arm_h, marks.arm_v, HandleSize()))
                continue;
            Choose(i);
            on_dot ? FollowAim(press) : FollowDirection(press);
            return false;
        }
        const Rect picture = PicturePlace();
        if (!MacPtInRect(press, &picture))
            return false;
        AddLight(press);
        FollowDirection(press);
        return false;
    }

    void Choose(size_t light)
    {
        m_chosen = light;
        ShowLight();
    }

    // Like the chosen one, but from the right.
    void AddLight(Point place)
    {
        SpotLight light = Chosen() ? *Chosen() : SpotLight();
        Aim(light, place);
        set_elevation(light, {1, 0}, m_shown.elevation);
        m_lighting.lights.push_back(light);
        Choose(m_lighting.lights.size() - 1);
    }

    void Aim(SpotLight& light, Point place) const
    {
        const Rect picture = PicturePlace();
        light.x = float(std::clamp<int>(place.h, picture.left, picture.right - 1) - picture.left) /
                  float(rect_width(picture));
        light.y = float(std::clamp<int>(place.v, picture.top, picture.bottom - 1) - picture.top) /
                  float(rect_height(picture));
    }

    void FollowAim(Point place)
    {
        while (wait_click_or_drag(place) == MouseWait::Moved) {
            Aim(*Chosen(), place);
            ShowLit();
        }
    }

    void FollowDirection(Point place)
    {
        while (wait_click_or_drag(place) == MouseWait::Moved) {
            const Marks marks = MarksOf(*Chosen());
            const float x = float(place.h) - marks.h, y = float(place.v) - marks.v, length = std::hypot(x, y);
            if (length < 1)
                continue;
            m_level = {x / length, y / length};
            set_elevation(*Chosen(), m_level, m_shown.elevation);
            ShowLit();
        }
    }

    bool FilterKey(uint8_t character, const EventRecord&) override
    {
        constexpr uint8_t delete_character = 127;
        if ((character == kBackspaceCharacter || character == delete_character) && Chosen()) {
            m_lighting.lights.erase(m_lighting.lights.begin() + ptrdiff_t(m_chosen));
            Choose(0);
            return true;
        }
        const bool taken = m_presets->Key(character);
        if (taken)
            TakePreset();
        return taken;
    }

    Lighting m_lighting;
    size_t m_chosen = 0;                   // beyond the last: none
    std::array<float, 2> m_level = {1, 0}; // the chosen light's direction, seen from above

    Controls m_shown, m_taken; // by the controls; into the lighting
    std::array<DialogSlider*, std::size(slider_rows)> m_sliders = {};
    std::optional<TargetMiniature> m_miniature, m_small;
    std::optional<PresetGrid> m_presets;
    std::string m_preset;
    NativeBitmap m_lit;
};

} // namespace

std::optional<Lighting> apply_lighting_dialog()
{
    LightingDialog dialog;
    return dialog.IsReady() ? dialog.Ask() : std::nullopt;
}
