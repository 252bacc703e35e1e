#include "tavolin/effects/focus/motion_blur.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/effects/aperture.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/scripts/settings_commands.h"

#include <cmath>
#include <numbers>

namespace
{

constexpr SettingsCommand record = {"motion_blur", 9};
constexpr int16_t progress_title = 188;
constexpr Fixed one = 0x10000;

struct Settings {
    float radius = 10;
    float angle = 0; // radians, counter-clockwise
    float thinness = 0.1f;
};

std::vector<ScriptSetting> settings_of(Settings& settings)
{
    constexpr double half_turn = std::numbers::pi + 0.001;
    return {single_setting("radius", settings.radius, {1, 100}, "%10.5f"),
            single_setting("angle", settings.angle, {0, half_turn}, "%10.5f"),
            single_setting("thinness", settings.thinness, {0.0099, 1}, "%10.5f")};
}

EffectWork move_by(const Settings& settings)
{
    return with_surroundings([&settings](EffectSurface& surface) {
        return average_within(surface, Aperture(settings.radius, settings.angle, settings.thinness));
    });
}

void run_motion_blur(Settings settings)
{
    const float reach = std::clamp(settings.radius, 0.0f, Aperture::largest);
    if (run_effect({record.opcode, progress_title}, move_by(settings), spread_by(int(std::ceil(reach)))))
        record_settings(record, settings_of(settings));
}

bool motion_blur_script(const ScriptCall& call)
{
    Settings settings;
    return run_settings_command(call, record, motion_blur_script, settings_of(settings),
                                [&] { run_motion_blur(settings); });
}

const ScriptCommands commands = {motion_blur_script};

std::string angle_text(Fixed radians)
{
    return slider_text_degrees(Fixed(std::lround(radians / (2 * std::numbers::pi))));
}

} // namespace

void motion_blur_command()
{
    constexpr int16_t dialog_id = 103, radius_title = 56, angle_title = 67, thinness_title = 68;
    enum Item : int16_t { kPreview = 3, kRadius = 4, kAngle = 5, kThinness = 6 };
    constexpr Fixed half_turn = 205888, degree = 1143;

    static Settings last;
    Settings settings = last;
    Fixed radius = to_fixed(settings.radius), angle = to_fixed(settings.angle), thinness = to_fixed(settings.thinness);

    EffectDialog dialog(dialog_id, move_by(settings));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview, int(Aperture::largest));
    dialog.AddSlider(kRadius, {one, 100 * one, one / 2}, radius, slider_text_2dp, radius_title);
    dialog.AddSlider(kAngle, {0, half_turn, degree}, angle, angle_text, angle_title);
    dialog.AddSlider(kThinness, {one / 100, one, one / 100}, thinness, slider_text_percent, thinness_title);
    dialog.changed = [&] { settings = {float(radius) / one, float(angle) / one, float(thinness) / one}; };
    if (!dialog.Run())
        return;
    last = settings;
    run_motion_blur(settings);
}
