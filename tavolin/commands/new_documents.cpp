#include "tavolin/commands/new_documents.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/commands/new_document_dialog.h"
#include "tavolin/commands/size_forms.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_session.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/document_windows.h"

namespace
{

constexpr uint32_t white_paper = 0x00FFFFFF;
constexpr char paper_source[] = "current-paper-color";
constexpr int16_t messages = 1; // string list
constexpr int16_t untitled = 6;

constexpr uint16_t new_opcode = 19;
constexpr uint16_t named_new_opcode = 139;
constexpr int32_t new_payload = 26;
constexpr int32_t named_new_payload = 30; // and the name

uint32_t paper_colour()
{
    const auto* source = DataBinding::find_source<uint32_t>(paper_source);
    return source ? source->GetValue() & white_paper : white_paper;
}

bool make_document(const NewDocumentSettings& settings, uint32_t paper, const TNxStringUTF8& name = {})
{
    const NewDocument wanted = {settings.width,
                                settings.height,
                                settings.resolution,
                                settings.width_unit,
                                settings.height_unit,
                                settings.resolution_unit,
                                paper,
                                DocumentKind::Ordinary,
                                name};
    return settings.movie ? new_movie(settings.frame_count, wanted) : open_new_document(wanted);
}

// --- Between sessions

constexpr char width_source[] = "Dialog-FileNew-Width", height_source[] = "Dialog-FileNew-Height",
               resolution_source[] = "Dialog-FileNew-Resolution", unit_source[] = "Dialog-FileNew-DimUnit";

void store_settings(const NewDocumentSettings& settings)
{
    DataBinding::set_source_value(width_source, float(settings.width));
    DataBinding::set_source_value(height_source, float(settings.height));
    DataBinding::set_source_value(resolution_source, float(settings.resolution));
    DataBinding::set_source_value(unit_source, int16_t(settings.width_unit - 1));
}

// What does not fit is left as it is at first.
NewDocumentSettings stored_settings()
{
    NewDocumentSettings settings;
    const auto take = [](const char* source, double least, double most, auto& value) {
        const auto* const stored = DataBinding::find_source<float>(source);
        if (stored && stored->GetValue() >= least && stored->GetValue() <= most)
            value = std::remove_reference_t<decltype(value)>(stored->GetValue());
    };
    take(width_source, 1, max_picture_side, settings.width);
    take(height_source, 1, max_picture_side, settings.height);
    take(resolution_source, 1, 10000, settings.resolution);
    if (const auto* const unit = DataBinding::find_source<int16_t>(unit_source);
        unit && unit->GetValue() >= 0 && unit->GetValue() <= 2)
        settings.width_unit = settings.height_unit = int16_t(unit->GetValue() + 1);
    return settings;
}

// --- Scripts. Records begin alike; those with a name also tell of movies.

void put_settings(ScriptSession& session, const NewDocumentSettings& settings, uint32_t paper)
{
    session_put_short(session, settings.width);
    session_put_short(session, settings.height);
    session_put_double(session, settings.resolution);
    session_put_short(session, settings.width_unit);
    session_put_short(session, settings.height_unit);
    session_put_short(session, settings.resolution_unit);
    session_put_long(session, int32_t(paper));
}

bool get_settings(ScriptSession& session, NewDocumentSettings& settings, uint32_t& paper)
{
    int32_t colour = 0;
    const bool read = session_get_short(session, settings.width) && session_get_short(session, settings.height) &&
                      session_get_double(session, settings.resolution) &&
                      session_get_short(session, settings.width_unit) &&
                      session_get_short(session, settings.height_unit) &&
                      session_get_short(session, settings.resolution_unit) && session_get_long(session, colour);
    paper = uint32_t(colour) & white_paper;
    return read;
}

void record_new_document(const canvas& document)
{
    const NewDocumentSettings& settings = last_new_document();
    const std::string name = std::string(document.file_name).substr(0, 255);
    record_with([&](ScriptSession& session) {
        session_put_header(session, {named_new_opcode, 0, 8 + named_new_payload + pstring_size(name)});
        put_settings(session, settings, paper_colour());
        session_put_short(session, settings.movie);
        session_put_short(session, settings.frame_count);
        session_put_text(session, name);
    });
}

bool read_settings(ScriptTextCursor& text, NewDocumentSettings& settings, uint32_t& paper)
{
    return text.ReadShort("width", settings.width, 1, max_picture_side) &&
           text.ReadShort("height", settings.height, 1, max_picture_side) &&
           text.ReadDouble("resolution", settings.resolution, 1, 10000) &&
           text.ReadShort("width_unit", settings.width_unit, 1, 7) &&
           text.ReadShort("height_unit", settings.height_unit, 1, 7) &&
           text.ReadShort("resolution_unit", settings.resolution_unit, 1, 2) && text.ExpectKeyword("paper_color") &&
           text.ReadColour(paper);
}

std::string settings_text(const NewDocumentSettings& settings, uint32_t paper)
{
    char line[256];
    std::snprintf(line, sizeof line,
                  "width %d height %d resolution %10.5f width_unit %d height_unit %d resolution_unit %d "
                  "paper_color %s",
                  settings.width, settings.height, settings.resolution, settings.width_unit, settings.height_unit,
                  settings.resolution_unit, script_colour(paper).c_str());
    return line;
}

// Records may hold anything.
bool are_usable(const NewDocumentSettings& settings)
{
    return settings.width > 0 && settings.width <= max_picture_side && settings.height > 0 &&
           settings.height <= max_picture_side && settings.resolution >= 0.01 && settings.resolution <= 100000;
}

bool play_new_document(const NewDocumentSettings& settings, uint32_t paper, const TNxStringUTF8& name)
{
    if (!are_usable(settings))
        return false;
    last_new_document() = settings;
    DataBinding::set_source_value<uint32_t>(paper_source, paper);
    if (make_document(settings, paper, name))
        record_new_document(*current_document());
    return true;
}

bool new_script_proc(const ScriptCall& call)
{
    NewDocumentSettings settings;
    uint32_t paper = white_paper;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("new", new_script_proc);
        register_script_opcode(new_opcode, new_script_proc, ScriptNeeds::Nothing);
        set_script_opcode_flags(new_opcode, ScriptAttributes::SwitchesPicture | ScriptAttributes::EndsMapping);
        return true;
    case ScriptMode::ParseText:
        if (!read_settings(*call.text, settings, paper) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {new_opcode, 0, 8 + new_payload});
        put_settings(*call.session, settings, paper);
        return true;
    case ScriptMode::PrintText:
        return get_settings(*call.session, settings, paper) &&
               script_print_line("new " + settings_text(settings, paper));
    case ScriptMode::PlayBack: {
        TNxStringUTF8 name;
        get_ind_string_utf8(name, messages, untitled);
        return get_settings(*call.session, settings, paper) && play_new_document(settings, paper, name);
    }
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

bool get_named_settings(ScriptSession& session, NewDocumentSettings& settings, uint32_t& paper, std::string& name)
{
    int16_t movie = 0;
    if (!get_settings(session, settings, paper) || !session_get_short(session, movie) ||
        !session_get_short(session, settings.frame_count) || !session_get_text(session, name))
        return false;
    settings.movie = movie != 0;
    return true;
}

bool new_3_script_proc(const ScriptCall& call)
{
    NewDocumentSettings settings;
    uint32_t paper = white_paper;
    std::string name;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("new_3", new_3_script_proc);
        register_script_opcode(named_new_opcode, new_3_script_proc, ScriptNeeds::Nothing);
        set_script_opcode_flags(named_new_opcode, ScriptAttributes::SwitchesPicture | ScriptAttributes::EndsMapping);
        return true;
    case ScriptMode::ParseText: {
        int16_t movie = 0;
        if (!call.text->ReadName(name) || !read_settings(*call.text, settings, paper) ||
            !call.text->ReadShort("movie", movie, 0, 1) ||
            !call.text->ReadShort("frames", settings.frame_count, 0, 32767) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {named_new_opcode, 0, 8 + named_new_payload + pstring_size(name)});
        put_settings(*call.session, settings, paper);
        session_put_short(*call.session, movie);
        session_put_short(*call.session, settings.frame_count);
        session_put_text(*call.session, name);
        return true;
    }
    case ScriptMode::PrintText:
        return get_named_settings(*call.session, settings, paper, name) &&
               script_print_line("new_3 " + script_quoted(name) + ' ' + settings_text(settings, paper) + " movie " +
                                 std::to_string(settings.movie) + " frames " + std::to_string(settings.frame_count));
    case ScriptMode::PlayBack:
        return get_named_settings(*call.session, settings, paper, name) &&
               play_new_document(settings, paper, utf8_to_w(name));
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {new_script_proc, new_3_script_proc};

void set_last_new_document(const NewDocumentSettings& settings)
{
    last_new_document() = settings;
}

const KeptWhilePlaying<last_new_document, set_last_new_document> painters;

} // namespace

NewDocumentSettings& last_new_document()
{
    static NewDocumentSettings settings = stored_settings();
    return settings;
}

void new_document_command()
{
    NewDocumentChoice choice = {make_default_document_name(), paper_colour()};
    last_new_document().movie = false;
    const auto ask = feature_enabled("FileNewDialog") ? run_file_new_dialog : ask_for_new_document;
    if (!ask(last_new_document(), choice))
        return;
    DataBinding::set_source_value<uint32_t>(paper_source, choice.paper);
    store_settings(last_new_document());
    if (feature_enabled("SDIApplication") && !close_other_documents(nullptr))
        return;
    if (!make_document(last_new_document(), choice.paper, choice.name))
        return;
    canvas& made = *current_document();
    made.follow_last_format = true;
    record_new_document(made);
}
