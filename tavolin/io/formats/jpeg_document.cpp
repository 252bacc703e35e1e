#include "platform/drawing/jpeg_codec.h"
#include "platform/drawing/upright_rows.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/save_format.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/formats/image_maps.h"
#include "tavolin/io/formats/jpeg_options.h"
#include "tavolin/io/formats/reading.h"
#include "tavolin/io/formats/shown_rows.h"

#include <algorithm>

namespace
{

constexpr int16_t title_saving = 443;
constexpr int16_t title_opening = 444;
constexpr uint32_t mask_byte = 0xFF000000;

bool read_rows(JpegReader& reader, UprightRows& rows, uint32_t mask)
{
    DocumentProgress progress(title_opening, reader.height());
    std::vector<uint32_t> row(size_t(reader.width()));
    for (int v = 0; v < reader.height(); v++) {
        if (!reader.ReadRow(row.data()))
            return false;
        std::ranges::for_each(row, [mask](uint32_t& pixel) { pixel |= mask; });
        rows.Add(row);
        progress.Advance();
    }
    return true;
}

bool write_rows(std::ostream& stream, canvas& document, const JpegSettings& settings)
{
    const std::vector<uint8_t> profile = profile_to_embed(document);
    JpegWriter writer(stream);
    if (!writer.Begin(document.width, document.height, settings, document.resolution, profile))
        return false;
    DocumentProgress progress(title_saving, document.height);
    ShownRows rows(document, progress);
    for (int v = 0; v < document.height; v++)
        if (!writer.WriteRow(rows.Row(v).data()))
            return false;
    return writer.Finish();
}

} // namespace

JpegSettings& jpeg_options()
{
    static JpegSettings settings;
    return settings;
}

std::span<const JpegQuality> jpeg_qualities()
{
    static constexpr JpegQuality qualities[] = {
        {L"JPEG Best Quality", 1.0f},    {L"JPEG Better Quality", 0.8f}, {L"JPEG Good Quality", 0.65f},
        {L"JPEG Average Quality", 0.5f}, {L"JPEG Low Quality", 0.3f},
    };
    return qualities;
}

canvas* read_jpeg_document(std::istream& stream, const TNxStringUTF8& path, const DocumentReadOptions& options)
{
    const auto tell = [&](const wchar_t* problem) -> canvas* {
        if (options.report)
            tell_file_problem(problem, path);
        return nullptr;
    };
    JpegReader reader(stream);
    switch (reader.Open()) {
    case JpegReader::State::sound:
        break;
    case JpegReader::State::damaged:
        return tell(L"JPEG Decoding Error");
    case JpegReader::State::unknown_colours:
        return tell(L"JPEG CMYK Not Supported");
    }
    canvas* document = nullptr;
    UprightRows rows(reader.width(), reader.height(), reader.orientation(),
                     [&](int row, int column, std::span<const uint32_t> pixels) {
                         document->pixels->pb_put(row, column, int(pixels.size()), pixels.data());
                     });
    document = new_document_for_picture(rows.height(), rows.width(), path, options.report);
    if (!document)
        return nullptr;
    if (!read_rows(reader, rows, reader.is_grey() || options.alpha_zero ? 0 : mask_byte)) {
        release_cruiser(document);
        return tell(L"JPEG Decoding Error");
    }
    if (reader.is_cut_off())
        tell(L"File is incomplete");
    document->resolution = reader.resolution();
    document->resolution_unit = 1;
    if (!take_embedded_profile(*document, reader.profile(), path, options)) {
        release_cruiser(document);
        return nullptr;
    }
    return document;
}

SaveResult write_jpeg_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options)
{
    std::optional<JpegSettings>& chosen = save_format_of(document).jpeg;
    if (options.ask && !chosen && feature_enabled("LegacyNavigationUI")) {
        if (!jpeg_options_dialog(document, jpeg_options()))
            return SaveResult::Cancelled;
        chosen = jpeg_options();
    }
    if (!write_rows(stream, document, chosen.value_or(jpeg_options()))) {
        show_alert_message(message_not_saved);
        return SaveResult::Cancelled;
    }
    return write_image_maps(document, options.own_name, chosen_image_maps());
}
