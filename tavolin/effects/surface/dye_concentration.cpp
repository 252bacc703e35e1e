#include "tavolin/effects/surface/dye_concentration.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/effects/surface/paint_mixing.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>

namespace
{

constexpr SettingsCommand record = {"adjust_dye_concentration", 17};
constexpr int16_t progress_title = 45;
constexpr double most = 8;

struct Settings {
    double maximum = 1; // 1 leaves a colour as it is
    double minimum = 0.5;
    int16_t source = int16_t(StrengthSource::Uniform);
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {double_setting("maximum", settings.maximum), double_setting("minimum", settings.minimum),
            short_setting("using", settings.source, {1, 32767})};
}

int amount_of(double concentration)
{
    return int(std::clamp(concentration, 0.0, most) * (65535 / most) + 0.5);
}

EffectWork concentrate_with(const Settings& settings)
{
    return [&settings](EffectSurface& surface) {
        const int maximum = amount_of(settings.maximum), minimum = amount_of(settings.minimum);
        return change_with_strength(surface, settings.source, [=](uint32_t pixel, uint8_t strength = 255) {
            constexpr uint32_t white = 0xFFFFFF;
            const int amount = (strength * maximum + (255 - strength) * minimum + 127) / 255;
            return (pixel & 0xFF000000) | absorb_mix_strong(white, pixel, uint16_t(amount));
        });
    };
}

void run_dye_concentration(Settings settings)
{
    settings.source = strength_source_at_hand(settings.source);
    if (strength_source_exists(settings.source) &&
        run_effect({record.opcode, progress_title}, concentrate_with(settings)))
        record_settings(record, settings_of(settings));
}

bool script_adjust_dye_concentration(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, script_adjust_dye_concentration, settings_of(settings),
                                [&] { run_dye_concentration(settings); });
}

const ScriptCommands commands = {script_adjust_dye_concentration};

} // namespace

void dye_concentration_command()
{
    constexpr int16_t dialog_id = 18, maximum_title = 60, minimum_title = 61;
    constexpr Fixed one = 0x10000;
    constexpr DialogSlider::Range range = {0, Fixed(most) * one, one / 100};
    enum Item : int16_t { kPreview = 3, kMaximum = 4, kMinimum = 5, kSource = 7 };

    static Settings last;
    Settings settings = last;
    settings.source = strength_source_at_hand(settings.source);
    Fixed maximum = to_fixed(settings.maximum), minimum = to_fixed(settings.minimum);
    EffectDialog dialog(dialog_id, concentrate_with(settings));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview);
    dialog.AddSlider(kMaximum, range, maximum, slider_text_percent, maximum_title);
    dialog.AddSlider(kMinimum, range, minimum, slider_text_percent, minimum_title);
    dialog.AddStrengthPopup(kSource, settings.source);
    dialog.changed = [&] {
        settings.maximum = maximum / double(one);
        settings.minimum = minimum / double(one);
    };
    if (!dialog.Run())
        return;
    last = settings;
    run_dye_concentration(settings);
}
