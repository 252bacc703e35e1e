#include "tavolin/effects/tonal/posterize.h"

#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/tonal/tone_tables.h"
#include "tavolin/scripts/settings_commands.h"

namespace
{

constexpr SettingsCommand record = {"posterize", 23};
constexpr int16_t progress_title = 168;

int16_t last_levels = 8;

std::vector<ScriptSetting> settings_of(int16_t& levels)
{
    return {short_setting("levels", levels, {1, 255})};
}

EffectWork posterize_with(const int16_t& levels)
{
    return [&levels](EffectSurface& surface) { return map_tones(ToneTables(posterize_table(levels)))(surface); };
}

void run_posterize(int16_t levels)
{
    last_levels = levels;
    if (run_effect({record.opcode, progress_title}, posterize_with(levels)))
        record_settings(record, settings_of(levels));
}

bool script_posterize(const ScriptCall& call)
{
    int16_t levels = last_levels;
    return run_settings_command(call, record, script_posterize, settings_of(levels), [&] { run_posterize(levels); });
}

const ScriptCommands commands = {script_posterize};

} // namespace

void posterize_command()
{
    constexpr int16_t dialog_id = 68, least = 2, most = 128;
    enum Item : int16_t { kPreview = 3, kLevels = 4 };

    int16_t levels = std::clamp(last_levels, least, most);
    EffectDialog dialog(dialog_id, posterize_with(levels));
    if (!dialog.IsReady())
        return;
    dialog.AddPreview(kPreview);
    dialog.AddNumber(kLevels, levels, least, most);
    if (dialog.Run())
        run_posterize(levels);
}
