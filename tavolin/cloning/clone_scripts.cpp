#include "tavolin/cloning/clone_source.h"
#include "tavolin/document/canvas.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/views/document_windows.h"

#include <algorithm>

// Cloning in scripts: the source, its points, and how they are meant.

namespace
{

// --- set_clone_source "NAME": an open document. Without it the source stays.

constexpr uint16_t source_opcode = 76;

void play_source(const std::string& name)
{
    const std::vector<canvas*> documents = open_documents();
    const auto source = std::ranges::find_if(
        documents, [&](const canvas* document) { return std::string(document->file_name.GetUTF8()) == name; });
    if (source == documents.end())
        return;
    clone_points().clone_source = *source;
    reset_clone_points();
}

bool source_command(const ScriptCall& call)
{
    std::string name;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("set_clone_source", source_command);
        register_script_opcode(source_opcode, source_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(name) || !call.text->ExpectEnd())
            return false;
        session_put_pstring(*call.session, source_opcode, name);
        return true;
    case ScriptMode::PrintText:
        return session_get_text(*call.session, name) && script_print_name("set_clone_source", name);
    case ScriptMode::PlayBack:
        if (!session_get_text(*call.session, name))
            return false;
        play_source(name);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- Points, as clicks set them

constexpr ScriptNumberField point_fields[] = {{"X", ScriptNumber::Short}, {"Y", ScriptNumber::Short}};
constexpr NumberScriptCommand source_point = {"clone_src_add", 277, ScriptNeeds::Picture, point_fields};
constexpr NumberScriptCommand destination_point = {"clone_dest_add", 278, ScriptNeeds::Picture, point_fields};

clone_click click_at(ScriptNumbers place)
{
    return {current_document(), {int16_t(place[1]), int16_t(place[0])}};
}

bool source_point_command(const ScriptCall& call)
{
    return run_number_script_command(call, source_point, source_point_command,
                                     [](ScriptNumbers place) { set_clone_source_at_click(click_at(place)); });
}

bool destination_point_command(const ScriptCall& call)
{
    return run_number_script_command(call, destination_point, destination_point_command,
                                     [](ScriptNumbers place) { set_clone_destination_at_click(click_at(place)); });
}

// --- Choices

struct CloneChoice {
    const char* keyword;
    uint16_t control;
    void (*set)(int16_t value);
};
constexpr CloneChoice choices[] = {
    {"clone_type", 78, [](int16_t type) { set_clone_type(uint8_t(std::clamp<int16_t>(type, 0, 8)), false, true); }},
    {"obey_source_selection", 79, [](int16_t on) { set_obey_source_selection(on != 0); }},
    {"copy_source_selection", 80, [](int16_t on) { set_copy_source_selection(on != 0); }},
    {"4_pt_tiling", 81, [](int16_t on) { set_four_point_tiling(on != 0); }},
};

template <size_t row>
bool choice_command(const ScriptCall& call)
{
    constexpr const CloneChoice& choice = choices[row];
    int16_t value = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(choice.keyword, choice_command<row>);
        register_script_control(choice.control, choice_command<row>, false);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_short(call, choice.control);
    case ScriptMode::PrintText:
        return session_get_short(*call.session, value) && script_print_name_int(choice.keyword, value);
    case ScriptMode::PlayBack:
        if (!session_get_short(*call.session, value))
            return false;
        choice.set(value);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {source_command,    source_point_command, destination_point_command, choice_command<0>,
                                 choice_command<1>, choice_command<2>,    choice_command<3>};

} // namespace
