#include "tavolin/effects/tonal/adjust_colours.h"

#include "platform/drawing/vectors.h"
#include "tavolin/colour/fine_hues.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr SettingsCommand record = {"adjust_colors", 110};
constexpr int16_t progress_title = 252;
constexpr int full = hls12_color::full;

struct Settings {
    ColourAdjustment colours;
    int16_t source = int16_t(StrengthSource::Uniform);
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {fixed_setting("h", settings.colours.hue, {-0.5, 0.5}, "%10.5f"),
            fixed_setting("s", settings.colours.saturation, {-1.4, 1.4}, "%10.5f"),
            fixed_setting("v", settings.colours.value, {-1.4, 1.4}, "%10.5f"),
            short_setting("using", settings.source).FirstInText()};
}

void run_adjust_colors(Settings settings)
{
    if (!strength_source_exists(settings.source))
        settings.source = int16_t(StrengthSource::Uniform);
    if (run_effect({record.opcode, progress_title}, adjust_colors(settings.colours, settings.source)))
        record_settings(record, settings_of(settings));
}

bool adjust_colors_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, adjust_colors_script, settings_of(settings),
                                [&] { run_adjust_colors(settings); });
}

const ScriptCommands commands = {adjust_colors_script};

// Hues go around.
uint16_t turned(uint16_t hue, Fixed turn)
{
    return uint16_t((hue + (uint16_t(turn) >> 4)) & full);
}

// A run of colours, taken apart.
struct ColourRun {
    static constexpr size_t most = 256;
    std::array<uint16_t, most> hues, saturations, lightnesses;
};

[[FOR_WIDE_VECTORS]] void take_apart(std::span<const uint32_t> pixels, ColourRun& run)
{
    for (size_t i = 0; i < pixels.size(); ++i) {
        const hls12_color colour = rgb_to_hls12(pixels[i]);
        run.hues[i] = colour.hue;
        run.saturations[i] = colour.saturation;
        run.lightnesses[i] = colour.lightness;
    }
}

[[FOR_WIDE_VECTORS]] void put_together(const ColourRun& run, std::span<uint32_t> pixels)
{
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = (pixels[i] & 0xFF000000) | hls12_to_rgb({run.hues[i], run.saturations[i], run.lightnesses[i]});
}

uint16_t approached(uint16_t from, uint16_t to, uint8_t strength)
{
    return uint16_t(from + (((to - from) * strength * 257) >> 16));
}

} // namespace

ColourAdjuster::ColourAdjuster(const ColourAdjustment& adjustment)
    : m_hue(std::clamp(adjustment.hue, -0x10000, 0xFFFF)),
      m_saturation(PowerCurve(adjustment.saturation)),
      m_value(PowerCurve(adjustment.value))
{
    if (adjustment.saturation >= 0)
        return;
    const double rest = std::max(0.0, 1 + adjustment.saturation / double(exponent_range.maximum));
    for (int i = 0; i < steps; ++i)
        m_saturation[size_t(i)] = uint16_t(std::lround(i * rest));
}

ColourAdjuster::Curve ColourAdjuster::PowerCurve(Fixed exponent)
{
    const double power = std::exp(-exponent / 65536.0);
    Curve curve;
    for (int i = 0; i < steps; ++i)
        curve[size_t(i)] = exponent ? uint16_t(std::lround(full * std::pow(i / double(full), power))) : uint16_t(i);
    return curve;
}

void ColourAdjuster::Adjust(std::span<uint32_t> pixels) const
{
    for (ColourRun run; !pixels.empty();) {
        const std::span<uint32_t> part = pixels.first(std::min(pixels.size(), ColourRun::most));
        take_apart(part, run);
        for (size_t i = 0; i < part.size(); ++i) {
            run.hues[i] = turned(run.hues[i], m_hue);
            run.saturations[i] = m_saturation[run.saturations[i]];
            run.lightnesses[i] = m_value[run.lightnesses[i]];
        }
        put_together(run, part);
        pixels = pixels.subspan(part.size());
    }
}

uint32_t ColourAdjuster::Adjusted(uint32_t pixel) const
{
    const hls12_color colour = rgb_to_hls12(pixel);
    return (pixel & 0xFF000000) |
           hls12_to_rgb({turned(colour.hue, m_hue), m_saturation[colour.saturation], m_value[colour.lightness]});
}

uint32_t ColourAdjuster::Adjusted(uint32_t pixel, uint8_t strength) const
{
    const hls12_color colour = rgb_to_hls12(pixel);
    return (pixel & 0xFF000000) |
           hls12_to_rgb({turned(colour.hue, (strength * m_hue + 127) / 255),
                         approached(colour.saturation, m_saturation[colour.saturation], strength),
                         approached(colour.lightness, m_value[colour.lightness], strength)});
}

EffectWork adjust_colors(const ColourAdjustment& adjustment, const int16_t& source)
{
    return [&](EffectSurface& surface) {
        const ColourAdjuster adjuster(adjustment);
        if (source == int16_t(StrengthSource::Uniform))
            return change_rows(surface, [&](const EffectRow& row) { adjuster.Adjust(row.pixels); });
        return change_with_strength(
            surface, source, [&](uint32_t pixel, auto... strength) { return adjuster.Adjusted(pixel, strength...); });
    };
}

void adjust_colors_command()
{
    constexpr int16_t dialog_id = 137, hue_title = 78, saturation_title = 79, value_title = 80;
    enum Item : int16_t { kPreview = 3, kHue = 4, kSource = 6, kSaturation = 7, kValue = 8, kReset = 9 };

    static Settings last;
    Settings settings = last;
    EffectDialog dialog(dialog_id, adjust_colors(settings.colours, settings.source));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview);
    dialog.AddSlider(kHue, half_turn_range, settings.colours.hue, slider_text_degrees, hue_title);
    dialog.AddSlider(kSaturation, exponent_range, settings.colours.saturation, slider_text_exponent, saturation_title);
    dialog.AddSlider(kValue, exponent_range, settings.colours.value, slider_text_exponent, value_title);
    dialog.AddStrengthPopup(kSource, settings.source);
    dialog.AddButton(kReset, [&] {
        settings.colours = {};
        dialog.RefreshItems();
    });
    if (!dialog.Run())
        return;
    last = settings;
    run_adjust_colors(settings);
}
