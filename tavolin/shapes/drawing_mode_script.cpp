#include "tavolin/document/canvas.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/selection.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/upcalls/selections.h"

namespace
{

constexpr uint16_t drawing_mode_opcode = 28;

constexpr SettingsCommand choosing = {"frisket_draw_mode", drawing_mode_opcode};
std::vector<ScriptSetting> settings_of(int16_t& mode)
{
    return {short_setting("", mode, {0, 2})};
}

bool drawing_mode_command(const ScriptCall& call)
{
    int16_t mode = 0;
    const bool done = run_settings_command(call, choosing, drawing_mode_command, settings_of(mode),
                                           [&] { set_and_record_frisket_draw_mode(mode); });
    if (call.mode == ScriptMode::Register)
        set_script_opcode_flags(drawing_mode_opcode, ScriptAttributes::LeavesTool);
    return done;
}

const ScriptCommands commands = {drawing_mode_command};

void record_mode(int16_t mode)
{
    record_settings(choosing, settings_of(mode));
}

} // namespace

void record_drawing_mode(const canvas& document)
{
    record_mode(int16_t(frisket_draw_mode(document)));
}

void set_and_record_frisket_draw_mode(int mode)
{
    canvas* const document = current_document();
    // Without a selection there is nothing to stay inside or outside of: the brush would paint nowhere.
    if (mode < 0 || mode > 2 || (mode != 0 && !picture_has_selection(document)))
        return;
    set_frisket_draw_mode(*document, mode);
    document->path_mode_rests = false;
    if (mode != 0 && document->view)
        set_marquee_visible(document->view, true);
    record_mode(int16_t(mode));
}
