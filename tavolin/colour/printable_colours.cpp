#include "tavolin/colour/printable_colours.h"

#include "tavolin/colour/current_colours.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/io/print/separation_tables.h"
#include "tavolin/scripts/script_text.h"

#include <memory>

namespace
{

constexpr const char* keyword = "printable_colors_only";
constexpr uint16_t control = 77;

bool is_on = false;

bool printable_colors_command(const ScriptCall& call)
{
    int16_t on = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(keyword, printable_colors_command);
        register_script_control(control, printable_colors_command, false);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_checkbox(call, control);
    case ScriptMode::PrintText:
        return session_get_short(*call.session, on) && script_print_control_checkbox(keyword, on != 0);
    case ScriptMode::PlayBack:
        if (!session_get_short(*call.session, on))
            return false;
        set_printable_colors_only(on != 0);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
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
        hand_colors_to_brush();
    }
    SetObjectsState(objects::printable_color_only, on, false);
    record_control_short(control, on);
}
