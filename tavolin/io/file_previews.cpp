#include "tavolin/io/file_previews.h"

#include "platform/drawing/bitmap.h"
#include "platform/drawing/jpeg_codec.h"
#include "platform/drawing/upright_rows.h"
#include "platform/media/movies.h"
#include "platform/toolbox/memory.h"
#include "platform/windows/dialogs.h"
#include "tavolin/base/files/file_type_table.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/pixels/pixel_handle.h"
#include "tavolin/io/document_preview.h"
#include "tavolin/io/document_readers.h"
#include "tavolin/io/formats/gif_codec.h"
#include "tavolin/io/formats/plain_pictures.h"
#include "tavolin/io/formats/png_codec.h"
#include "tavolin/io/formats/tiff_directory.h"
#include "tavolin/io/movies/movie_exchange.h"
#include "tavolin/io/movies/new_movies.h"
#include "tavolin/io/native/record_header.h"
#include "tavolin/io/psd/pixels.h"
#include "tavolin/io/square_means.h"

#include <algorithm>
#include <fstream>
#include <optional>

namespace
{

using Preview = std::unique_ptr<NativeBitmap>;

constexpr uint32_t opaque = 0xFF000000;

// --- Sizes, from the headers of files. Nothing is empty: the file is damaged.

struct PictureSize {
    int height = 0;
    int width = 0;
};

template <class Reader>
PictureSize size_if(bool is_sound, const Reader& reader)
{
    return is_sound ? PictureSize{reader.height(), reader.width()} : PictureSize();
}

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

PictureSize gif_read_size(std::istream& file)
{
    GifReader reader(file);
    return size_if(reader.Open() == GifReader::State::sound, reader);
}

template <auto open>
PictureSize plain_size(std::istream& file)
{
    const auto reader = open(file);
    return size_if(reader->Open() == 0, *reader);
}

// --- Pictures

Preview read_stored_preview(std::istream& file)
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

template <class GetRow>
Preview reduce_rows(int height, int width, int side, GetRow&& get_row)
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

struct PreviewRow {
    file_type_id type;
    PictureSize (*size)(std::istream& file); // null: the whole picture has to be read for it
    decltype(&read_tiff_document) read;      // null: the picture comes from elsewhere, if at all
};

constexpr PreviewRow rows[] = {
    {file_type_id::riff, native_size, nullptr},
    {file_type_id::tiff, tiff_size, read_tiff_document},
    {file_type_id::photoshop, read_psd_size, nullptr},
    {file_type_id::png, read_png_dimensions, nullptr},
    {file_type_id::jpeg, jpeg_read_size, nullptr},
    {file_type_id::bmp, plain_size<read_bmp_picture>, read_bmp_document},
    {file_type_id::pcx, plain_size<read_pcx_picture>, read_pcx_document},
    {file_type_id::targa, plain_size<read_targa_picture>, read_targa_document},
    {file_type_id::gif, gif_read_size, read_gif_document},
    {file_type_id::pict, nullptr, read_pict_document},
    {file_type_id::zem, nullptr, nullptr},
};

// A line of text with numbers in it.
std::wstring numbers_text(int16_t item, std::initializer_list<int64_t> numbers)
{
    TNxStringUTF8 text;
    get_ind_string_utf8(text, 1, item);
    int place = 0;
    for (const int64_t number : numbers)
        text.Replace("{" + std::to_string(++place) + "}", std::to_string(number), 0);
    return L"\n" + std::wstring(text);
}

std::wstring describe(const PictureSize& size, OSType type, std::optional<int> frames = {})
{
    constexpr int16_t size_text = 102, memory_text = 103, frames_text = 311;
    const int64_t bytes = int64_t(size.height) * size.width * frames.value_or(1) * 4;
    return StringTable::Instance().Lookup(L"File Type Names", std::to_wstring(type)) +
           numbers_text(size_text, {size.width, size.height}) + numbers_text(memory_text, {(bytes + 1023) / 1024}) +
           (frames ? numbers_text(frames_text, {*frames}) : L"");
}

FilePreview preview_movie(const std::wstring& path, int side)
{
    const std::unique_ptr<FrameStack> frames = FrameStack::Open(path);
    if (!frames || !frames->LoadFrame(0))
        return {};
    const int height = frames->Format().height, width = frames->Format().width;
    return {reduce_rows(height, width, side, [&](int v, uint32_t* row) { frames->GetRow(v, row); }),
            describe({height, width}, frame_stack_type, frames->FrameCount())};
}

FilePreview describe_frames(const std::wstring& path, OSType type)
{
    const std::unique_ptr<MovieReader> movie = MovieReader::Open(path);
    if (!movie)
        return {};
    const MovieInfo& info = movie->info();
    return {nullptr, describe({info.height, info.width}, type, info.frame_count)};
}

FilePreview make_preview(const std::wstring& path, int side)
{
    const OSType type = type_of_file_name(path);
    if (type == frame_stack_type)
        return preview_movie(path, side);
    if (type == avi_type || type == mov_type)
        return describe_frames(path, type);
    const auto* row = std::ranges::find(rows, file_format_from_ostype(type), &PreviewRow::type);
    std::ifstream file(w_to_utf8(path), std::ios::binary);
    if (row == std::end(rows) || !file)
        return {};
    FilePreview made;
    PictureSize size = row->size ? row->size(file) : PictureSize();
    file.clear();
    file.seekg(0);
    if (row->type == file_type_id::zem) {
        const Point sides = get_zem_image_size(path);
        size = {sides.v, sides.h};
    } else if (row->type == file_type_id::riff)
        made.picture = read_stored_preview(file);
    else if (row->type == file_type_id::photoshop)
        made.picture = reduce_psd(file, side);
    else if (row->type == file_type_id::jpeg)
        made.picture = reduce_jpeg(file, side);
    else if (row->type == file_type_id::png)
        made.picture = reduce_png(file, side);
    else if (row->read)
        made.picture = reduce_picture(row->read, file, path, side, size);
    if (size.height > 0 && size.width > 0)
        made.text = describe(size, type);
    return made;
}

} // namespace

void show_documents_in_file_dialogs()
{
    set_preview_maker(make_preview);
}
