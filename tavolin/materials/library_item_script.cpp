#include "tavolin/materials/library_item_script.h"

#include "platform/toolbox/fixed.h"
#include "tavolin/materials/carried_items.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"

#include <algorithm>

namespace
{

ScriptRecordHeader header_of(const LibraryItemCommand& command, const LibraryItemNames& names)
{
    return {command.opcode, 0, 8 + pstring_size(names.library) + pstring_size(names.item)};
}

} // namespace

bool run_library_item_command(const ScriptCall& call, const LibraryItemCommand& command, ScriptCommandProc proc,
                              const std::function<bool(const LibraryItemNames& names)>& play_back)
{
    LibraryItemNames names;
    const auto read = [&] {
        return session_get_text(*call.session, names.library) && session_get_text(*call.session, names.item);
    };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc, ScriptNeeds::Nothing);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(names.library) || !call.text->ReadName(names.item) || !call.text->ExpectEnd())
            return false;
        session_put_library_item(*call.session, command, names);
        return true;
    case ScriptMode::PrintText:
        return read() && script_print_line(std::string(command.keyword) + ' ' + script_quoted(names.library) + ' ' +
                                           script_quoted(names.item));
    case ScriptMode::PlayBack:
        if (!read())
            return false;
        names.item = name_in_library(command, names);
        return play_back(names);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

void record_library_item(const LibraryItemCommand& command, const LibraryItemNames& names)
{
    if (!is_script_recording())
        return;
    record_script_header(header_of(command, names));
    record_script_text(names.library);
    record_script_text(names.item);
}

void session_put_library_item(ScriptSession& session, const LibraryItemCommand& command, const LibraryItemNames& names)
{
    session_put_header(session, header_of(command, names));
    session_put_text(session, names.library);
    session_put_text(session, names.item);
}

bool run_library_body_command(const ScriptCall& call, const LibraryItemCommand& command, ScriptCommandProc proc,
                              const PlayLibraryBody& play_back)
{
    return run_body_script_command(call, body_command_of(command), proc, [&](const ScriptBody& body) {
        return play_back({body.names[0], body.names[1]}, body.bytes);
    });
}

void record_library_body(const LibraryItemCommand& command, const LibraryItemNames& names,
                         const std::vector<uint8_t>& body)
{
    record_script_body(body_command_of(command), {{names.library, names.item}, body});
}

bool run_material_scale_command(const ScriptCall& call, const MaterialScaleCommand& command, ScriptCommandProc proc,
                                const std::function<void(Fixed scale)>& play_back)
{
    constexpr Fixed least = 0x4000, greatest = 0x40000;
    int32_t value = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_control(command.control, proc, true);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_value(call, command.control, ControlForm::Percent);
    case ScriptMode::PrintText:
        return session_get_long(*call.session, value) &&
               script_print_control_value(command.keyword, value, ControlForm::Percent);
    case ScriptMode::PlayBack:
        if (!session_get_long(*call.session, value))
            return false;
        if (call.node && call.node->mapping.active)
            value = FixMul(value, call.node->mapping.scale_h);
        play_back(std::clamp(value, least, greatest));
        return true;
    case ScriptMode::Describe:
        script_describe_long(command.keyword, session_tell(*call.session), least, greatest);
        return session_get_long(*call.session, value);
    }
    return false;
}
