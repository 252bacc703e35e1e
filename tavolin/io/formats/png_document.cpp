#include "riplib/picture_database.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/formats/png_codec.h"
#include "tavolin/io/formats/reading.h"

namespace
{

constexpr int16_t progress_titles = 400;
constexpr int16_t title_saving = 243;
constexpr int16_t title_opening = 244;
constexpr float default_resolution = 72;

// False: the file is damaged. Rows that it lacks stay as they are.
bool read_rows(PngReader& reader, picture& target)
{
    const std::vector<PngReader::Pass> passes = reader.passes();
    DocumentProgress progress(title_opening, int64_t(reader.height()) * int64_t(passes.size()), progress_titles);
    const int top = -target.origin_v, left = -target.origin_h;
    std::vector<uint32_t> row(size_t(reader.width()));
    std::vector<uint32_t> part(row.size());
    for (const PngReader::Pass& pass : passes)
        for (int i = 0; i < pass.rows; i++) {
            if (!reader.ReadRow(pass.columns, part.data()))
                return false;
            const int place = top + pass.first_row + i * pass.row_step;
            if (pass.column_step == 1 && pass.row_step == 1)
                row.swap(part);
            else {
                target.pixels->pb_get(place, left, int(row.size()), row.data());
                for (int column = 0; column < pass.columns; column++)
                    row[size_t(pass.first_column + column * pass.column_step)] = part[size_t(column)];
            }
            target.pixels->pb_put(place, left, int(row.size()), row.data());
            progress.Advance();
        }
    return true;
}

} // namespace

canvas* read_png_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    PngReader reader(stream);
    if (!reader.Open()) {
        if (options.report)
            tell_file_problem(L"File could not be opened", path);
        return nullptr;
    }
    canvas* document = new_document_for_picture(reader.height(), reader.width(), path, options.report);
    if (!document)
        return nullptr;
    picture* const target = reader.has_transparency() ? add_clear_layer(*document) : static_cast<picture*>(document);
    if (!target) {
        show_alert_message(message_out_of_memory);
        release_cruiser(document);
        return nullptr;
    }
    if (!read_rows(reader, *target) && options.report)
        tell_file_problem(L"File is incomplete", path);
    save_format_of(*document).file_holds_more = reader.holds_more();
    document->resolution = reader.resolution() > 0 ? reader.resolution() : default_resolution;
    if (!take_embedded_profile(*document, reader.profile(), path, options)) {
        release_cruiser(document);
        return nullptr;
    }
    return document;
}

SaveResult write_png_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options)
{
    const bool keep_transparency = options.keep_alpha && document.flags & cruiser_flag::hidden;
    const std::string profile_name =
        TNxStringUTF8(StringTable::Instance().Lookup(L"Color Management", L"PNG Chunk Name")).GetUTF8();
    DocumentProgress progress(title_saving, document.height, progress_titles);
    PngWriter writer(stream);
    bool written = writer.Begin(document.width, document.height, document.resolution, keep_transparency,
                                profile_to_embed(document), profile_name);
    std::vector<uint32_t> row(size_t(document.width));
    reset_impasto_row_cache();
    for (int v = 0; v < document.height && written; v++) {
        composite_row(&document, v, 0, document.width, row.data(),
                      {.keep_transparency = keep_transparency, .opaque_base = !keep_transparency});
        written = writer.WriteRow(row.data());
        progress.Advance();
    }
    if (written && writer.Finish())
        return SaveResult::Saved;
    show_alert_message(message_not_saved);
    return SaveResult::Failed;
}
