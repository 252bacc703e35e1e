#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/document_writers.h"
#include "tavolin/io/formats/embedded_profile.h"
#include "tavolin/io/formats/shown_rows.h"
#include "tavolin/io/formats/tiff_fields.h"

#include <algorithm>
#include <cmath>
#include <ostream>
#include <string>
#include <vector>

namespace
{

constexpr int16_t title_saving = 28;
constexpr uint32_t bytes_of_strip = 32000; // about

// The strips that a picture is stored in: all but the last have the same size. The widest row still fits 16 bits.
struct StripPlan {
    StripPlan(const canvas& document, uint32_t samples)
        : row_bytes(uint32_t(document.width) * samples),
          rows(std::max(bytes_of_strip / row_bytes, 1u)),
          count((uint32_t(document.height) + rows - 1) / rows),
          height(uint32_t(document.height))
    {
    }

    uint32_t Offset(uint32_t strip) const { return strip * rows * row_bytes; }
    uint32_t Size(uint32_t strip) const { return std::min(rows, height - strip * rows) * row_bytes; }

    uint32_t row_bytes;
    uint32_t rows;
    uint32_t count;
    uint32_t height;
};

// Everything in front of the pixels.
std::string make_header(const canvas& document, uint32_t samples, const StripPlan& strips,
                        const std::vector<uint8_t>& profile)
{
    constexpr uint32_t header_size = 8, entry_size = 12, resolution_size = 8;
    constexpr uint32_t resolution_divisor = 10000;
    const bool has_alpha = samples > 3;
    const uint32_t entries = 14 + has_alpha + !profile.empty();
    const uint32_t resolutions = header_size + 2 + entries * entry_size + 4;
    const uint32_t sample_sizes = resolutions + 2 * resolution_size + uint32_t(profile.size());
    const uint32_t strip_offsets = sample_sizes + 2 * samples;
    const uint32_t strip_sizes = strip_offsets + 4 * strips.count;
    const uint32_t pixels = strip_sizes + 2 * strips.count;

    const bool one_strip = strips.count == 1;
    const bool sizes_inside = strips.count <= 2;
    const uint32_t sizes = !sizes_inside ? strip_sizes
                           : one_strip   ? strips.Size(0)
                                         : strips.Size(0) | strips.Size(1) << 16;

    LittleEndianBytes out;
    out.Bytes({'I', 'I', 42, 0});
    out.Long(header_size);
    out.Short(entries);
    out.Entry(254, type_long, 1, 0);
    out.Entry(256, type_short, 1, uint32_t(document.width));
    out.Entry(257, type_short, 1, uint32_t(document.height));
    out.Entry(258, type_short, samples, sample_sizes);
    out.Entry(259, type_short, 1, 1); // not compressed
    out.Entry(262, type_short, 1, 2); // RGB
    out.Entry(273, type_long, strips.count, one_strip ? pixels : strip_offsets);
    out.Entry(277, type_short, 1, samples);
    out.Entry(278, type_long, 1, strips.rows);
    out.Entry(279, type_short, strips.count, sizes);
    out.Entry(282, type_rational, 1, resolutions);
    out.Entry(283, type_rational, 1, resolutions + resolution_size);
    out.Entry(284, type_short, 1, 1); // samples stand together
    out.Entry(296, type_short, 1, 2); // inches
    if (has_alpha)
        out.Entry(338, type_short, 1, 2); // by which the colors are not multiplied
    if (!profile.empty())
        out.Entry(34675, type_undefined, uint32_t(profile.size()), resolutions + 2 * resolution_size);
    out.Long(0);

    for (int axis = 0; axis < 2; axis++) {
        out.Long(uint32_t(std::lround(double(document.resolution) * resolution_divisor)));
        out.Long(resolution_divisor);
    }
    out.Bytes(profile);
    for (uint32_t i = 0; i < samples; i++)
        out.Short(8);
    for (uint32_t i = 0; i < strips.count; i++)
        out.Long(pixels + strips.Offset(i));
    for (uint32_t i = 0; i < strips.count; i++)
        out.Short(strips.Size(i));
    return out.text();
}

void write_rows(std::ostream& stream, canvas& document, const mask_channel* alpha)
{
    DocumentProgress progress(title_saving, document.height);
    ShownRows rows(document, progress, alpha);
    std::string bytes;
    for (int v = 0; v < document.height && stream; v++) {
        bytes.clear();
        for (const uint32_t pixel : rows.Row(v)) {
            for (const int shift : {16, 8, 0})
                bytes += char(pixel >> shift);
            if (alpha)
                bytes += char(pixel >> 24);
        }
        stream.write(bytes.data(), std::streamsize(bytes.size()));
    }
}

} // namespace

SaveResult write_tiff_document(std::ostream& stream, canvas& document, const DocumentWriteOptions& options)
{
    const mask_channel* const alpha = options.keep_alpha ? first_alpha_channel(document) : nullptr;
    const uint32_t samples = alpha ? 4 : 3;
    const std::string header = make_header(document, samples, StripPlan(document, samples), profile_to_embed(document));
    stream.write(header.data(), std::streamsize(header.size()));
    write_rows(stream, document, alpha);
    if (stream.flush())
        return SaveResult::Saved;
    show_alert_message(message_not_saved);
    return SaveResult::Failed;
}
