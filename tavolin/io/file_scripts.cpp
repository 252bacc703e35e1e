#include "tavolin/io/file_scripts.h"

#include "tavolin/base/files/eps_options.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/files/file_paths.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_identity.h"
#include "tavolin/io/document_opening.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/jpeg_options.h"
#include "tavolin/io/save_by_type.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/path_conversion.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <span>

namespace
{

constexpr uint16_t open_opcode = 55, close_opcode = 57, save_opcode = 140, save_as_opcode = 141,
                   save_as_eps_opcode = 171, revert_opcode = 230;
constexpr size_t longest_path = 255; // bytes; a record holds no more, and half a path is another one

// A name without a folder lies among the user's documents, and a native one needs no extension.
TNxStringUTF8 full_path(const std::string& recorded)
{
    TNxStringUTF8 path =
        recorded.find('/') == std::string::npos ? make_new_document_path(recorded) : TNxStringUTF8(recorded);
    if (recorded.find('.', recorded.rfind('/') + 1) == std::string::npos)
        path += file_format_extension(file_type_id::riff);
    return path;
}

// --- daubery5_open convert_paths N "PATH", formerly open "PATH"

struct OpenRecord {
    int16_t convert_paths = 0;
    std::string path;

    ScriptRecordHeader Header() const { return {open_opcode, 1, 10 + pstring_size(path)}; }

    bool Read(const ScriptCall& call)
    {
        return (!(call.header.word2 & 1) || session_get_short(*call.session, convert_paths)) &&
               session_get_text(*call.session, path);
    }
};

// Opening a file that is open already only brings it to the front.
bool is_current_file(const TNxStringUTF8& path)
{
    const canvas* const document = current_document();
    std::error_code error;
    return document && std::filesystem::equivalent(document->GetFilePath().GetUTF8(), path.GetUTF8(), error);
}

bool play_open(const OpenRecord& record)
{
    stored_paths_answer() = PathsAnswer(record.convert_paths);
    DocumentOpening opening;
    opening.path = full_path(record.path);
    opening.reading.use_stored_paths_answer = true;
    if (!open_and_show_document(opening) && !is_current_file(opening.path))
        return false;
    record_open(opening.path);
    return true;
}

bool script_open(const ScriptCall& call)
{
    OpenRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique("daubery5_open", script_open, true);
        register_script_keyword_unique("open", script_open, false);
        register_script_opcode(open_opcode, script_open, ScriptNeeds::Nothing);
        set_script_opcode_flags(open_opcode, ScriptAttributes::SwitchesPicture | ScriptAttributes::FindsPicture);
        return true;
    case ScriptMode::ParseText:
        if ((call.first_mark && !call.text->ReadShort("convert_paths", record.convert_paths, 0, 2)) ||
            !call.text->ReadName(record.path) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, record.Header());
        session_put_short(*call.session, record.convert_paths);
        session_put_text(*call.session, record.path);
        return true;
    case ScriptMode::PrintText:
        return record.Read(call) &&
               script_print_line("daubery5_open convert_paths " + std::to_string(record.convert_paths) + ' ' +
                                 script_quoted(record.path));
    case ScriptMode::PlayBack:
        if (!record.Read(call) || !play_open(record))
            return false;
        call.node->missing_picture.reset(); // also when this one was in front already
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- save_as "PATH" type N flags N; save_as_eps also tells how the files are made: flags2 N spot_type N

struct SaveAsRecord {
    enum : int16_t { keep_alpha = 1, uncompressed = 2 };

    std::string path{};
    int16_t type = 0; // file_type_id
    int16_t flags = 0;
    bool is_eps = false;
    int16_t eps_flags = 0;
    int16_t spot_type = 0;

    struct Number {
        const char* word;
        int16_t SaveAsRecord::*value;
    };
    static constexpr Number numbers[] = {{"type", &SaveAsRecord::type},
                                         {"flags", &SaveAsRecord::flags},
                                         {"flags2", &SaveAsRecord::eps_flags},
                                         {"spot_type", &SaveAsRecord::spot_type}};
    std::span<const Number> Numbers() const { return std::span(numbers).first(is_eps ? 4 : 2); }

    ScriptRecordHeader Header() const
    {
        return {is_eps ? save_as_eps_opcode : save_as_opcode, 0,
                int32_t(8 + 2 * Numbers().size()) + pstring_size(path)};
    }

    bool Read(ScriptSession& session)
    {
        return session_get_text(session, path) && std::ranges::all_of(Numbers(), [&](const Number& number) {
                   return session_get_short(session, this->*number.value);
               });
    }

    bool Parse(const ScriptCall& call)
    {
        constexpr int16_t most = INT16_MAX;
        return call.text->ReadName(path) &&
               std::ranges::all_of(Numbers(),
                                   [&](const Number& number) {
                                       return call.text->ReadShort(number.word, this->*number.value, -most, most);
                                   }) &&
               call.text->ExpectEnd();
    }

    bool Print() const
    {
        std::string line = (is_eps ? "save_as_eps " : "save_as ") + script_quoted(path);
        for (const Number& number : Numbers())
            line += ' ' + std::string(number.word) + ' ' + std::to_string(this->*number.value);
        return script_print_line(line);
    }
};

// A script may come from anybody: what it finds is the painter's, who is asked once for each file.
bool may_replace_file(ScriptPlaybackNode* node, const TNxStringUTF8& path)
{
    const auto ask = [&] { return !file_path_exists(path) || ask_about_file(L"Script replaces file", path); };
    if (!node)
        return ask();
    const auto known = node->may_replace.find(path.GetUTF8());
    if (known != node->may_replace.end())
        return known->second;
    return node->may_replace.emplace(path.GetUTF8(), ask()).first->second;
}

// False ends the script, which would go on with another file than it thinks.
bool play_save_as(const SaveAsRecord& record, ScriptPlaybackNode* node)
{
    canvas& document = *current_document();
    const TNxStringUTF8 path = full_path(record.path);
    if (file_format_from_ostype(type_of_file_name(path)) != file_type_id(record.type)) {
        tell_file_problem(L"Script gives wrong type", path);
        return false;
    }
    if (!may_replace_file(node, path)) {
        request_playback_stop(); // who has just refused need not be told that it ends
        return false;
    }
    std::optional<FormerIdentity> former(document);
    const bool keep_alpha = record.flags & SaveAsRecord::keep_alpha;
    document.SetFilePath(path);
    DocumentSaveFormat& format = save_format_of(document);
    format.SetType(file_type_id(record.type));
    format.keep_alpha = keep_alpha;
    document.uncompressed = record.flags & SaveAsRecord::uncompressed;
    document.from_file = true;
    if (record.is_eps) {
        eps_options().TakeFlags(record.eps_flags);
        eps_options().spot_type = record.spot_type;
    }
    format.gif = gif_options(); // the script's next "save" asks for none either
    format.jpeg = jpeg_options();
    format.eps = eps_options();
    const bool saved =
        save_document_by_type(&document, {.keep_alpha = keep_alpha, .keep_backup = backup_on_save(), .ask = false}) ==
        SaveResult::Saved;
    if (saved)
        record_save_as(document, keep_alpha);
    former->returns = !saved || document.frame_of; // a movie stays one when a frame of it was saved
    former.reset();
    if (saved && !document.frame_of)
        document_was_saved(document);
    update_last_effect_items();
    return saved;
}

void set_eps_options(const EpsExportOptions& options)
{
    eps_options() = options;
}

const KeptWhilePlaying<eps_options, set_eps_options> painters_options;

bool run_save_as(const ScriptCall& call, SaveAsRecord record)
{
    switch (call.mode) {
    case ScriptMode::ParseText:
        if (!record.Parse(call))
            return false;
        session_put_header(*call.session, record.Header());
        session_put_text(*call.session, record.path);
        for (const SaveAsRecord::Number& number : record.Numbers())
            session_put_short(*call.session, record.*number.value);
        return true;
    case ScriptMode::PrintText:
        return record.Read(*call.session) && record.Print();
    case ScriptMode::PlayBack:
        return record.Read(*call.session) && play_save_as(record, call.node);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    default:
        return false;
    }
}

bool script_save_as(const ScriptCall& call)
{
    if (call.mode != ScriptMode::Register)
        return run_save_as(call, {});
    register_script_keyword("save_as", script_save_as);
    register_script_opcode(save_as_opcode, script_save_as, ScriptNeeds::Picture);
    return true;
}

bool save_as_eps_script_proc(const ScriptCall& call)
{
    if (call.mode != ScriptMode::Register)
        return run_save_as(call, {.is_eps = true});
    register_script_keyword("save_as_eps", save_as_eps_script_proc);
    register_script_opcode(save_as_eps_opcode, save_as_eps_script_proc, ScriptNeeds::Picture);
    return true;
}

// --- Those without values

// What a script has opened is a file that it found, too.
bool may_save_again(const ScriptCall& call)
{
    const canvas* const document = current_document();
    return !document || !document->from_file || document->frame_of ||
           may_replace_file(call.node, document->GetFilePath());
}

bool script_save(const ScriptCall& call)
{
    if (call.mode == ScriptMode::PlayBack && !may_save_again(call))
        return true; // the picture stays unsaved
    return run_bare_script_command(call, {"save", save_opcode, ScriptNeeds::Picture}, script_save, [] {
        canvas* const document = current_document();
        if (save_document(document))
            document_was_saved(*document);
        update_last_effect_items();
    });
}

bool script_revert(const ScriptCall& call)
{
    return run_bare_script_command(call, {"revert", revert_opcode, ScriptNeeds::Picture}, script_revert,
                                   [] { revert_to_saved(); });
}

bool script_close(const ScriptCall& call)
{
    return run_bare_script_command(call, {"close", close_opcode, ScriptNeeds::Picture}, script_close, [] {
        if (!current_playback()->missing_picture) // else another one would go
            close_front_document();
    });
}

const ScriptCommands commands = {script_open,   script_save, script_save_as, save_as_eps_script_proc,
                                 script_revert, script_close};

} // namespace

void record_open(const TNxStringUTF8& path)
{
    const OpenRecord record = {int16_t(stored_paths_answer()), path.GetUTF8()};
    if (record.path.size() > longest_path)
        return;
    record_script_header(record.Header());
    record_script_short(record.convert_paths);
    record_script_text(record.path);
}

void record_save()
{
    record_script_opcode(save_opcode);
}

void record_revert()
{
    record_script_opcode(revert_opcode);
}

void record_save_as(canvas& document, bool keep_alpha)
{
    SaveAsRecord record = {.path = document.GetFilePath().GetUTF8(), .type = int16_t(save_format_of(document).format)};
    record.flags =
        int16_t((keep_alpha ? SaveAsRecord::keep_alpha : 0) | (document.uncompressed ? SaveAsRecord::uncompressed : 0));
    record.is_eps = save_format_of(document).format == file_type_id::eps;
    record.eps_flags = eps_options().Flags();
    record.spot_type = eps_options().spot_type;
    if (record.path.size() > longest_path)
        return;
    record_script_header(record.Header());
    record_script_text(record.path);
    for (const SaveAsRecord::Number& number : record.Numbers())
        record_script_short(record.*number.value);
}
