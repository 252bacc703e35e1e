#include "riplib/picture_database.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/plain_pictures.h"
#include "tavolin/io/formats/reading.h"
#include "tavolin/io/formats/shown_rows.h"
#include "tavolin/masks/channel_commands.h"

#include <algorithm>
#include <ostream>

// BMP, PCX and Targa files as documents.

namespace
{

constexpr uint32_t mask_byte = 0xFF000000;

bool read_rows(PlainPictureReader& reader, canvas& document, uint32_t mask, int16_t title)
{
    DocumentProgress progress(title, reader.height());
    std::vector<uint32_t> row(size_t(reader.width()));
    for (int stored = 0; stored < reader.height(); stored++) {
        if (!reader.ReadRow(row))
            return false;
        if (!reader.has_alpha())
            std::ranges::for_each(row, [mask](uint32_t& pixel) { pixel |= mask; });
        document.pixels->pb_put(reader.PlaceOfRow(stored), 0, reader.width(), row.data());
        progress.Advance();
    }
    return true;
}

canvas* read_plain_document(std::unique_ptr<PlainPictureReader> reader, const TNxStringUTF8& path,
                            const DocumentReadOptions& options, int16_t title)
{
    if (const int16_t problem = reader->Open()) {
        if (options.report)
            show_alert_message(problem);
        return nullptr;
    }
    canvas* const document = new_document_for_picture(reader->height(), reader->width(), path, options.report);
    if (!document)
        return nullptr;
    if (!read_rows(*reader, *document, options.alpha_zero ? 0 : mask_byte, title) && options.report)
        tell_file_problem(L"File is incomplete", path);
    document->resolution = reader->resolution();
    if (!reader->has_alpha())
        return document;
    if (save_selection_to_new_channel(document))
        return document;
    show_alert_message(message_out_of_memory);
    release_cruiser(document);
    return nullptr;
}

SaveResult write_plain_document(std::ostream& stream, canvas& document, const PlainPictureFormat& format, int16_t title,
                                const mask_channel* alpha = nullptr, const TNxStringUTF8& name = {})
{
    PlainPictureForm form;
    form.width = document.width;
    form.height = document.height;
    form.resolution = document.resolution;
    form.with_alpha = alpha;
    form.name = utf8_to_code_page(name.GetUTF8());
    std::string bytes = format.header(form);
    DocumentProgress progress(title, document.height);
    ShownRows rows(document, progress, alpha);
    for (int i = 0; i < document.height && stream; i++) {
        format.append_row(rows.Row(format.bottom_up ? document.height - 1 - i : i), form, bytes);
        stream.write(bytes.data(), std::streamsize(bytes.size()));
        bytes.clear();
    }
    if (stream.flush())
        return SaveResult::Saved;
    show_alert_message(message_not_saved);
    return SaveResult::Failed;
}

} // namespace

canvas* read_bmp_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    return read_plain_document(read_bmp_picture(stream), path, options, 113);
}

canvas* read_pcx_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    return read_plain_document(read_pcx_picture(stream), path, options, 114);
}

canvas* read_targa_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    return read_plain_document(read_targa_picture(stream), path, options, 115);
}

SaveResult write_bmp_document(std::ostream& stream, canvas& document, const DocumentWriteOptions&)
{
    return write_plain_document(stream, document, bmp_format, 136);
}

SaveResult write_pcx_document(std::ostream& stream, canvas& document, const DocumentWriteOptions&)
{
    return write_plain_document(stream, document, pcx_format, 137);
}

SaveResult write_targa_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options)
{
    const mask_channel* const alpha = options.keep_alpha ? first_alpha_channel(document) : nullptr;
    return write_plain_document(stream, document, targa_format, 138, alpha, options.own_name);
}
