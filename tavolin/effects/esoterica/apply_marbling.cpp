#include "tavolin/effects/esoterica/apply_marbling.h"

#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/esoterica/marbling.h"
#include "tavolin/effects/esoterica/marbling_dialog.h"
#include "tavolin/scripts/body_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/settings_commands.h"

#include <algorithm>

namespace
{

constexpr SettingsCommand record = {"apply_marbling", 61};
constexpr int16_t progress_title = 175;

MarblingRecipe& current_recipe()
{
    static MarblingRecipe recipe;
    return recipe;
}

void use_recipe(const MarblingRecipe& recipe)
{
    current_recipe() = recipe;
}

const KeptWhilePlaying<current_recipe, use_recipe> painters;

constexpr BytesScriptCommand recipe_record = {"marbling_recipe", 248, 1 << 20};

bool recipe_command(const ScriptCall& call)
{
    return run_bytes_script_command(call, recipe_record, recipe_command, [](std::span<const uint8_t> bytes) {
        use_recipe(read_marbling_record({bytes.begin(), bytes.end()}));
    });
}

// The command itself has room for a single rake. What counts of it is the quality: the picture is marbled by the recipe
// that was told before.
struct RecordedRake {
    Fixed spacing = 10923, offset = 0, pull = 0x8000, waviness = 0x8000, wavelength = 0x4000, phase = 0;
    int16_t horizontal = 1;
};

RecordedRake& recorded_rake()
{
    static RecordedRake rake;
    return rake;
}

std::vector<ScriptSetting> settings_of(RecordedRake& rake, int16_t& quality)
{
    constexpr const char* format = "%10.5f";
    return {fixed_setting("spacing", rake.spacing, {0.001, 1}, format),
            fixed_setting("offset", rake.offset, {0, 1}, format),
            word_setting("horizontal", rake.horizontal, "vertical"),
            fixed_setting("pull", rake.pull, {-10, 10}, format),
            fixed_setting("waviness", rake.waviness, {0, 10}, format),
            fixed_setting("wavelength", rake.wavelength, {0, 1}, format),
            fixed_setting("phase", rake.phase, {0, 1}, format),
            short_setting("quality", quality, {1, 4})};
}

void run_marbling()
{
    if (!run_effect({record.opcode, progress_title}, marble_with(current_recipe())))
        return;
    tell_script_bytes(recipe_record, marbling_record(current_recipe()));
    record_settings(record, settings_of(recorded_rake(), current_recipe().quality));
}

bool apply_marbling_script_proc(const ScriptCall& call)
{
    RecordedRake rake;
    int16_t quality = 1;
    return run_settings_command(call, record, apply_marbling_script_proc, settings_of(rake, quality), [&] {
        recorded_rake() = rake;
        current_recipe().quality = std::clamp<int16_t>(quality, 1, 4);
        run_marbling();
    });
}

const ScriptCommands commands = {recipe_command, apply_marbling_script_proc};

} // namespace

void apply_marbling_command()
{
    if (marbling_dialog(current_recipe()))
        run_marbling();
}
