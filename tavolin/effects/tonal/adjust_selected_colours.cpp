#include "tavolin/effects/tonal/adjust_selected_colours.h"

#include "tavolin/colour/colour_range.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/effects/tonal/adjust_colours.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>

namespace
{

constexpr SettingsCommand record = {"adjust_selected_colors", 111};
constexpr int16_t progress_title = 252;

struct Settings {
    ColourAdjustment colours;
    ColourRange range = {0, {13107, 6554}, {0x10000, 0x8000}, {0x10000, 0x8000}};
    int16_t source = int16_t(StrengthSource::Uniform);
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    constexpr const char* format = "%5.3f";
    const auto width = [](const char* keyword, ColourBand& band) {
        return fixed_setting(keyword, band.width, {0, 2}, format);
    };
    const auto softness = [](const char* keyword, ColourBand& band) {
        return fixed_setting(keyword, band.feather, {0, 1}, format);
    };
    return {fixed_setting("h", settings.colours.hue, {-0.5, 0.5}, format),
            fixed_setting("s", settings.colours.saturation, {-1.4, 1.4}, format),
            fixed_setting("v", settings.colours.value, {-1.4, 1.4}, format),
            width("hf", settings.range.hue),
            softness("he", settings.range.hue),
            width("sf", settings.range.saturation),
            softness("se", settings.range.saturation),
            width("vf", settings.range.lightness),
            softness("ve", settings.range.lightness),
            colour_setting("", settings.range.colour),
            short_setting("using", settings.source).FirstInText()};
}

// A record may hold any numbers.
void keep_in_range(Settings& settings)
{
    constexpr Fixed one = 0x10000;
    for (ColourBand* const band : {&settings.range.hue, &settings.range.saturation, &settings.range.lightness}) {
        band->width = std::clamp(band->width, 0, 2 * one);
        band->feather = std::clamp(band->feather, 0, one);
    }
    if (!strength_source_exists(settings.source))
        settings.source = int16_t(StrengthSource::Uniform);
}

EffectWork adjust_selected_colors(const Settings& settings)
{
    return [&settings](EffectSurface& surface) {
        const ColourAdjuster adjuster(settings.colours);
        const ColourRangeWeights weights(settings.range);
        return change_with_strength(surface, settings.source, [&](uint32_t pixel, auto... strength) {
            const auto weight = uint16_t(std::min(weights.Of(pixel), 0xFFFF));
            if (!weight)
                return pixel;
            return (pixel & 0xFF000000) | blend_pixels(pixel, adjuster.Adjusted(pixel, strength...), weight);
        });
    };
}

void run_adjust_selected_colors(Settings settings)
{
    keep_in_range(settings);
    if (run_effect({record.opcode, progress_title}, adjust_selected_colors(settings)))
        record_settings(record, settings_of(settings));
}

bool adjust_selected_colors_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, adjust_selected_colors_script, settings_of(settings),
                                [&] { run_adjust_selected_colors(settings); });
}

const ScriptCommands commands = {adjust_selected_colors_script};

} // namespace

void adjust_selected_colors_command()
{
    constexpr int16_t dialog_id = 138, picking_cursor = 204;
    enum Item : int16_t { kReset = 3, kPreview = 4, kSource = 6 };
    enum Title : int16_t {
        kHue = 78,
        kSaturation,
        kValue,
        kHueWidth,
        kSaturationWidth,
        kValueWidth,
        kHueSoftness = 94
    };
    constexpr DialogSlider::Range width_range = {0, 0x20000, 0x10000 / 256},
                                  softness_range = {0, 0x10000, 0x10000 / 256};

    static Settings last;
    Settings settings = last;
    settings.range.colour = current_colors().main.rgb;
    EffectDialog dialog(dialog_id, adjust_selected_colors(settings));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview);
    dialog.AddStrengthPopup(kSource, settings.source);
    int16_t item = 7;
    int16_t width_title = kHueWidth, softness_title = kHueSoftness;
    for (ColourBand* const band : {&settings.range.hue, &settings.range.saturation, &settings.range.lightness}) {
        dialog.AddSlider(item++, width_range, band->width, slider_text_percent, width_title++);
        dialog.AddSlider(item++, softness_range, band->feather, slider_text_percent, softness_title++);
    }
    dialog.AddSlider(item++, half_turn_range, settings.colours.hue, slider_text_degrees, kHue);
    dialog.AddSlider(item++, exponent_range, settings.colours.saturation, slider_text_exponent, kSaturation);
    dialog.AddSlider(item++, exponent_range, settings.colours.value, slider_text_exponent, kValue);
    dialog.AddButton(kReset, [&] {
        const uint32_t picked = settings.range.colour;
        const Settings fresh;
        settings = {fresh.colours, fresh.range, settings.source};
        settings.range.colour = picked;
        dialog.RefreshItems();
    });
    dialog.AddPicturePlaces(picking_cursor, [&](Point place) {
        settings.range.colour = get_composited_pixel(&dialog.Target()->Document(), place.h, place.v) & 0xFFFFFF;
        set_selected_color_rgb(settings.range.colour);
    });
    if (!dialog.Run())
        return;
    last = settings;
    run_adjust_selected_colors(settings);
}
