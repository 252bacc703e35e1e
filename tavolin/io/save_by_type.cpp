#include "tavolin/io/save_by_type.h"

#include "riplib/tile_manager.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/files/file_paths.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/vector_output.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/lost_pixels.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_types.h"
#include "tavolin/io/kept_parts.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/native/unfinished_files.h"
#include "tavolin/io/output_file.h"

#include <optional>

namespace
{

bool user_agrees(const char* question)
{
    return message_box_by_key(question, MessageBoxType::OkCancel) == 1;
}

int count_visible_layers(canvas& document)
{
    int count = 0;
    for (const cruiser& object : list_members<cruiser>(document.members))
        count += !object.IsHidden();
    return count;
}

// Whether the user accepts what the file will not keep.
bool may_lose_what_type_lacks(canvas& document, file_type_id type, bool keep_alpha)
{
    if (type_keeps_layers(type))
        return true;
    if (!list_is_empty(&document.members)) {
        const bool is_png = type == file_type_id::png;
        if ((!is_png || !keep_alpha) && !paints_from_photographs()) {
            if (!user_agrees("Str#|1_336"))
                return false;
        } else if (count_visible_layers(document) > 1 && !user_agrees("Str#|400_245"))
            return false;
    }
    return document.guides.IsEmpty() || user_agrees("Str#|1_542");
}

// Whether the file that is about to be replaced is the one that was opened only in part.
bool would_lose_more_than_shown(canvas& document)
{
    const DocumentSaveFormat& format = save_format_of(document);
    const TNxStringUTF8 path = document.GetFilePath();
    return format.file_holds_more && format.file.IsAt(path.GetUTF8()) && file_path_exists(path);
}

// What was lost for want of memory and disk must not go from a good file, too.
bool may_lose_pixels(canvas& document, bool may_ask)
{
    const TNxStringUTF8 path = document.GetFilePath();
    if (file_path_exists(path)) {
        if (!may_ask)
            tell_file_problem(L"Pixels are missing", path);
        else if (ask_about_file(L"Replace by incomplete picture", path))
            return true;
        return false;
    }
    tell_file_problem(L"Saved without missing pixels", path);
    return true;
}

} // namespace

SaveResult save_document_by_type(canvas* document, const SaveRequest& request)
{
    if (!document)
        return SaveResult::NotStored;
    const DocumentTypeRow& format = document_type_row(save_format_of(*document).format);
    if (!format.write)
        return SaveResult::NotStored;
    if (document_of_movie_file(document->GetFilePath())) { // its frames would be gone
        tell_file_problem(L"Movie is open", document->file_name);
        return SaveResult::Declined;
    }
    const bool may_ask = request.ask && request.with_resources;
    if (may_ask && !may_lose_what_type_lacks(*document, format.type, request.keep_alpha))
        return SaveResult::Declined;
    const TNxStringUTF8 path = document->GetFilePath();
    if (may_ask && !request.replace && save_format_of(*document).file.WasChangedByOthers(path.GetUTF8()) &&
        !ask_about_file(L"File was changed by others", path))
        return SaveResult::Declined;
    if (may_ask && !request.replace && would_lose_more_than_shown(*document) &&
        !ask_about_file(L"File holds more", path))
        return SaveResult::Declined;

    const BusyCursor busy;
    const uint32_t failures = ITileManager::instance().GetFailures();
    const auto expected = int64_t(format.bytes_per_pixel * document->height * document->width);
    const auto file = OutputFile::Create(path, expected);
    if (!file)
        return SaveResult::NotStored;
    DocumentWriteOptions options;
    options.keep_alpha = request.keep_alpha;
    options.with_resources = request.with_resources;
    options.ask = may_ask;
    options.own_name = document->file_name;
    std::optional<RenderedShapes> rendered;
    if (!type_keeps_layers(format.type))
        rendered.emplace(*document);
    const SaveResult result = format.write(file->stream(), *document, options);
    rendered.reset();
    if (result != SaveResult::Saved)
        return result;
    if (ITileManager::instance().GetFailures() != failures || has_lost_pixels(*document)) {
        if (!may_lose_pixels(*document, may_ask))
            return SaveResult::NotStored;
        forget_lost_pixels(*document);
    }
    if (!file->Commit(request.keep_backup && format.type != file_type_id::eps)) {
        show_alert_message(message_not_saved);
        return SaveResult::NotStored;
    }
    if (format.type == file_type_id::riff)
        remove_unfinished_files(path.GetUTF8());
    if (may_ask && format.type == file_type_id::photoshop && save_format_of(*document).lacks_paint)
        tell_file_problem(L"Saved as it looks", path);
    document->follow_last_format = false;
    save_format_of(*document).file = KnownFile(path.GetUTF8());
    save_format_of(*document).file_holds_more = false;
    return SaveResult::Saved;
}
