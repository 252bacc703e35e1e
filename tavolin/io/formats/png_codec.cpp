#include "tavolin/io/formats/png_codec.h"

#include "platform/drawing/guarded_call.h"
#include "tavolin/document/documents.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <istream>
#include <ostream>

#include <png.h>

namespace
{

constexpr int signature_size = 8;
constexpr double metres_per_inch = 0.0254;
constexpr uint32_t clear = 0xFF000000;
constexpr size_t largest_block = 16 << 20; // for rows, profiles and texts

[[noreturn]] void leave(png_structp png, png_const_charp)
{
    png_longjmp(png, 1);
}

void ignore(png_structp, png_const_charp) {}

// Files say how much they hold before they show it.
png_voidp get_memory(png_structp, size_t size)
{
    return size <= largest_block ? std::malloc(size) : nullptr;
}

void free_memory(png_structp, png_voidp block)
{
    std::free(block);
}

void read_bytes(png_structp png, png_bytep bytes, size_t count)
{
    auto& stream = *static_cast<std::istream*>(png_get_io_ptr(png));
    stream.read(reinterpret_cast<char*>(bytes), std::streamsize(count));
    if (size_t(stream.gcount()) != count)
        png_error(png, "");
}

void write_bytes(png_structp png, png_bytep bytes, size_t count)
{
    auto& stream = *static_cast<std::ostream*>(png_get_io_ptr(png));
    if (!stream.write(reinterpret_cast<const char*>(bytes), std::streamsize(count)))
        png_error(png, "");
}

void flush(png_structp png)
{
    static_cast<std::ostream*>(png_get_io_ptr(png))->flush();
}

uint32_t on_white(png_color colour, int alpha)
{
    const auto blend = [alpha](int component) -> uint32_t {
        const auto weighed = uint16_t((component - 255) * alpha - 383);
        return uint8_t((weighed + (weighed >> 8)) >> 8);
    };
    return blend(colour.red) << 16 | blend(colour.green) << 8 | blend(colour.blue);
}

} // namespace

// --- Reading

png_reader::~png_reader()
{
    png_destroy_read_struct(&png_, &info_, nullptr);
}

bool png_reader::Open()
{
    png_byte signature[signature_size];
    if (!stream_.read(reinterpret_cast<char*>(signature), signature_size) ||
        png_sig_cmp(signature, 0, signature_size) != 0)
        return false;
    png_ = png_create_read_struct_2(PNG_LIBPNG_VER_STRING, nullptr, leave, ignore, nullptr, get_memory, free_memory);
    info_ = png_ ? png_create_info_struct(png_) : nullptr;
    if (!info_ || !ReadHeader())
        return false;
    if (std::max(width_, height_) <= max_picture_side)
        row_.resize(png_get_rowbytes(png_, info_));
    return true;
}

bool png_reader::ReadHeader()
{
    return run_guarded(png_jmpbuf(png_), [this] {
        png_set_read_fn(png_, &stream_, read_bytes);
        png_set_sig_bytes(png_, signature_size);
        png_read_info(png_, info_);
        width_ = int(png_get_image_width(png_, info_));
        height_ = int(png_get_image_height(png_, info_));
        if (std::max(width_, height_) > max_picture_side)
            return; // before the library makes room for rows
        ChooseSamples();
        png_read_update_info(png_, info_);
    });
}

// Everything but palettes comes with eight bits a sample.
void png_reader::ChooseSamples()
{
    const bool has_clear_colour = png_get_valid(png_, info_, PNG_INFO_tRNS);
    switch (png_get_color_type(png_, info_)) {
    case PNG_COLOR_TYPE_PALETTE:
        samples_ = samples::palette;
        ReadPalette();
        png_set_packing(png_);
        return;
    case PNG_COLOR_TYPE_GRAY:
        samples_ = has_clear_colour ? samples::grey_with_alpha : samples::grey;
        png_set_expand_gray_1_2_4_to_8(png_);
        if (has_clear_colour)
            png_set_tRNS_to_alpha(png_); // compares the samples as the file has them
        break;
    case PNG_COLOR_TYPE_GRAY_ALPHA:
        samples_ = samples::grey_with_alpha;
        break;
    case PNG_COLOR_TYPE_RGB:
        samples_ = samples::colour;
        break;
    default:
        samples_ = samples::colour_with_alpha;
    }
    png_set_strip_16(png_);
    transparency_ = samples_ == samples::grey_with_alpha || samples_ == samples::colour_with_alpha;
}

void png_reader::ReadPalette()
{
    png_colorp colours = nullptr;
    png_bytep alphas = nullptr;
    int count = 0, alpha_count = 0;
    png_get_PLTE(png_, info_, &colours, &count);
    png_get_tRNS(png_, info_, &alphas, &alpha_count, nullptr);
    palette_.assign(256, 0);
    for (int i = 0; i < count && i < 256; i++)
        palette_[size_t(i)] = i < alpha_count
                                  ? on_white(colours[i], alphas[i])
                                  : uint32_t(colours[i].red << 16 | colours[i].green << 8 | colours[i].blue);
}

float png_reader::resolution() const
{
    const uint32_t per_metre = png_get_x_pixels_per_meter(png_, info_);
    return float(per_metre * metres_per_inch);
}

std::vector<uint8_t> png_reader::profile() const
{
    png_charp name = nullptr;
    png_bytep bytes = nullptr;
    int compression = 0;
    png_uint_32 size = 0;
    if (!png_get_iCCP(png_, info_, &name, &compression, &bytes, &size))
        return {};
    return {bytes, bytes + size};
}

std::vector<png_reader::pass> png_reader::passes() const
{
    if (png_get_interlace_type(png_, info_) == PNG_INTERLACE_NONE)
        return {{0, 1, 0, 1, height_, width_}};
    std::vector<pass> passes;
    for (int number = 0; number < PNG_INTERLACE_ADAM7_PASSES; number++) {
        const pass next = {int(PNG_PASS_START_ROW(number)),     1 << PNG_PASS_ROW_SHIFT(number),
                           int(PNG_PASS_START_COL(number)),     1 << PNG_PASS_COL_SHIFT(number),
                           int(PNG_PASS_ROWS(height_, number)), int(PNG_PASS_COLS(width_, number))};
        if (next.rows > 0 && next.columns > 0)
            passes.push_back(next);
    }
    return passes;
}

bool png_reader::ReadRow(int columns, uint32_t* pixels)
{
    if (!run_guarded(png_jmpbuf(png_), [this] { png_read_row(png_, row_.data(), nullptr); }))
        return false;
    ToPixels(columns, pixels);
    return true;
}

void png_reader::ToPixels(int columns, uint32_t* pixels) const
{
    const uint8_t* bytes = row_.data();
    switch (samples_) {
    case samples::palette:
        for (int i = 0; i < columns; i++)
            pixels[i] = palette_[bytes[i]];
        break;
    case samples::grey:
        for (int i = 0; i < columns; i++)
            pixels[i] = bytes[i] * 0x010101u;
        break;
    case samples::grey_with_alpha:
        for (int i = 0; i < columns; i++) {
            const uint32_t alpha = bytes[2 * i + 1];
            pixels[i] = alpha ? (255 - alpha) << 24 | bytes[2 * i] * 0x010101u : clear;
        }
        break;
    case samples::colour:
        for (int i = 0; i < columns; i++)
            pixels[i] = 0xFF000000 | uint32_t(bytes[3 * i] << 16 | bytes[3 * i + 1] << 8 | bytes[3 * i + 2]);
        break;
    case samples::colour_with_alpha:
        for (int i = 0; i < columns; i++)
            pixels[i] = uint32_t(255 - bytes[4 * i + 3]) << 24 |
                        uint32_t(bytes[4 * i] << 16 | bytes[4 * i + 1] << 8 | bytes[4 * i + 2]);
        break;
    }
}

// --- Writing

png_writer::~png_writer()
{
    png_destroy_write_struct(&png_, &info_);
}

bool png_writer::Begin(int width, int height, float resolution, std::span<const uint8_t> profile,
                       const std::string& profile_name)
{
    png_ = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, leave, ignore);
    info_ = png_ ? png_create_info_struct(png_) : nullptr;
    return info_ && run_guarded(png_jmpbuf(png_), [&] {
               png_set_write_fn(png_, &stream_, write_bytes, flush);
               png_set_IHDR(png_, info_, png_uint_32(width), png_uint_32(height), 8, PNG_COLOR_TYPE_RGB_ALPHA,
                            PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
               const auto per_metre = png_uint_32(std::lround(double(resolution) / metres_per_inch));
               png_set_pHYs(png_, info_, per_metre, per_metre, PNG_RESOLUTION_METER);
               if (!profile.empty())
                   png_set_iCCP(png_, info_, profile_name.c_str(), PNG_COMPRESSION_TYPE_BASE, profile.data(),
                                png_uint_32(profile.size()));
               png_write_info(png_, info_);
               png_set_bgr(png_);
               png_set_invert_alpha(png_);
           });
}

bool png_writer::WriteRow(uint32_t* pixels)
{
    return run_guarded(png_jmpbuf(png_), [&] { png_write_row(png_, reinterpret_cast<png_bytep>(pixels)); });
}

bool png_writer::Finish()
{
    return run_guarded(png_jmpbuf(png_), [this] { png_write_end(png_, info_); }) && stream_.flush();
}
