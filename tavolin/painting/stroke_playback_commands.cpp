#include "tavolin/painting/recorded_stroke.h"

#include "tavolin/commands/interface_state.h"
#include "tavolin/scripts/script_text.h"

namespace
{

enum PlaybackState : int16_t { kPlaybackMode = 85, kUseStrokeData = 106 };

constexpr BareScriptCommand record_command = {"stroke_record", 68, ScriptNeeds::Picture};
constexpr BareScriptCommand playback_command = {"stroke_playback", 69, ScriptNeeds::Picture};
constexpr BareScriptCommand stop_command = {"stroke_stop_playback", 70, ScriptNeeds::Picture};

void await_stroke()
{
    recorded_stroke().record_next_stroke = true;
    recorded_stroke().playback_mode = false;
    update_last_effect_items();
}

void set_playback_mode(bool on)
{
    recorded_stroke().playback_mode = on;
    update_last_effect_items();
}

// Playing these back records nothing.
bool stroke_record_command(const ScriptCall& call)
{
    return run_bare_script_command(call, record_command, stroke_record_command, await_stroke);
}

bool stroke_playback_command(const ScriptCall& call)
{
    return run_bare_script_command(call, playback_command, stroke_playback_command, [] { set_playback_mode(true); });
}

bool stroke_stop_playback_command(const ScriptCall& call)
{
    return run_bare_script_command(call, stop_command, stroke_stop_playback_command, [] { set_playback_mode(false); });
}

const ScriptCommands commands = {stroke_record_command, stroke_playback_command, stroke_stop_playback_command};

} // namespace

void start_stroke_recording()
{
    await_stroke();
    record_script_opcode(record_command.opcode);
}

void toggle_stroke_playback()
{
    const bool on = !recorded_stroke().playback_mode;
    set_playback_mode(on);
    record_script_opcode(on ? playback_command.opcode : stop_command.opcode);
    set_ui_state(kPlaybackMode, on);
}

void toggle_use_stroke_data()
{
    bool& use = recorded_stroke().use_stroke_data;
    use = !use;
    set_ui_state(kUseStrokeData, use);
}
