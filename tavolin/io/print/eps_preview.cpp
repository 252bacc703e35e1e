#include "tavolin/io/print/eps_preview.h"

#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/io/formats/tiff_fields.h"
#include "tavolin/io/print/composited_rows.h"

#include <algorithm>
#include <cmath>
#include <ostream>

namespace
{

constexpr int16_t progress_title = 116;
constexpr int samples = 3;

std::string make_head(const PreviewSize& size)
{
    constexpr uint32_t bytes_of_strip = 12000, sample_sizes = 146, strip_offsets = 152;
    const auto row_bytes = uint32_t(size.width) * samples, height = uint32_t(size.height);
    const uint32_t rows = std::max(bytes_of_strip / row_bytes, 1u);
    const uint32_t strips = (height + rows - 1) / rows;
    const uint32_t strip_sizes = strip_offsets + 4 * strips, pixels = strip_sizes + 2 * strips;
    const auto size_of = [&](uint32_t strip) { return std::min(rows, height - strip * rows) * row_bytes; };

    LittleEndianBytes out;
    out.Bytes({'I', 'I', 42, 0});
    out.Long(8);
    out.Short(11); // entries
    out.Entry(254, type_long, 1, 0);
    out.Entry(256, type_short, 1, uint32_t(size.width));
    out.Entry(257, type_short, 1, height);
    out.Entry(258, type_short, samples, sample_sizes);
    out.Entry(259, type_short, 1, 1); // not compressed
    out.Entry(262, type_short, 1, 2); // RGB
    out.Entry(273, type_long, strips, strips == 1 ? pixels : strip_offsets);
    out.Entry(277, type_short, 1, samples);
    out.Entry(278, type_long, 1, rows);
    out.Entry(279, type_short, strips,
              strips > 2    ? strip_sizes
              : strips == 2 ? size_of(0) | size_of(1) << 16
                            : size_of(0));
    out.Entry(284, type_short, 1, 1); // samples stand together
    out.Long(0);
    for (int i = 0; i < samples; i++)
        out.Short(8);
    for (uint32_t i = 0; i < strips; i++)
        out.Long(pixels + i * rows * row_bytes);
    for (uint32_t i = 0; i < strips; i++)
        out.Short(size_of(i));
    return out.text();
}

} // namespace

PreviewSize eps_preview_size(int box_height, int box_width)
{
    constexpr double most_bytes = 512000;
    const double bytes = double(box_height) * box_width * 4;
    if (bytes <= most_bytes)
        return {box_height, box_width};
    const auto percent = int64_t(100 / std::sqrt(most_bytes / bytes));
    const auto reduced = [percent](int side) { return int((int64_t(side) * 100 + percent - 1) / percent); };
    return {reduced(box_height), reduced(box_width)};
}

bool write_eps_preview(std::ostream& stream, canvas& document, const PreviewSize& size)
{
    DocumentProgress progress(progress_title, size.height);
    stream << make_head(size);
    std::vector<char> bytes(size_t(size.width) * samples);
    const bool complete = resample_document(document, size.height, size.width, {}, [&](const uint32_t* row) {
        for (size_t i = 0; i < bytes.size(); i++)
            bytes[i] = char(row[i / samples] >> (16 - 8 * (i % samples)));
        stream.write(bytes.data(), std::streamsize(bytes.size()));
        return progress.AdvanceUnlessStopped();
    });
    return complete && stream;
}
