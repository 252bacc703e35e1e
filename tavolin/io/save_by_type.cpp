#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/cloning/photo_painting.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/vector_output.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/io/document_saving.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/file_messages.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/output_file.h"
#include "tavolin/io/save_format.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr int16_t message_no_room = 20;
constexpr int16_t failed = -1;
constexpr int16_t declined = -2;

struct document_writer_row {
    file_type_id type;
    decltype(&write_riff_document) write;
    double bytes_per_pixel; // that the file may take; 0: any
    bool keeps_layers;      // and guides
};

constexpr document_writer_row writers[] = {
    {file_type_id::riff, write_riff_document, 1, true},    {file_type_id::tiff, write_tiff_document, 3.06, false},
    {file_type_id::png, write_png_document, 2, false},     {file_type_id::photoshop, write_psd_document, 4, true},
    {file_type_id::bmp, write_bmp_document, 3, false},     {file_type_id::pcx, write_pcx_document, 3, false},
    {file_type_id::targa, write_targa_document, 4, false}, {file_type_id::gif, write_gif_document, 1, false},
    {file_type_id::jpeg, write_jpeg_document, 0, false},   {file_type_id::eps, write_eps_document, 0, false},
    {file_type_id::pict, write_pict_document, 3, false},
};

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
bool may_lose_what_type_lacks(canvas& document, const document_writer_row& writer, bool keep_alpha)
{
    if (!writer.keeps_layers && !list_is_empty(&document.members)) {
        const bool is_png = writer.type == file_type_id::png;
        if ((!is_png || !keep_alpha) && !paints_from_photographs()) {
            if (!user_agrees("Str#|1_336"))
                return false;
        } else if (count_visible_layers(document) > 1 && !user_agrees("Str#|400_245"))
            return false;
    }
    return writer.keeps_layers || document.guides.IsEmpty() || user_agrees("Str#|1_542");
}

} // namespace

bool save_format_keeps_all(canvas& document)
{
    const auto* writer = std::ranges::find(writers, save_format_of(document).format, &document_writer_row::type);
    return writer != std::end(writers) &&
           (writer->keeps_layers || (list_is_empty(&document.members) && document.guides.IsEmpty()));
}

int16_t save_document_by_type(canvas* document, const save_request& request)
{
    if (!document)
        return failed;
    const auto* writer = std::ranges::find(writers, save_format_of(*document).format, &document_writer_row::type);
    if (writer == std::end(writers))
        return failed;
    if (document_of_movie_file(document->GetFilePath())) { // its frames would be gone
        tell_file_problem(L"Movie is open", document->file_name);
        return declined;
    }
    const bool may_ask = request.ask && request.with_resources;
    if (may_ask && !may_lose_what_type_lacks(*document, *writer, request.keep_alpha))
        return declined;

    const busy_cursor busy;
    const auto expected = int64_t(writer->bytes_per_pixel * document->height * document->width);
    const auto file = output_file::Create(document->GetFilePath(), expected);
    if (!file)
        return failed;
    document_write_options options;
    options.keep_alpha = request.keep_alpha;
    options.with_resources = request.with_resources;
    options.ask = may_ask;
    options.own_name = document->file_name;
    std::optional<RenderedShapes> rendered;
    if (!writer->keeps_layers)
        rendered.emplace(*document);
    const int16_t result = writer->write(file->stream(), *document, options);
    rendered.reset();
    if (result != 0)
        return result;
    if (!file->Commit(request.keep_backup && writer->type != file_type_id::eps)) {
        show_alert_message(message_no_room);
        return failed;
    }
    document->follow_last_format = false;
    return 0;
}
