#include "tavolin/colour/printable_colours.h"

#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/separation_tables.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/upcalls/shown_colours.h"

#include <memory>

namespace
{

constexpr const char* keyword = "printable_colors_only";
constexpr uint16_t control = 77;

bool is_on = false;

bool printable_colors_command(const ScriptCall& call)
{
    return run_switch_script_command(call, {keyword, control}, printable_colors_command, set_printable_colors_only);
}

const ScriptCommands commands = {printable_colors_command};

} // namespace

bool printable_colours_shown()
{
    return is_on;
}

void cmyk_preview_color(uint32_t* colour)
{
    if (!is_on)
        return;
    const std::span<uint32_t> one(colour, 1);
    rgb_to_cmyk_run(one, colour);
    cmyk_to_rgb_run(one, colour);
}

void set_printable_colors_only(bool on)
{
    static auto& tables = *new std::unique_ptr<SeparationTablesInUse>; // never ends after what it frees
    if (on != is_on) {
        tables = on ? std::make_unique<SeparationTablesInUse>() : nullptr;
        if (on && !*tables) { // the painter has been told
            tables = nullptr;
            return;
        }
        is_on = on;
        {
            const ColourReturn no_choice; // for selected texts and shapes
            hand_colors_to_brush();
        }
        redraw_color_objects();
    }
    SetObjectsState(objects::printable_color_only, on, false);
    record_control_short(control, on);
}
