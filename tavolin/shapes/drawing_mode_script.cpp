#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/selection.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/scripted_work.h"

namespace
{

constexpr uint16_t drawing_mode_opcode = 28;
constexpr int32_t record_length = 10;

bool drawing_mode_command(const ScriptCall& call)
{
    int16_t mode = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("frisket_draw_mode", drawing_mode_command);
        register_script_opcode(drawing_mode_opcode, drawing_mode_command, ScriptNeeds::Picture);
        set_script_opcode_flags(drawing_mode_opcode, ScriptAttributes::LeavesTool);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadShort("", mode, 0, 2) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {drawing_mode_opcode, 0, record_length});
        session_put_short(*call.session, mode);
        return true;
    case ScriptMode::PrintText:
        return session_get_short(*call.session, mode) && script_print_name_int("frisket_draw_mode", mode);
    case ScriptMode::PlayBack:
        if (!session_get_short(*call.session, mode))
            return false;
        set_and_record_frisket_draw_mode(mode);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {drawing_mode_command};

void record_mode(int mode)
{
    record_script_header({drawing_mode_opcode, 0, record_length});
    record_script_short(int16_t(mode));
}

} // namespace

void record_drawing_mode(const canvas& document)
{
    record_mode(!document.path_mode ? 0 : document.path_mode_alt ? 2 : 1);
}

void set_and_record_frisket_draw_mode(int mode)
{
    // Without a selection there is nothing to stay inside or outside of: the brush would paint nowhere.
    if (mode < 0 || mode > 2 || (mode != 0 && !picture_has_selection(current_document())))
        return;
    canvas* const document = current_document();
    set_frisket_draw_mode(*document, mode);
    if (mode != 0 && document->view)
        set_marquee_visible(document->view, true);
    record_mode(mode);
}
