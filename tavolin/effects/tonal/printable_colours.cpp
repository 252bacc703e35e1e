#include "tavolin/effects/tonal/printable_colours.h"

#include "tavolin/colour/separation_tables.h"
#include "tavolin/effects/effect_dialog.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr int16_t progress_title = 191;
constexpr BareScriptCommand record = {"enforce_printables", 10, ScriptNeeds::Picture};

bool script_enforce_printables(const ScriptCall& call)
{
    return run_bare_script_command(call, record, script_enforce_printables, enforce_printables);
}

const ScriptCommands commands = {script_enforce_printables};

// Through the inks and back.
bool make_printable(EffectSurface& surface)
{
    return change_rows(surface, [](const EffectRow& row) {
        std::vector<uint32_t> printed(row.pixels.size());
        rgb_to_cmyk_run(row.pixels, printed.data());
        cmyk_to_rgb_run(printed, printed.data());
        std::ranges::transform(row.pixels, printed, row.pixels.begin(), [](uint32_t pixel, uint32_t colour) {
            return (pixel & 0xFF000000) | (colour & 0xFFFFFF);
        });
    });
}

} // namespace

void enforce_printables()
{
    const SeparationTablesInUse tables;
    if (tables && run_effect({record.opcode, progress_title}, make_printable))
        record_script_opcode(record.opcode);
}

void enforce_printables_command()
{
    constexpr int16_t dialog_id = 104, preview = 3;
    const SeparationTablesInUse tables;
    if (!tables)
        return;
    {
        EffectDialog dialog(dialog_id, make_printable);
        dialog.AddPreview(preview);
        if (!dialog.Run())
            return;
    }
    enforce_printables();
}
