#include "tavolin/effects/aperture.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/surroundings.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>

// Commands of older scripts, which have no menu item: they soften, sharpen and find details within a circle.

namespace
{

float usable_radius(float radius)
{
    return std::clamp(radius, 0.0f, Aperture::largest);
}

bool soften_script(const ScriptCall& call)
{
    constexpr SettingsCommand record = {"soften", 21};
    constexpr int16_t progress_title = 169;
    float radius = 3;
    const std::vector<ScriptSetting> settings = {single_setting("radius", radius, {0.0999, 200}, "%10.5f")};
    return run_settings_command(call, record, soften_script, settings, [&] {
        const Aperture circle(usable_radius(radius));
        if (run_effect({record.opcode, progress_title},
                       with_surroundings([&](EffectSurface& surface) { return average_within(surface, circle); }),
                       spread_by(int(std::ceil(usable_radius(radius))))))
            record_settings(record, settings);
    });
}

bool high_pass_script(const ScriptCall& call)
{
    constexpr SettingsCommand record = {"highpass", 22};
    constexpr int16_t progress_title = 171;
    float radius = 3;
    const std::vector<ScriptSetting> settings = {single_setting("radius", radius, {1, 100}, "%10.5f")};
    return run_settings_command(call, record, high_pass_script, settings, [&] {
        const Aperture circle(usable_radius(radius));
        if (run_effect({record.opcode, progress_title},
                       with_surroundings([&](EffectSurface& surface) { return high_pass_within(surface, circle); })))
            record_settings(record, settings);
    });
}

bool sharpen_script(const ScriptCall& call)
{
    constexpr SettingsCommand record = {"sharpen", 20};
    constexpr int16_t progress_title = 170;
    float radius = 3;
    SharpenAmounts amounts;
    const std::vector<ScriptSetting> settings = {single_setting("radius", radius, {1, 100}, "%10.5f"),
                                                 single_setting("highlight", amounts.highlight, {0, 1}, "%10.5f"),
                                                 single_setting("shadow", amounts.shadow, {0, 1}, "%10.5f")};
    return run_settings_command(call, record, sharpen_script, settings, [&] {
        const Aperture circle(usable_radius(radius));
        if (run_effect({record.opcode, progress_title}, with_surroundings([&](EffectSurface& surface) {
                           return sharpen_within(surface, circle, amounts);
                       })))
            record_settings(record, settings);
    });
}

const ScriptCommands commands = {soften_script, high_pass_script, sharpen_script};

} // namespace
