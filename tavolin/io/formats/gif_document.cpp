#include "riplib/picture_database.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/files/gif_options.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/colour/colour_histogram.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/document/selection.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/gif_codec.h"
#include "tavolin/io/formats/gif_dialogs.h"
#include "tavolin/io/formats/image_maps.h"
#include "tavolin/io/formats/indexed_document.h"
#include "tavolin/io/formats/reading.h"
#include "tavolin/io/formats/shown_rows.h"
#include "tavolin/selection/stored_selection.h"

#include <algorithm>
#include <ostream>

namespace
{

constexpr int16_t title_saving = 405;
constexpr int16_t title_opening = 406;
constexpr int16_t message_no_gif = 408;
constexpr int16_t message_unknown_version = 409;
constexpr int16_t message_damaged = 410;
constexpr uint32_t mask_byte = 0xFF000000;

// What is transparent in the file is not selected in the document.
std::array<uint32_t, 256> pixels_of_indices(const GifReader& reader, bool alpha_zero)
{
    std::array<uint32_t, 256> pixels = reader.palette();
    const std::optional<uint8_t> transparent = reader.transparent_index();
    if (transparent)
        pixels[*transparent] |= mask_byte;
    else if (!alpha_zero)
        std::ranges::for_each(pixels, [](uint32_t& pixel) { pixel |= mask_byte; });
    return pixels;
}

GifReader::Row read_rows(GifReader& reader, canvas& document, const std::array<uint32_t, 256>& colours)
{
    DocumentProgress progress(title_opening, reader.height());
    std::vector<uint8_t> indices(size_t(reader.width()));
    std::vector<uint32_t> pixels(indices.size());
    for (const int v : gif_row_order(reader.height(), reader.interlaced())) {
        if (const GifReader::Row result = reader.ReadRow(indices); result != GifReader::Row::read)
            return result;
        std::ranges::transform(indices, pixels.begin(), [&](uint8_t index) { return colours[index]; });
        document.pixels->pb_put(v, 0, document.width, pixels.data());
        progress.Advance();
    }
    return GifReader::Row::read;
}

} // namespace

canvas* read_gif_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    const auto refuse = [&](int16_t problem) -> canvas* {
        if (options.report)
            show_alert_message(problem);
        return nullptr;
    };
    GifReader reader(stream);
    const GifReader::State state = reader.Open();
    if (state != GifReader::State::sound)
        return refuse(state == GifReader::State::no_gif ? message_no_gif : message_unknown_version);
    canvas* const document = new_document_for_picture(reader.height(), reader.width(), path, options.report);
    if (!document)
        return nullptr;
    const GifReader::Row result = read_rows(reader, *document, pixels_of_indices(reader, options.alpha_zero));
    if (result == GifReader::Row::damaged) {
        release_cruiser(document);
        return refuse(message_damaged);
    }
    if (result == GifReader::Row::missing && options.report)
        tell_file_problem(L"File is incomplete", path);
    if (reader.transparent_index())
        take_stored_mask(*document);
    save_format_of(*document).came_see_through = reader.transparent_index().has_value();
    save_format_of(*document).file_holds_more = reader.HasFurtherPicture();
    document->resolution = 72;
    document->resolution_unit = 1;
    return document;
}

SaveResult write_gif_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options)
{
    std::optional<GifExportOptions>& remembered = save_format_of(document).gif;
    GifExportOptions chosen = remembered.value_or(gif_options());
    if (!remembered)
        chosen.transparent |= save_format_of(document).came_see_through;
    if (options.ask && !remembered) {
        if (!gif_options_dialog(document, chosen))
            return SaveResult::Cancelled;
        remembered = gif_options() = chosen;
    }
    chosen.transparent = chosen.transparent && picture_has_selection(&document);

    DocumentProgress progress(title_saving, 2 * document.height);
    const IndexedPalette palette = choose_indexed_palette(chosen, [&](ColourHistogram& seen) {
        ShownRows rows(document, progress);
        for (int v = 0; v < document.height; v++)
            seen.Add(rows.Row(v));
    });
    const auto width = size_t(document.width);
    std::vector<uint8_t> indices(width * size_t(document.height));
    ShownRows rows(document, progress);
    IndexedRows mapping(palette, chosen, document.width);
    for (int v = 0; v < document.height; v++)
        mapping.MapRow(rows.Row(v), &indices[size_t(v) * width]);

    GifForm form;
    form.width = document.width;
    form.height = document.height;
    form.bits = palette.bits;
    form.interlaced = chosen.interlaced;
    form.transparent = chosen.transparent;
    GifWriter writer(stream, form);
    writer.Begin(palette.colours);
    writer.WritePicture(indices);
    writer.Finish();
    if (stream.flush())
        return write_image_maps(document, options.own_name, chosen_image_maps());
    show_alert_message(message_not_saved);
    return SaveResult::Failed;
}
