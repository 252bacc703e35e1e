#include "tavolin/masks/mask_colour.h"

#include "tavolin/document/canvas.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/script_text.h"

#include <string>

namespace
{

constexpr uint16_t transparent_control = 63, colour_control = 64;

uint32_t colour = 0xFF0000;

bool parse_colour(const ScriptCall& call)
{
    uint32_t wanted = 0;
    if (!call.text->ReadColour(wanted) || !call.text->ExpectEnd())
        return false;
    session_put_control_long(*call.session, colour_control, int32_t(wanted));
    return true;
}

bool colour_command(const ScriptCall& call)
{
    int32_t value = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("mask_color", colour_command);
        register_script_control(colour_control, colour_command, true);
        return true;
    case ScriptMode::ParseText:
        return parse_colour(call);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    default:
        break;
    }
    if (!session_get_long(*call.session, value))
        return false;
    if (call.mode == ScriptMode::PrintText)
        return script_print_line("mask_color " + script_colour(uint32_t(value)));
    set_mask_display_colour(uint32_t(value) & 0xFFFFFF);
    return true;
}

// Masks are always transparent now; older scripts still choose it.
bool transparent_command(const ScriptCall& call)
{
    int16_t on = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("transparent_mask", transparent_command);
        register_script_control(transparent_control, transparent_command, false);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_checkbox(call, transparent_control);
    case ScriptMode::PrintText:
        return session_get_short(*call.session, on) && script_print_control_checkbox("transparent_mask", on != 0);
    default:
        return session_skip_record(*call.session, call.header);
    }
}

const ScriptCommands commands = {colour_command, transparent_command};

} // namespace

uint32_t mask_display_color()
{
    return colour;
}

void set_mask_display_colour(uint32_t chosen)
{
    colour = chosen;
    RedrawObjects(objects::mask_color, false);
    if (canvas* const document = current_document())
        document->UpdateView();
    record_control_long(colour_control, int32_t(chosen));
}
