#include "tavolin/effects/surface/apply_lighting.h"

#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/surface/lighting_dialog.h"
#include "tavolin/scripts/settings_commands.h"

namespace
{

constexpr SettingsCommand record = {"apply_lighting", 62};
constexpr int16_t progress_title = 176;
constexpr int most_lights = 1000;

struct RecordedLighting {
    Lighting lighting;
    int16_t light_count = 0;
};

std::vector<ScriptSetting> settings_of(RecordedLighting& recorded)
{
    constexpr const char* format = "%5.2f";
    Lighting& lighting = recorded.lighting;
    return {single_setting("exposure", lighting.exposure, {0, 2}, format),
            single_setting("red", lighting.ambient[0], {0, 1}, format).After("ambient"),
            single_setting("green", lighting.ambient[1], {0, 1}, format),
            single_setting("blue", lighting.ambient[2], {0, 1}, format),
            short_setting("lights", recorded.light_count, {0, most_lights})};
}

std::vector<ScriptSetting> settings_of(SpotLight& light)
{
    constexpr const char* format = "%5.2f";
    return {single_setting("x", light.x, {}, format),
            single_setting("y", light.y, {}, format),
            single_setting("dist", light.distance, {0.0999, 10}, format),
            single_setting("vx", light.direction[0], {}, format),
            single_setting("vy", light.direction[1], {}, format),
            single_setting("vz", light.direction[2], {}, format),
            single_setting("spread", light.spread, {0.000999, 3.142592653589793}, format),
            single_setting("brightness", light.brightness, {0, 2}, format),
            colour_setting("", light.colour).After("color")};
}

SettingsList lights_of(RecordedLighting& recorded)
{
    return {"light", "end_lighting", most_lights, [&recorded] { return recorded.light_count; },
            [&recorded](int index) {
                std::vector<SpotLight>& lights = recorded.lighting.lights;
                if (size_t(index) >= lights.size())
                    lights.resize(size_t(index) + 1);
                return settings_of(lights[size_t(index)]);
            }};
}

void run_apply_lighting(const Lighting& lighting)
{
    if (!run_effect({record.opcode, progress_title}, light_with(lighting)))
        return;
    RecordedLighting recorded = {lighting, int16_t(lighting.lights.size())};
    record_settings(record, settings_of(recorded), lights_of(recorded));
}

bool apply_lighting_script(const ScriptCall& call)
{
    RecordedLighting recorded;
    return run_settings_command(
        call, record, apply_lighting_script, settings_of(recorded), [&] { run_apply_lighting(recorded.lighting); },
        lights_of(recorded));
}

const ScriptCommands commands = {apply_lighting_script};

} // namespace

void apply_lighting_command()
{
    if (const std::optional<Lighting> lighting = apply_lighting_dialog())
        run_apply_lighting(*lighting);
}
