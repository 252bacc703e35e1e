#include "tavolin/effects/surface/apply_screen.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/strength_map.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr SettingsCommand record = {"apply_screen", 15};
constexpr int16_t progress_title = 640;

// Menu 95 offers these, and behind a line the channels of the document.
enum Source : int16_t { kPaper = 1, kLuminance = 2, kCloneLuminance = 3, kFirstChannel = 5 };

struct Settings {
    uint32_t colours[3] = {0xFFFFFF, 0x008000, 0x000000}; // from the brightest on
    double thresholds[2] = {1.1, 0.8};                    // of brightness and screen together, 0 to 2
    int16_t source = kPaper;
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    return {colour_setting("1", settings.colours[0]).LastInText(),
            colour_setting("2", settings.colours[1]).LastInText(),
            colour_setting("3", settings.colours[2]).LastInText(),
            double_setting("threshold1", settings.thresholds[0]),
            double_setting("threshold2", settings.thresholds[1]),
            short_setting("using", settings.source, {1, 32767}).FirstInText()};
}

int level_of(double threshold)
{
    return int(std::clamp(threshold * 255 + 0.5, -1.0, 511.0));
}

EffectWork screen_with(const Settings& settings)
{
    return [&settings](EffectSurface& surface) {
        const StrengthMap screen(surface, strength_source_of_choice(settings.source, kFirstChannel));
        const int upper = level_of(settings.thresholds[0]), lower = level_of(settings.thresholds[1]);
        return change_rows(surface, [&](const EffectRow& row) {
            const std::span<const uint8_t> values = screen.Row(row.v);
            for (size_t i = 0; i < row.pixels.size() && !values.empty(); ++i) {
                const uint32_t pixel = row.pixels[i];
                const int level = luminance(pixel) + values[i];
                row.pixels[i] = (pixel & 0xFF000000) | (level > upper   ? settings.colours[0]
                                                        : level > lower ? settings.colours[1]
                                                                        : settings.colours[2]);
            }
        });
    };
}

void run_apply_screen(Settings settings)
{
    if (settings.source == kCloneLuminance && !strength_source_exists(int16_t(StrengthSource::CloneLuminance)))
        settings.source = kPaper;
    for (uint32_t& colour : settings.colours)
        colour &= 0xFFFFFF;
    if (strength_source_exists(strength_source_of_choice(settings.source, kFirstChannel)) &&
        run_effect({record.opcode, progress_title}, screen_with(settings)))
        record_settings(record, settings_of(settings));
}

bool apply_screen_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, apply_screen_script, settings_of(settings),
                                [&] { run_apply_screen(settings); });
}

const ScriptCommands commands = {apply_screen_script};

} // namespace

void apply_screen_command()
{
    constexpr int16_t dialog_id = 44, menu = 95, colour_prompt = 385;
    constexpr int16_t titles[] = {62, 63};
    constexpr DialogSlider::Range range = {0, 0x20000, 0x10000 / 256};
    enum Item : int16_t { kPreview = 3, kColours = 4, kThresholds = 7, kSource = 10 };

    static Settings last;
    Settings settings = last;
    if (!strength_source_exists(strength_source_of_choice(settings.source, kFirstChannel)))
        settings.source = kPaper;
    Fixed thresholds[2];
    std::ranges::transform(settings.thresholds, thresholds, to_fixed);
    EffectDialog dialog(dialog_id, screen_with(settings));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview);
    for (int16_t i = 0; i < 3; ++i)
        dialog.AddColour(int16_t(kColours + i), settings.colours[i], colour_prompt);
    for (int16_t i = 0; i < 2; ++i)
        dialog.AddSlider(int16_t(kThresholds + i), range, thresholds[i], slider_text_2dp, titles[i]);
    dialog.AddPopupWithChannels(kSource, menu, settings.source, {kCloneLuminance});
    dialog.changed = [&] {
        for (int i = 0; i < 2; ++i)
            settings.thresholds[i] = thresholds[i] / 65536.0;
    };
    if (!dialog.Run())
        return;
    last = settings;
    run_apply_screen(settings);
}
