#include "tavolin/scripts/pause_commands.h"

#include "platform/toolbox/events.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/scripts/script_text.h"

namespace
{

constexpr uint16_t delay_control = 51, view_mask_opcode = 219;

// Escape ends it early.
void wait_seconds(int16_t seconds)
{
    constexpr uint32_t ticks_a_second = 60, step = 3;
    const uint32_t start = TickCount();
    while (seconds > 0 && TickCount() - start < uint32_t(seconds) * ticks_a_second && !user_abort_pressed())
        Delay(step, nullptr);
}

bool delay_command(const ScriptCall& call)
{
    int16_t seconds = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("delay", delay_command);
        register_script_control(delay_control, delay_command, false);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_short(call, delay_control);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    default:
        break;
    }
    if (!session_get_short(*call.session, seconds))
        return false;
    if (call.mode == ScriptMode::PrintText)
        return script_print_name_int("delay", seconds);
    wait_seconds(seconds);
    record_script_delay(seconds);
    return true;
}

// Of older scripts: it shows nothing any more.
bool view_mask_command(const ScriptCall& call)
{
    int16_t on = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("view_mask", view_mask_command);
        register_script_opcode(view_mask_opcode, view_mask_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadShort("is_on", on) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {view_mask_opcode, 0, 10});
        session_put_short(*call.session, on);
        return true;
    case ScriptMode::PrintText:
        return session_get_short(*call.session, on) && script_print_line("view_mask is_on " + std::to_string(on));
    case ScriptMode::PlayBack:
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {delay_command, view_mask_command};

} // namespace

void record_script_delay(int16_t seconds)
{
    record_control_short(delay_control, seconds);
}
