#include "tavolin/base/files/file_types.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/upcalls/document_windows.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/missing_parts.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/command_scope.h"

// Choosing a source image, by the painter or a script.

namespace
{

// What works on a picture that is missing is left out.
template <class Work>
bool play_on_picture(const Work& work)
{
    if (leave_out_for_missing_picture())
        return true;
    const AgreedCommand scope;
    if (scope)
        work();
    return bool(scope);
}

constexpr uint16_t painting_control = 255;

bool painting_command(const ScriptCall& call)
{
    int16_t unused = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("use_open_image", painting_command);
        register_script_control(painting_control, painting_command, false);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ExpectEnd())
            return false;
        session_put_control_short(*call.session, painting_control, 0);
        return true;
    case ScriptMode::PrintText:
        return session_get_short(*call.session, unused) && script_print_line("use_open_image");
    case ScriptMode::PlayBack:
        return session_get_short(*call.session, unused) && play_on_picture(use_open_image);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- source_image "PATH" opened N: of the current picture; or opened, to become a painting of itself

constexpr BroughtCommand source_record = {"source_image", 252, "opened"};

void record_source(const std::string& path, bool opened)
{
    carry_file(path);
    record_with([&](ScriptSession& session) { put_brought(session, source_record, path, opened); });
}

DocumentOpening opening_of(const std::string& path)
{
    DocumentOpening request;
    request.path = path;
    request.contents = brought_file(path);
    request.add_recent = false;
    return request;
}

OwnedCruiser<canvas> read_source_image(canvas& document, const std::string& path, bool report)
{
    DocumentOpening request = opening_of(path);
    request.reading.place_in = &document;
    request.reading.report = report;
    return OwnedCruiser<canvas>(open_document_dialog(request));
}

bool take_source_image(canvas& document, canvas& source, const std::string& path)
{
    {
        const ScriptRecordingPause one_record;
        if (!add_source_image_layer(document, source))
            return false;
    }
    record_source(path, false);
    return true;
}

// An empty one stands in for a file that is missing, since what follows counts steps.
void play_source_image(const std::string& path)
{
    canvas* const document = current_document();
    if (!document)
        return;
    OwnedCruiser<canvas> source = read_source_image(*document, path, false);
    if (!source) {
        note_missing_layer(path);
        source.reset(new_document(document->height, document->width, {}, document->paper_color & 0xFFFFFF, true));
    }
    if (source)
        take_source_image(*document, *source, path);
}

bool paint_from_file(const DocumentOpening& request, const std::string& path)
{
    {
        const ScriptRecordingPause one_record;
        if (!open_and_show_document(request))
            return false;
        use_open_image();
    }
    record_source(path, true);
    record_picture_name();
    return true;
}

void play_painting_from_file(const std::string& path, ScriptPlaybackNode& node)
{
    DocumentOpening request = opening_of(path);
    request.library_item = true; // the painter may have it open, and keeps it
    request.reading.report = false;
    const bool is_open = paint_from_file(request, path);
    node.works_in_front = false;
    node.missing_picture = is_open ? std::nullopt : std::optional(path);
    if (is_open)
        node.document = current_document();
}

bool source_command(const ScriptCall& call)
{
    return run_brought_command(call, source_record, source_command, [&](const std::string& path, bool opened) {
        if (path.empty())
            return false;
        if (!opened)
            return play_on_picture([&] { play_source_image(path); });
        if (call.node->mode == PlaybackMode::MovieFrames) // which would be left
            return false;
        play_painting_from_file(path, *call.node);
        return true;
    });
}

const ScriptCommands commands = {painting_command, source_command};

} // namespace

void record_painting_from_photo()
{
    record_control_short(painting_control, 0);
}

void select_source_image()
{
    const TNxStringUTF8 path = choose_document_file(StringTable::Instance().Lookup(L"General", L"Select Source Image"));
    if (path.Length() == 0)
        return;
    canvas* const document = current_document();
    if (!document) {
        DocumentOpening request;
        request.path = path;
        paint_from_file(request, path.GetUTF8());
        return;
    }
    if (const OwnedCruiser<canvas> source = read_source_image(*document, path.GetUTF8(), true)) {
        colours_of(*source).AdaptTarget(*document);
        take_source_image(*document, *source, path.GetUTF8());
    }
}

void use_open_image()
{
    if (canvas* const document = current_document(); document && !refuse_any_lock(*document))
        make_painting_from_photo(*document);
}
