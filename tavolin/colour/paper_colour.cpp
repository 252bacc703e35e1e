#include "tavolin/colour/paper_colour.h"

#include "tavolin/base/binding/click_responder.h"
#include "tavolin/base/binding/source_registry.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/colour/colour_sources.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"

namespace
{

constexpr ScriptRecordHeader record = {294, 0, 12};

void set_paper_color(canvas& document, uint32_t rgb)
{
    document.paper_color = rgb;
    tell_document_changed(document);
    record_script_header(record);
    record_script_long(int32_t(rgb));
}

// In all modes but that in which it is registered.
bool run_colour_command(const ScriptCall& call, const char* keyword, const ScriptRecordHeader& header,
                        void (*play_back)(uint32_t rgb))
{
    uint32_t typed = 0;
    int32_t rgb = 0;
    switch (call.mode) {
    case ScriptMode::ParseText:
        if (!call.text->ReadColour(typed) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, header);
        session_put_long(*call.session, int32_t(typed));
        return true;
    case ScriptMode::PrintText:
        return session_get_long(*call.session, rgb) &&
               script_print_line(keyword + (' ' + script_colour(uint32_t(rgb))));
    case ScriptMode::PlayBack:
        if (!session_get_long(*call.session, rgb))
            return false;
        play_back(uint32_t(rgb) & 0xFFFFFF);
        return true;
    default:
        return session_skip_record(*call.session, call.header);
    }
}

bool paper_color_command(const ScriptCall& call)
{
    constexpr char keyword[] = "set_paper_color";
    if (call.mode != ScriptMode::Register)
        return run_colour_command(call, keyword, record,
                                  [](uint32_t rgb) { set_paper_color(*current_document(), rgb); });
    register_script_keyword(keyword, paper_color_command);
    register_script_opcode(record.opcode, paper_color_command, ScriptNeeds::Picture);
    return true;
}

// --- Of documents to come

constexpr char source_name[] = "current-paper-color";
constexpr ScriptRecordHeader new_paper_record = {control_short_opcode, 249, 12};

void set_new_paper_color(uint32_t rgb)
{
    DataBinding::set_source_value<uint32_t>(source_name, rgb);
}

const KeptWhilePlaying<get_current_paper_color, set_new_paper_color> painters;

bool new_paper_color_command(const ScriptCall& call)
{
    constexpr char keyword[] = "new_paper_color";
    if (call.mode != ScriptMode::Register)
        return run_colour_command(call, keyword, new_paper_record, [](uint32_t rgb) {
            set_new_paper_color(rgb);
            tell_new_paper_color();
        });
    register_script_keyword(keyword, new_paper_color_command);
    register_script_control(new_paper_record.word2, new_paper_color_command, false);
    return true;
}

const ScriptCommands commands = {paper_color_command, new_paper_color_command};

bool choose_paper_color()
{
    auto* const paper = DataBinding::find_source<uint32_t>(source_name);
    uint32_t chosen = 0;
    if (!paper || !pick_color_dialog(paper->GetValue(), chosen) || chosen == paper->GetValue())
        return false;
    paper->SetValue(chosen);
    tell_new_paper_color();
    return true;
}

void change_paper_color(const std::wstring&)
{
    canvas* const document = current_document();
    if (!choose_paper_color() || !document)
        return;
    set_paper_color(*document, get_current_paper_color());
    document->RefreshViewRect(document->bounds);
}

const DataBinding::ClickResponder choice("current-paper-color-click",
                                         [](const std::wstring&) { choose_paper_color(); });
const DataBinding::ClickResponder change("change-paper-color-click", change_paper_color);

} // namespace

void set_paper_color_command(canvas& document)
{
    set_paper_color(document, current_colors().main.rgb);
}

void tell_new_paper_color()
{
    record_script_header(new_paper_record);
    record_script_long(int32_t(get_current_paper_color()));
}
