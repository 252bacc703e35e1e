#include "tavolin/effects/surface/colour_overlay.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/effects/surface/paint_mixing.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr SettingsCommand record = {"color_overlay", 18};
constexpr int16_t progress_title = 46;

enum Model : int16_t { kDye = 0, kCover = 1 };

struct Settings {
    double opacity = 0.5; // below 0, colours move away from the overlay
    int16_t source = int16_t(StrengthSource::Uniform);
    int16_t model = kCover;
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {double_setting("opacity", settings.opacity, {0, 1}), short_setting("using", settings.source, {1, 32767}),
            short_setting("model", settings.model, {0, 1})};
}

using Mixing = uint32_t (*)(uint32_t pixel, uint32_t colour, uint16_t part);

Mixing mixing_of(const Settings& settings)
{
    if (settings.model == kDye)
        return absorb_mix;
    if (settings.opacity < 0)
        return [](uint32_t pixel, uint32_t colour, uint16_t part) { return extrapolate_pixels(pixel, colour, part); };
    return [](uint32_t pixel, uint32_t colour, uint16_t part) { return blend_pixels(pixel, colour, part); };
}

EffectWork lay_over(const Settings& settings)
{
    return [&settings](EffectSurface& surface) {
        const uint32_t colour = current_colors().main.rgb;
        const int opacity = int(std::min(std::abs(settings.opacity) * 65536 + 0.5, 65535.0));
        const Mixing mix = mixing_of(settings);
        return change_with_strength(surface, settings.source, [&](uint32_t pixel, uint8_t strength = 255) {
            return (pixel & 0xFF000000) | mix(pixel, colour, uint16_t((strength * opacity + 127) / 255));
        });
    };
}

void run_color_overlay(Settings settings)
{
    settings.source = strength_source_at_hand(settings.source);
    if (strength_source_exists(settings.source) && run_effect({record.opcode, progress_title}, lay_over(settings)))
        record_settings(record, settings_of(settings));
}

bool color_overlay_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, color_overlay_script, settings_of(settings),
                                [&] { run_color_overlay(settings); });
}

const ScriptCommands commands = {color_overlay_script};

} // namespace

void color_overlay_command()
{
    constexpr int16_t dialog_id = 17, opacity_title = 59;
    constexpr DialogSlider::Range range = {-0x10000, 0x10000, 0x10000 / 100};
    enum Item : int16_t { kPreview = 3, kOpacity = 4, kSource = 6, kModels = 7 };

    static Settings last;
    Settings settings = last;
    if (!strength_source_exists(settings.source))
        settings.source = int16_t(StrengthSource::Paper);
    auto opacity = nearest_fixed(settings.opacity);
    EffectDialog dialog(dialog_id, lay_over(settings));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview);
    dialog.AddSlider(kOpacity, range, opacity, slider_text_percent, opacity_title);
    dialog.AddStrengthPopup(kSource, settings.source);
    dialog.AddRadios(kModels, 2, settings.model);
    dialog.changed = [&] { settings.opacity = opacity / 65536.0; };
    if (!dialog.Run())
        return;
    last = settings;
    run_color_overlay(settings);
}
