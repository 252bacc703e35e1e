#include "tavolin/io/preview_readers.h"

#include "platform/drawing/jpeg_codec.h"
#include "platform/drawing/upright_rows.h"
#include "platform/toolbox/memory.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/pixels/pixel_handle.h"
#include "tavolin/io/document_preview.h"
#include "tavolin/io/formats/gif_codec.h"
#include "tavolin/io/formats/plain_pictures.h"
#include "tavolin/io/formats/png_codec.h"
#include "tavolin/io/formats/tiff_directory.h"
#include "tavolin/io/native/record_header.h"
#include "tavolin/io/psd/pixels.h"
#include "tavolin/io/square_means.h"

#include <algorithm>
#include <array>
#include <istream>
#include <optional>

namespace
{

constexpr uint32_t opaque = 0xFF000000;

template <class Reader>
PictureSize size_if(bool is_sound, const Reader& reader)
{
    return is_sound ? PictureSize{reader.height(), reader.width()} : PictureSize();
}

PictureSize plain_size(const std::unique_ptr<PlainPictureReader>& reader)
{
    return size_if(reader->Open() == 0, *reader);
}

int pixels_to_one(int height, int width, int side)
{
    return (std::max(height, width) + side - 1) / side;
}

uint32_t premultiplied(uint32_t pixel) // 0xTTRRGGBB
{
    const uint32_t alpha = 255 - (pixel >> 24);
    const auto channel = [&](int shift) { return ((pixel >> shift & 0xFF) * alpha + 127) / 255 << shift; };
    return alpha << 24 | channel(16) | channel(8) | channel(0);
}

Preview bitmap_of(const SquareMeans& means, uint32_t added = 0)
{
    auto made = std::make_unique<NativeBitmap>(means.Width(), means.Height());
    const std::vector<uint32_t> pixels = means.Pixels();
    const uint32_t* from = pixels.data();
    for (int v = 0; v < means.Height(); v++, from += means.Width())
        std::transform(from, from + means.Width(), made->Row(v), [added](uint32_t pixel) { return pixel | added; });
    return made;
}

} // namespace

PictureSize native_size(std::istream& file)
{
    std::array<uint8_t, RecordHeader::size> bytes;
    if (!file.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size())))
        return {};
    const RecordHeader header = load_header(bytes);
    return {header.height, header.width};
}

PictureSize tiff_size(std::istream& file)
{
    TiffProblem problem;
    const std::optional<TiffDirectory> picture = TiffFile(file).FindPicture(problem, false);
    return picture ? PictureSize{int(picture->height), int(picture->width)} : PictureSize();
}

PictureSize read_psd_size(std::istream& file)
{
    std::array<uint8_t, 26> header;
    if (!file.read(reinterpret_cast<char*>(header.data()), std::streamsize(header.size())))
        return {};
    const auto side = [&](size_t at) {
        return header[at] << 24 | header[at + 1] << 16 | header[at + 2] << 8 | header[at + 3];
    };
    return {side(14), side(18)};
}

PictureSize read_png_dimensions(std::istream& file)
{
    PngReader reader(file);
    return size_if(reader.Open(), reader);
}

PictureSize jpeg_read_size(std::istream& file)
{
    JpegReader reader(file);
    if (reader.Open() != JpegReader::State::sound)
        return {};
    const UprightRows rows(reader.width(), reader.height(), reader.orientation(), {});
    return {rows.height(), rows.width()};
}

PictureSize bmp_size(std::istream& file)
{
    return plain_size(read_bmp_picture(file));
}

PictureSize pcx_size(std::istream& file)
{
    return plain_size(read_pcx_picture(file));
}

PictureSize targa_size(std::istream& file)
{
    return plain_size(read_targa_picture(file));
}

PictureSize gif_read_size(std::istream& file)
{
    GifReader reader(file);
    return size_if(reader.Open() == GifReader::State::sound, reader);
}

Preview read_stored_preview(std::istream& file, int)
{
    const Handle pixels = read_riff_preview(file);
    if (!pixels)
        return nullptr;
    Rect size;
    pixel_handle_get_bounds(pixels, &size);
    auto made = std::make_unique<NativeBitmap>(size.right, size.bottom);
    const auto* from = reinterpret_cast<const uint32_t*>(*pixels + sizeof(Rect));
    for (int v = 0; v < size.bottom; v++, from += size.right)
        std::transform(from, from + size.right, made->Row(v), [](uint32_t pixel) { return pixel | opaque; });
    DisposeHandle(pixels);
    return made;
}

Preview reduce_rows(int height, int width, int side, const std::function<void(int v, uint32_t* row)>& get_row)
{
    SquareMeans means(height, width, pixels_to_one(height, width, side));
    std::vector<uint32_t> row(size_t(width), 0);
    for (int v = 0; v < height; v++)
        if (means.LooksAt(v)) {
            get_row(v, row.data());
            means.AddRow(v, row.data());
        }
    return bitmap_of(means, opaque);
}

Preview reduce_picture(decltype(&read_tiff_document) read, std::istream& file, const std::wstring& path, int side,
                       PictureSize& size)
{
    DocumentReadOptions options;
    options.report = false;
    canvas* const document = read(file, path, options);
    if (!document)
        return nullptr;
    size = {document->height, document->width};
    Preview made = reduce_rows(document->height, document->width, side,
                               [&](int v, uint32_t* row) { composite_row(document, v, 0, document->width, row); });
    release_cruiser(document);
    return made;
}

// The layers also stand merged at the end of the file.
Preview reduce_psd(std::istream& file, int side)
{
    try {
        PsdInput input(file);
        const PsdContents contents = read_psd_contents(input);
        if (!contents.HasKnownForm() || std::max(contents.height, contents.width) > uint32_t(max_picture_side))
            return nullptr;
        PsdPlanes planes = planes_of_merged_image(rows_of_merged_image(input, contents), contents);
        CMYKConverter inks;
        CMDocument colours;
        inks.Prepare(colours, contents.profile, {}, false);
        PsdPixels pixels(contents, inks);
        return reduce_rows(int(contents.height), int(contents.width), side,
                           [&](int v, uint32_t* row) { std::ranges::copy(pixels.Read(planes, v), row); });
    } catch (const PsdProblem&) {
        return nullptr;
    }
}

// As the camera noted that it stands.
Preview reduce_jpeg(std::istream& file, int side)
{
    JpegReader reader(file);
    if (reader.Open(JpegReader::Inks::mixed, side) != JpegReader::State::sound)
        return nullptr;
    NativeBitmap picture;
    UprightRows rows(reader.width(), reader.height(), reader.orientation(),
                     [&](int row, int column, std::span<const uint32_t> pixels) {
                         std::ranges::transform(pixels, picture.Row(row) + column,
                                                [](uint32_t pixel) { return pixel | opaque; });
                     });
    picture = NativeBitmap(rows.width(), rows.height());
    for (std::vector<uint32_t> row(size_t(reader.width()), 0); reader.ReadRow(row.data());)
        rows.Add(row);
    const double scale = std::min(1.0, double(side) / std::max(rows.width(), rows.height()));
    return scaled_bitmap(picture, std::max(1, int(rows.width() * scale)), std::max(1, int(rows.height() * scale)));
}

// Nothing of the picture is kept but what is shown.
Preview reduce_png(std::istream& file, int side)
{
    PngReader reader(file);
    if (!reader.Open() || std::max(reader.height(), reader.width()) > max_picture_side)
        return nullptr;
    SquareMeans means(reader.height(), reader.width(), pixels_to_one(reader.height(), reader.width(), side));
    std::vector<uint32_t> row(size_t(reader.width()), 0);
    for (const PngReader::Pass& pass : reader.passes())
        for (int i = 0, v = pass.first_row; i < pass.rows; i++, v += pass.row_step) {
            if (!reader.ReadRow(pass.columns, row.data()))
                return bitmap_of(means);
            for (int h = 0, column = pass.first_column; means.LooksAt(v) && h < pass.columns;
                 h++, column += pass.column_step)
                if (const uint32_t pixel = row[size_t(h)]; means.LooksAt(column))
                    means.Add(v, column, reader.has_transparency() ? premultiplied(pixel) : pixel | opaque);
        }
    return bitmap_of(means);
}
