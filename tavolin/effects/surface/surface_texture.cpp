#include "tavolin/effects/surface/surface_texture.h"

#include "platform/renderer/impasto.h"
#include "tavolin/document/canvas.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace
{

constexpr SettingsCommand record = {"new_apply_surface_texture", 156}, older_record = {"apply_surface_texture", 16};
constexpr int16_t progress_title = 95;

LitTexture& last_texture()
{
    static LitTexture last;
    return last;
}

// --- Scripts

// The first records knew no reflections, and heights as they were.
std::vector<ScriptSetting> settings_of(LitTexture& lit, bool first_form = false)
{
    SurfaceTexture& texture = lit.texture;
    std::vector<ScriptSetting> settings = {
        short_setting("using", texture.source, {1, 32767}),
        short_setting("amount", texture.amount, {0, 200}),
        short_setting("picture", texture.picture, {0, 4096}),
        short_setting("shine", texture.shine, {0, 4096}),
        single_setting("zscale", texture.slope),
        single_setting("exposure", lit.lights->exposure, {0, 2}, "%6.3f"),
        short_setting("nlights", lit.lights->light_count, {0, CEmap::light_capacity})};
    if (!first_form)
        std::ranges::copy(std::vector{short_setting("refl", texture.reflection, {0, 4096}).MayBeMissing(),
                                      fixed_setting("soften", texture.soften, {0, 50}, "%4.1f").MayBeMissing(),
                                      short_setting("inv", texture.inverted, {0, 1}).MayBeMissing()},
                          std::back_inserter(settings));
    return settings;
}

SettingsList lights_of(LitTexture& lit)
{
    constexpr const char* format = "%6.3f";
    const auto settings_of_light = [&lit](int index) -> std::vector<ScriptSetting> {
        MapLight& light = lit.lights->lights[index];
        return {single_setting("brightness", light.brightness, {-1, 2}, format),
                short_setting("conc", light.concentration, {0, 255}),
                single_setting("dir_x", light.x, {-1, 1}, format),
                single_setting("dir_y", light.y, {-1, 1}, format),
                single_setting("dir_z", light.z, {-1, 1}, format),
                single_setting("red", light.red, {0, 1}, format),
                single_setting("green", light.green, {0, 1}, format),
                single_setting("blue", light.blue, {0, 1}, format)};
    };
    return {"light", "end_apply_surface_texture", CEmap::light_capacity, [&lit] { return lit.lights->light_count; },
            settings_of_light};
}

// Without its source, the paper takes its place.
void run_surface_texture(LitTexture lit)
{
    if (!height_source_exists(lit.texture.source))
        lit.texture.source = int16_t(HeightSource::Paper);
    for (MapLight& light : lit.lights->lights)
        light.concentration = std::clamp<int16_t>(light.concentration, 0, 255);
    if (!lit.lights->compute_map())
        return;
    const EffectWork work = [&lit](EffectSurface& surface) {
        if (!(lit.texture.slope > 0))
            lit.texture.slope = mean_slope(surface, lit.texture);
        return shade_with(lit.texture, *lit.lights)(surface);
    };
    constexpr uint16_t undo_name = older_record.opcode;
    if (run_effect({undo_name, progress_title}, work))
        record_settings(record, settings_of(lit), lights_of(lit));
}

bool surface_texture_script(const ScriptCall& call)
{
    constexpr int first_size = 26, light_size = 30;
    LitTexture lit;
    lit.texture = {};
    const bool first_form = call.mode != ScriptMode::ParseText && call.header.length % light_size == first_size;
    return run_settings_command(
        call, record, surface_texture_script, settings_of(lit, first_form), [&] { run_surface_texture(lit); },
        lights_of(lit));
}

// One light of eight directions, numbered clockwise from the top.
void run_older_surface_texture(int16_t amount, int16_t direction, int16_t source, bool shiny)
{
    LitTexture lit;
    lit.texture.source = source;
    lit.texture.amount = amount;
    lit.texture.slope = 1;
    if (!shiny)
        lit.texture.shine = 0;
    constexpr double eighth = 0.7853981633974483;
    const bool known = direction >= 0 && direction < 8;
    const double turn = known ? (2 - direction) * eighth : 0;
    const float away = std::sqrt(0.5f);
    lit.lights->lights[0] = {0, 5, 1.15f, float(std::cos(turn)) * away, float(std::sin(turn)) * away, away, 1, 1, 1};
    lit.lights->light_count = 1;
    lit.lights->exposure = 1;
    run_surface_texture(lit);
}

bool older_surface_texture_script(const ScriptCall& call)
{
    int16_t amount = 100, direction = 0, source = 1, shiny = 0;
    return run_settings_command(call, older_record, older_surface_texture_script,
                                {short_setting("amount", amount), short_setting("light_direction", direction),
                                 short_setting("using", source, {1, 32767}), word_setting("shiny", shiny)},
                                [&] { run_older_surface_texture(amount, direction, source, shiny != 0); });
}

const ScriptCommands commands = {surface_texture_script, older_surface_texture_script};

} // namespace

LitTexture::LitTexture() : lights(new_light_map()) {}

LitTexture::LitTexture(const LitTexture& other) : LitTexture()
{
    *this = other;
}

LitTexture& LitTexture::operator=(const LitTexture& other)
{
    texture = other.texture;
    direction = other.direction;
    *lights = *other.lights;
    return *this;
}

LitTexture::~LitTexture() = default;

void surface_texture_command()
{
    if (const std::optional<LitTexture> lit = ask_for_surface_texture(last_texture())) {
        last_texture() = *lit;
        run_surface_texture(*lit);
    }
}

void surface_texture_on_picture(canvas& document)
{
    LitTexture& last = last_texture();
    SurfaceTexture texture = last.texture;
    texture.source = int16_t(HeightSource::Paper);
    texture.slope = 0;
    const EffectTarget target(document, document, document.Whole());
    TargetSurface surface(target);
    shade_with(texture, *last.lights)(surface);
}
