#include "platform/drawing/bitmap.h"
#include "platform/drawing/bitmap_size.h"
#include "platform/drawing/cairo_objects.h"
#include "platform/drawing/jpeg_codec.h"
#include "platform/drawing/upright_rows.h"
#include "platform/toolbox/text.h"

#include <png.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>
#include <iterator>
#include <sstream>
#include <string_view>

namespace
{
constexpr int32_t largest_side = 16382;

bool fits(int64_t width, int64_t height)
{
    return width > 0 && height > 0 && width <= largest_side && height <= largest_side;
}

uint32_t premultiplied(uint32_t pixel)
{
    const uint32_t alpha = pixel >> 24;
    if (alpha == 255)
        return pixel;
    const auto part = [&](int shift) { return ((pixel >> shift & 0xFF) * alpha + 127) / 255 << shift; };
    return alpha << 24 | part(16) | part(8) | part(0);
}

uint32_t straight(uint32_t pixel)
{
    const uint32_t alpha = pixel >> 24;
    if (alpha == 0 || alpha == 255)
        return alpha == 0 ? 0 : pixel;
    const auto part = [&](int shift) {
        return std::min(((pixel >> shift & 0xFF) * 255 + alpha / 2) / alpha, 255u) << shift;
    };
    return alpha << 24 | part(16) | part(8) | part(0);
}

std::unique_ptr<NativeBitmap> decode_png(std::span<const uint8_t> bytes)
{
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, bytes.data(), bytes.size()))
        return nullptr;
    if (!fits(image.width, image.height)) {
        png_image_free(&image);
        return nullptr;
    }
    image.format = PNG_FORMAT_BGRA;
    std::vector<uint32_t> pixels(size_t(image.width) * image.height);
    if (!png_image_finish_read(&image, nullptr, pixels.data(), int32_t(image.width * 4), nullptr))
        return nullptr;
    return bitmap_from_straight(int32_t(image.width), int32_t(image.height), pixels.data(), image.width);
}

std::unique_ptr<NativeBitmap> decode_jpeg(std::span<const uint8_t> bytes)
{
    std::istringstream stream(std::string(bytes.begin(), bytes.end()));
    JpegReader reader(stream);
    if (reader.Open(JpegReader::Inks::mixed) != JpegReader::State::sound || !fits(reader.width(), reader.height()))
        return nullptr;
    std::unique_ptr<NativeBitmap> bitmap;
    UprightRows rows(reader.width(), reader.height(), reader.orientation(),
                     [&](int row, int column, std::span<const uint32_t> pixels) {
                         std::ranges::transform(pixels, bitmap->Row(row) + column,
                                                [](uint32_t pixel) { return pixel | 0xFF000000; });
                     });
    bitmap = std::make_unique<NativeBitmap>(rows.width(), rows.height());
    std::vector<uint32_t> row(size_t(reader.width()));
    for (int32_t y = 0; y < reader.height(); ++y) {
        if (!reader.ReadRow(row.data()))
            return nullptr;
        rows.Add(row);
    }
    return bitmap;
}

uint32_t little_endian(std::span<const uint8_t> bytes, size_t at, int count)
{
    uint32_t value = 0;
    for (int i = count; i-- > 0;)
        value = value << 8 | bytes[at + size_t(i)];
    return value;
}

void put_little_endian(std::vector<uint8_t>& bytes, uint32_t value, int count)
{
    for (int i = 0; i < count; ++i)
        bytes.push_back(uint8_t(value >> 8 * i));
}

// The rows of an uncompressed bitmap of 8, 24 or 32 bits; its header starts at `at`, its rows at `data`.
std::unique_ptr<NativeBitmap> decode_rows(std::span<const uint8_t> bytes, size_t at, size_t data)
{
    const uint32_t header = little_endian(bytes, at, 4), compression = little_endian(bytes, at + 16, 4);
    const auto width = int32_t(little_endian(bytes, at + 4, 4));
    const auto signed_height = int32_t(little_endian(bytes, at + 8, 4));
    const uint32_t bits = little_endian(bytes, at + 14, 2);
    const int64_t height = std::abs(int64_t(signed_height));
    if (!fits(width, height) || (compression != 0 && compression != 3) || (bits != 8 && bits != 24 && bits != 32))
        return nullptr;
    const size_t stride = (size_t(width) * bits / 8 + 3) / 4 * 4;
    const size_t palette = at + size_t(header);
    if (data > bytes.size() || stride * size_t(height) > bytes.size() - data || (bits == 8 && palette + 1024 > data))
        return nullptr;

    auto bitmap = std::make_unique<NativeBitmap>(width, int32_t(height));
    for (int32_t y = 0; y < height; ++y) {
        const size_t row = data + stride * size_t(signed_height < 0 ? y : height - 1 - y);
        uint32_t* to = bitmap->Row(y);
        for (size_t x = 0; x < size_t(width); ++x) {
            const size_t pixel = bits == 8 ? palette + 4 * size_t(bytes[row + x]) : row + x * (bits / 8);
            to[x] = 0xFF000000 | little_endian(bytes, pixel, 3);
        }
    }
    return bitmap;
}

std::unique_ptr<NativeBitmap> decode_bmp(std::span<const uint8_t> bytes)
{
    return bytes.size() < 54 ? nullptr : decode_rows(bytes, 14, little_endian(bytes, 10, 4));
}

constexpr size_t longest_mark = 4;

struct Format {
    std::string_view mark; // the first bytes of a file
    std::unique_ptr<NativeBitmap> (*decode)(std::span<const uint8_t> bytes);
};

const Format* format_of(std::span<const uint8_t> bytes)
{
    static constexpr Format formats[] = {{"\x89PNG", decode_png}, {"\xFF\xD8\xFF", decode_jpeg}, {"BM", decode_bmp}};
    const auto* found = std::ranges::find_if(formats, [&](const Format& format) {
        return bytes.size() >= format.mark.size() &&
               std::memcmp(bytes.data(), format.mark.data(), format.mark.size()) == 0;
    });
    return found == std::end(formats) ? nullptr : found;
}
} // namespace

NativeBitmap::NativeBitmap(int32_t width, int32_t height)
    : m_width(std::max(width, 0)),
      m_height(std::max(height, 0)),
      m_pixels(size_t(this->m_width) * size_t(this->m_height))
{
}

std::unique_ptr<NativeBitmap> decode_bitmap(std::span<const uint8_t> bytes)
{
    const Format* format = format_of(bytes);
    return format ? format->decode(bytes) : nullptr;
}

std::unique_ptr<NativeBitmap> decode_bitmap(std::span<const uint8_t> bytes, int64_t most_pixels)
{
    return encoded_pixel_count(bytes) > most_pixels ? nullptr : decode_bitmap(bytes);
}

std::unique_ptr<NativeBitmap> decode_dib(std::span<const uint8_t> bytes)
{
    if (bytes.size() < 40)
        return nullptr;
    const uint32_t header = little_endian(bytes, 0, 4), bits = little_endian(bytes, 14, 2);
    const uint32_t masks = header == 40 && little_endian(bytes, 16, 4) == 3 ? 12 : 0;
    return decode_rows(bytes, 0, size_t(header) + masks + (bits == 8 ? 1024 : 0));
}

std::vector<uint8_t> encode_dib(const NativeBitmap& bitmap)
{
    const size_t stride = (size_t(bitmap.Width()) * 3 + 3) / 4 * 4, size = stride * size_t(bitmap.Height());
    std::vector<uint8_t> bytes;
    bytes.reserve(40 + size);
    constexpr uint32_t planes_and_bits = 1 | 24 << 16, pixels_per_metre = 2835;
    for (const uint32_t field : {uint32_t(40), uint32_t(bitmap.Width()), uint32_t(bitmap.Height()), planes_and_bits,
                                 uint32_t(0), uint32_t(size), pixels_per_metre, pixels_per_metre, 0u, 0u})
        put_little_endian(bytes, field, 4);
    for (int32_t y = bitmap.Height(); y-- > 0;) {
        for (int32_t x = 0; x < bitmap.Width(); ++x)
            put_little_endian(bytes, bitmap.Row(y)[x], 3);
        bytes.resize((bytes.size() - 40 + 3) / 4 * 4 + 40);
    }
    return bytes;
}

std::vector<uint8_t> read_bitmap_file(const std::wstring& path)
{
    std::ifstream file(wide_to_utf8(path), std::ios::binary);
    std::vector<uint8_t> bytes(longest_mark);
    // Whatever else a painter points at may be larger than the memory.
    if (!file.read(reinterpret_cast<char*>(bytes.data()), longest_mark) || !format_of(bytes))
        return {};
    bytes.resize(size_t(file.seekg(0, std::ios::end).tellg()));
    if (!file.seekg(0) || !file.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size())))
        return {};
    return bytes;
}

std::unique_ptr<NativeBitmap> load_bitmap(const std::wstring& path)
{
    return decode_bitmap(read_bitmap_file(path));
}

std::unique_ptr<NativeBitmap> load_bitmap(const std::wstring& path, int64_t most_pixels)
{
    return decode_bitmap(read_bitmap_file(path), most_pixels);
}

std::vector<uint8_t> encode_png(const NativeBitmap& bitmap)
{
    if (bitmap.Empty())
        return {};
    std::vector<uint32_t> pixels(size_t(bitmap.Width()) * size_t(bitmap.Height()));
    read_straight(bitmap, pixels.data(), bitmap.Width());
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(bitmap.Width());
    image.height = png_uint_32(bitmap.Height());
    image.format = PNG_FORMAT_BGRA;
    image.flags = PNG_IMAGE_FLAG_FAST; // somebody waits for it
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::vector<uint8_t> bytes(size);
    if (!png_image_write_to_memory(&image, bytes.data(), &size, 0, pixels.data(), 0, nullptr))
        return {};
    bytes.resize(size);
    return bytes;
}

bool save_png(const NativeBitmap& bitmap, const std::wstring& path)
{
    const std::vector<uint8_t> bytes = encode_png(bitmap);
    std::ofstream file(wide_to_utf8(path), std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    file.close();
    return !bytes.empty() && bool(file);
}

std::unique_ptr<NativeBitmap> bitmap_from_straight(int32_t width, int32_t height, const uint32_t* pixels,
                                                   ptrdiff_t stride)
{
    if (!fits(width, height))
        return nullptr;
    auto bitmap = std::make_unique<NativeBitmap>(width, height);
    for (int32_t y = 0; y < height; ++y)
        std::transform(pixels + y * stride, pixels + y * stride + width, bitmap->Row(y), premultiplied);
    return bitmap;
}

void read_straight(const NativeBitmap& bitmap, uint32_t* pixels, ptrdiff_t stride)
{
    for (int32_t y = 0; y < bitmap.Height(); ++y)
        std::transform(bitmap.Row(y), bitmap.Row(y) + bitmap.Width(), pixels + y * stride, straight);
}

std::unique_ptr<NativeBitmap> scaled_bitmap(const NativeBitmap& bitmap, int32_t width, int32_t height)
{
    if (bitmap.Empty() || !fits(width, height))
        return nullptr;
    auto result = std::make_unique<NativeBitmap>(width, height);
    const CairoSurface from = surface_over(const_cast<NativeBitmap&>(bitmap).Pixels());
    const CairoSurface to = surface_over(result->Pixels());
    const CairoContext cairo(cairo_create(to.get()));
    cairo_scale(cairo.get(), double(width) / bitmap.Width(), double(height) / bitmap.Height());
    cairo_set_source_surface(cairo.get(), from.get(), 0, 0);
    cairo_pattern_set_filter(cairo_get_source(cairo.get()), CAIRO_FILTER_BEST);
    cairo_pattern_set_extend(cairo_get_source(cairo.get()), CAIRO_EXTEND_PAD);
    cairo_set_operator(cairo.get(), CAIRO_OPERATOR_SOURCE);
    cairo_paint(cairo.get());
    cairo_surface_flush(to.get());
    return result;
}

std::unique_ptr<NativeBitmap> recoloured_bitmap(const NativeBitmap& bitmap, const ColourChange& change)
{
    if (bitmap.Empty())
        return nullptr;
    uint8_t red[256], green[256], blue[256], alpha[256];
    const auto byte = [](float value) { return uint8_t(std::lround(std::clamp(value, 0.f, 1.f) * 255)); };
    for (int i = 0; i < 256; ++i) {
        const auto changed = [&](float added) {
            const float value = std::clamp(float(i) / 255 + added, 0.f, 1.f);
            return byte(change.gamma > 0 ? std::pow(value, change.gamma) : value);
        };
        red[i] = changed(change.red_added);
        green[i] = changed(change.green_added);
        blue[i] = changed(change.blue_added);
        alpha[i] = byte(float(i) / 255 * change.alpha_factor);
    }
    auto result = std::make_unique<NativeBitmap>(bitmap.Width(), bitmap.Height());
    for (int32_t y = 0; y < bitmap.Height(); ++y)
        std::transform(bitmap.Row(y), bitmap.Row(y) + bitmap.Width(), result->Row(y), [&](uint32_t pixel) {
            const uint32_t plain = straight(pixel);
            return premultiplied(uint32_t(alpha[plain >> 24]) << 24 | uint32_t(red[plain >> 16 & 0xFF]) << 16 |
                                 uint32_t(green[plain >> 8 & 0xFF]) << 8 | blue[plain & 0xFF]);
        });
    return result;
}

HBITMAP GdipCreateHBITMAPFromBitmap(const NativeBitmap& bitmap, uint32_t background)
{
    auto* flat = new NativeBitmap(bitmap.Width(), bitmap.Height());
    Graphics graphics(*flat);
    graphics.Clear(background);
    graphics.DrawBitmap(bitmap, 0, 0);
    return flat;
}

HICON GdipCreateHICONFromBitmap(const NativeBitmap& bitmap)
{
    return new NativeIcon(bitmap);
}
