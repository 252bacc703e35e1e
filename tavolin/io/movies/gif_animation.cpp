#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/files/gif_options.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/colour/colour_histogram.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/gif_codec.h"
#include "tavolin/io/formats/gif_dialogs.h"
#include "tavolin/io/formats/indexed_document.h"
#include "tavolin/io/formats/shown_rows.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_exchange.h"
#include "tavolin/io/output_file.h"

#include <optional>

namespace
{

constexpr int16_t title_saving = 405;
constexpr uint32_t white = 0x00FFFFFF;

std::optional<TNxStringUTF8> ask_for_file(canvas& document)
{
    FileChoice choice;
    choice.types = {ostype_of_file_format(file_type_id::gif)};
    choice.title = StringTable::Instance().Lookup(L"SaveOpen Dialog", L"Save Image Title");
    TNxStringUTF8 name = document.file_name;
    name.RemoveExtension();
    choice.name = name;
    if (!choose_file_to_save(choice, dialog_location("Movies")))
        return {};
    return choice.folder + choice.name;
}

// Calls `use` with every row of every frame. False: the file of the movie cannot be read.
template <class Use>
bool for_each_row(movie& source, canvas& frame, DocumentProgress& progress, const Use& use)
{
    for (int i = 0; i < source.FrameCount(); i++) {
        if (!movie_read_frame(&source, i, &frame))
            return false;
        ShownRows rows(frame, progress);
        for (int v = 0; v < frame.height; v++)
            use(v, rows.Row(v));
    }
    return true;
}

} // namespace

bool write_gif_animation(std::ostream& stream, movie& source, const GifExportOptions& options)
{
    const FrameFormat& format = source.frames->Format();
    const OwnedCruiser<canvas> page(new_document(format.height, format.width, "", white, true));
    if (!page)
        return false;
    canvas& frame = *page;
    DocumentProgress progress(title_saving, 2 * int64_t(source.FrameCount()) * frame.height);
    bool good = true;
    const IndexedPalette palette = choose_indexed_palette(options, [&](ColourHistogram& seen) {
        good = for_each_row(source, frame, progress, [&](int, std::span<uint32_t> row) { seen.Add(row); });
    });
    GifForm form;
    form.width = frame.width;
    form.height = frame.height;
    form.bits = palette.bits;
    form.interlaced = options.interlaced;
    form.transparent = options.transparent;
    form.animated = true;
    GifWriter writer(stream, form);
    writer.Begin(palette.colours);
    if (options.loop)
        writer.Loop(options.loop_count);

    const auto width = size_t(frame.width);
    std::vector<uint32_t> pixels(width * size_t(frame.height));
    std::vector<uint8_t> indices(pixels.size());
    good = good && for_each_row(source, frame, progress, [&](int v, std::span<uint32_t> row) {
               std::ranges::copy(row, pixels.begin() + ptrdiff_t(size_t(v) * width));
               if (v < frame.height - 1)
                   return;
               select_all_if_none(pixels);
               IndexedRows mapping(palette, options, frame.width);
               for (size_t start = 0; start < pixels.size(); start += width)
                   mapping.MapRow(std::span(pixels).subspan(start, width), &indices[start]);
               writer.WritePicture(indices, options.timing);
           });
    writer.Finish();
    return good;
}

SaveResult gif_save_animation()
{
    movie* const source = current_movie();
    if (!source || !file_type_enabled(file_type_id::gif))
        return SaveResult::Saved;
    canvas& document = *source->document;
    const std::optional<TNxStringUTF8> path = ask_for_file(document);
    if (!path || !gif_animation_options_dialog(document, gif_options()))
        return SaveResult::Cancelled;
    const auto file = OutputFile::Create(*path);
    if (!file || !movie_store_current_frame(source))
        return SaveResult::Failed;
    if (write_gif_animation(file->stream(), *source, gif_options()) && file->Commit())
        return SaveResult::Saved;
    show_alert_message(message_not_saved);
    return SaveResult::Failed;
}
