#include "tavolin/effects/tonal/negative.h"

#include "tavolin/effects/effect_run.h"
#include "tavolin/scripts/script_text.h"

namespace
{

constexpr int16_t progress_title = 172;
constexpr BareScriptCommand record = {"negative", 24, ScriptNeeds::Picture};

bool negative_command(const ScriptCall& call)
{
    return run_bare_script_command(call, record, negative_command, run_negative);
}

const ScriptCommands commands = {negative_command};

bool make_negative(EffectSurface& surface)
{
    return change_pixels(surface, [](uint32_t pixel) { return pixel ^ 0xFFFFFF; });
}

} // namespace

void run_negative()
{
    if (run_effect({record.opcode, progress_title}, make_negative))
        record_script_opcode(record.opcode);
}
