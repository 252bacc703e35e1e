#include "platform/renderer/impasto.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/surface/light_controls.h"
#include "tavolin/effects/surface/surface_texture.h"
#include "tavolin/engine/paper_grain.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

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

// What the sliders show; 1.0 is all of it.
struct SurfaceValues {
    Fixed amount, shine, picture, reflection;
};

struct SliderRow {
    Item item;
    Fixed SurfaceValues::*value;
    Fixed most;
    int16_t title;
};
constexpr SliderRow slider_rows[] = {{kAmount, &SurfaceValues::amount, 2 * one, 55},
                                     {kShine, &SurfaceValues::shine, one, 103},
                                     {kPicture, &SurfaceValues::picture, one, 104},
                                     {kReflection, &SurfaceValues::reflection, one, 119}};

// Clockwise from the top; right, up.
constexpr std::array<std::array<float, 2>, 8> directions = {
    {{0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}}};

class SurfaceTextureDialog : public EffectDialog
{
public:
    explicit SurfaceTextureDialog(const LitTexture& last)
        : EffectDialog(dialog_id, [this](EffectSurface& surface) { return Shade(surface); }),
          m_lit(last),
          m_lights(*this, Map(),
                   {kBall, kBrightness, kConcentration, kExposure, kBallExposure, kLightColour, kShowLights}, [this] {
                       ForgetDirection();
                       ShowPreview();
                   })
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
        AddControls();
    }

    std::optional<LitTexture> Ask()
    {
        if (!Run())
            return {};
        MeasureSlope(); // the paper may have changed after the last preview
        return m_lit;
    }

private:
    SurfaceTexture& Texture() { return m_lit.texture; }
    CEmap& Map() { return *m_lit.lights; }

    void AddControls()
    {
        AddPreview(kPreview);
        AddPopupWithChannels(kSource, sources_menu, Texture().source,
                             {int16_t(HeightSource::CloneDifference), int16_t(HeightSource::CloneLuminance)});
        constexpr int16_t soften_title = 118;
        AddSlider(kSoften, {0, 50 * one, one / 3}, Texture().soften, slider_text_1dp, soften_title);
        for (const SliderRow& row : slider_rows)
            AddSlider(row.item, {0, row.most, one / 100}, m_shown.*row.value, slider_text_percent, row.title);
        AddCheckBox(kInverted, Texture().inverted);
        AddRadios(kDirections, int(directions.size()), m_lit.direction);
        m_lights.AddToDialog();
        m_lights.FollowCurrentColour();
        m_direction = m_lit.direction;
        changed = [this] { TakeControls(); };
    }

    // --- The preview. The usual slope is that of all the picture, whatever part is on view.

    void MeasureSlope()
    {
        const bool of_paper = Texture().source == int16_t(HeightSource::Paper);
        const bool other_paper = of_paper && m_measured_grain != get_current_paper().map;
        if (Texture().slope > 0 && !have_other_heights(m_measured, Texture()) && !other_paper)
            return;
        m_measured = Texture();
        if (of_paper)
            m_measured_grain = get_current_paper().map;
        TargetSurface all(*Target());
        Texture().slope = mean_slope(all, Texture());
    }

    bool Shade(EffectSurface& surface)
    {
        MeasureSlope();
        return shade_with(Texture(), Map())(surface);
    }

    // --- Controls

    void TakeControls()
    {
        Texture().amount = int16_t((int64_t(m_shown.amount) * 100 + 0x8000) >> 16);
        Texture().shine = int16_t(m_shown.shine >> 4);
        Texture().picture = int16_t(m_shown.picture >> 4);
        Texture().reflection = int16_t(m_shown.reflection >> 4);
        if (m_lit.direction != m_direction) {
            m_direction = m_lit.direction;
            const auto& [x, y] = directions[size_t(m_direction)];
            m_lights.TurnChosen(x, y);
        } else if (m_lights.Take()) {
            ForgetDirection();
        }
        m_lights.DrawBall();
    }

    void ForgetDirection()
    {
        m_lit.direction = m_direction = -1;
        RefreshItem(kDirections);
    }

    bool FilterKey(uint8_t character, const EventRecord&) override { return m_lights.DeleteByKey(character); }

    LitTexture m_lit;
    SurfaceTexture m_measured; // whose slope is known
    std::vector<uint8_t> m_measured_grain;
    LightControls m_lights;
    int16_t m_direction = -1; // that the light has
    SurfaceValues m_shown = {};
};

} // namespace

std::optional<LitTexture> ask_for_surface_texture(const LitTexture& last)
{
    SurfaceTextureDialog dialog(last);
    return dialog.IsReady() ? dialog.Ask() : std::nullopt;
}
