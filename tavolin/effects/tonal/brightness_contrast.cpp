#include "tavolin/effects/tonal/brightness_contrast.h"

#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/tonal/tone_curve.h"
#include "tavolin/scripts/settings_commands.h"

namespace
{

constexpr SettingsCommand record = {"brightness_contrast", 67};
constexpr int16_t progress_title = 10;

struct Settings {
    Fixed brightness = 0, contrast = 0;
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {fixed_setting("brightness", settings.brightness, {}, "%7.5f"),
            fixed_setting("contrast", settings.contrast, {}, "%7.5f")};
}

ToneTables tables_of(const Settings& settings)
{
    return ToneTables(brightness_contrast_table(settings.brightness / 65536.0, settings.contrast / 65536.0));
}

void run_brightness_contrast(Settings settings)
{
    const ToneTables tables = tables_of(settings);
    if (run_effect({record.opcode, progress_title}, map_tones(tables)))
        record_settings(record, settings_of(settings));
}

bool brightness_contrast_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, brightness_contrast_script, settings_of(settings),
                                [&] { run_brightness_contrast(settings); });
}

const ScriptCommands commands = {brightness_contrast_script};

} // namespace

ToneTable brightness_contrast_table(double brightness, double contrast)
{
    ToneCurve curve;
    curve.Bend(brightness, contrast);
    return curve.Table();
}

void brightness_contrast_command()
{
    constexpr int16_t dialog_id = 2, brightness_title = 34, contrast_title = 99;
    enum Item : int16_t { kContrast = 3, kBrightness = 4, kReset = 5 };

    Settings settings;
    EffectDialog dialog(dialog_id, nullptr);
    if (!dialog.IsReady())
        return;
    {
        TonePreview preview(dialog.Target()->Document());
        dialog.AddSlider(kBrightness, exponent_range, settings.brightness, slider_text_exponent, brightness_title);
        dialog.AddSlider(kContrast, exponent_range, settings.contrast, slider_text_exponent, contrast_title);
        dialog.AddButton(kReset, [&] {
            settings = {};
            dialog.RefreshItems();
        });
        dialog.changed = [&] { preview.Show(tables_of(settings)); };
        if (!dialog.Run())
            return;
    }
    run_brightness_contrast(settings);
}
