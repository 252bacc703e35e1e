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
constexpr png_byte frame_control[] = "acTL"; // stands in animated files, which the library knows nothing of
constexpr size_t largest_block = 16 << 20;   // for rows, profiles and texts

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

PngReader::~PngReader()
{
    png_destroy_read_struct(&m_png, &m_info, nullptr);
}

bool PngReader::Open()
{
    png_byte signature[signature_size];
    if (!m_stream.read(reinterpret_cast<char*>(signature), signature_size) ||
        png_sig_cmp(signature, 0, signature_size) != 0)
        return false;
    m_png = png_create_read_struct_2(PNG_LIBPNG_VER_STRING, nullptr, leave, ignore, nullptr, get_memory, free_memory);
    m_info = m_png ? png_create_info_struct(m_png) : nullptr;
    if (!m_info || !ReadHeader())
        return false;
    if (std::max(m_width, m_height) <= max_picture_side)
        m_row.resize(png_get_rowbytes(m_png, m_info));
    return true;
}

bool PngReader::ReadHeader()
{
    return run_guarded(png_jmpbuf(m_png), [this] {
        png_set_read_fn(m_png, &m_stream, read_bytes);
        png_set_sig_bytes(m_png, signature_size);
        png_set_keep_unknown_chunks(m_png, PNG_HANDLE_CHUNK_ALWAYS, frame_control, 1);
        png_read_info(m_png, m_info);
        m_width = int(png_get_image_width(m_png, m_info));
        m_height = int(png_get_image_height(m_png, m_info));
        if (std::max(m_width, m_height) > max_picture_side)
            return; // before the library makes room for rows
        png_unknown_chunkp frames = nullptr;
        m_holds_more = png_get_bit_depth(m_png, m_info) == 16 || png_get_unknown_chunks(m_png, m_info, &frames) > 0;
        ChooseSamples();
        m_holds_more |= png_get_valid(m_png, m_info, PNG_INFO_tRNS) && !m_transparency; // single clear colours
        png_read_update_info(m_png, m_info);
    });
}

// Everything but palettes comes with eight bits a sample.
void PngReader::ChooseSamples()
{
    const bool has_clear_colour = png_get_valid(m_png, m_info, PNG_INFO_tRNS);
    switch (png_get_color_type(m_png, m_info)) {
    case PNG_COLOR_TYPE_PALETTE:
        m_samples = Samples::palette;
        ReadPalette();
        png_set_packing(m_png);
        return;
    case PNG_COLOR_TYPE_GRAY:
        m_samples = has_clear_colour ? Samples::grey_with_alpha : Samples::grey;
        png_set_expand_gray_1_2_4_to_8(m_png);
        if (has_clear_colour)
            png_set_tRNS_to_alpha(m_png); // compares the samples as the file has them
        break;
    case PNG_COLOR_TYPE_GRAY_ALPHA:
        m_samples = Samples::grey_with_alpha;
        break;
    case PNG_COLOR_TYPE_RGB:
        m_samples = Samples::colour;
        break;
    default:
        m_samples = Samples::colour_with_alpha;
    }
    png_set_strip_16(m_png);
    m_transparency = m_samples == Samples::grey_with_alpha || m_samples == Samples::colour_with_alpha;
}

void PngReader::ReadPalette()
{
    png_colorp colours = nullptr;
    png_bytep alphas = nullptr;
    int count = 0, alpha_count = 0;
    png_get_PLTE(m_png, m_info, &colours, &count);
    png_get_tRNS(m_png, m_info, &alphas, &alpha_count, nullptr);
    m_palette.assign(256, 0);
    for (int i = 0; i < count && i < 256; i++)
        m_palette[size_t(i)] = i < alpha_count
                                   ? on_white(colours[i], alphas[i])
                                   : uint32_t(colours[i].red << 16 | colours[i].green << 8 | colours[i].blue);
}

float PngReader::resolution() const
{
    const uint32_t per_metre = png_get_x_pixels_per_meter(m_png, m_info);
    return float(per_metre * metres_per_inch);
}

std::vector<uint8_t> PngReader::profile() const
{
    png_charp name = nullptr;
    png_bytep bytes = nullptr;
    int compression = 0;
    png_uint_32 size = 0;
    if (!png_get_iCCP(m_png, m_info, &name, &compression, &bytes, &size))
        return {};
    return {bytes, bytes + size};
}

std::vector<PngReader::Pass> PngReader::passes() const
{
    if (png_get_interlace_type(m_png, m_info) == PNG_INTERLACE_NONE)
        return {{0, 1, 0, 1, m_height, m_width}};
    std::vector<Pass> passes;
    for (int number = 0; number < PNG_INTERLACE_ADAM7_PASSES; number++) {
        const Pass next = {int(PNG_PASS_START_ROW(number)),      1 << PNG_PASS_ROW_SHIFT(number),
                           int(PNG_PASS_START_COL(number)),      1 << PNG_PASS_COL_SHIFT(number),
                           int(PNG_PASS_ROWS(m_height, number)), int(PNG_PASS_COLS(m_width, number))};
        if (next.rows > 0 && next.columns > 0)
            passes.push_back(next);
    }
    return passes;
}

bool PngReader::ReadRow(int columns, uint32_t* pixels)
{
    if (!run_guarded(png_jmpbuf(m_png), [this] { png_read_row(m_png, m_row.data(), nullptr); }))
        return false;
    ToPixels(columns, pixels);
    return true;
}

void PngReader::ToPixels(int columns, uint32_t* pixels) const
{
    const uint8_t* bytes = m_row.data();
    switch (m_samples) {
    case Samples::palette:
        for (int i = 0; i < columns; i++)
            pixels[i] = m_palette[bytes[i]];
        break;
    case Samples::grey:
        for (int i = 0; i < columns; i++)
            pixels[i] = bytes[i] * 0x010101u;
        break;
    case Samples::grey_with_alpha:
        for (int i = 0; i < columns; i++) {
            const uint32_t alpha = bytes[2 * i + 1];
            pixels[i] = alpha ? (255 - alpha) << 24 | bytes[2 * i] * 0x010101u : clear;
        }
        break;
    case Samples::colour:
        for (int i = 0; i < columns; i++)
            pixels[i] = 0xFF000000 | uint32_t(bytes[3 * i] << 16 | bytes[3 * i + 1] << 8 | bytes[3 * i + 2]);
        break;
    case Samples::colour_with_alpha:
        for (int i = 0; i < columns; i++)
            pixels[i] = uint32_t(255 - bytes[4 * i + 3]) << 24 |
                        uint32_t(bytes[4 * i] << 16 | bytes[4 * i + 1] << 8 | bytes[4 * i + 2]);
        break;
    }
}

// --- Writing

PngWriter::~PngWriter()
{
    png_destroy_write_struct(&m_png, &m_info);
}

bool PngWriter::Begin(int width, int height, float resolution, bool with_transparency, std::span<const uint8_t> profile,
                      const std::string& profile_name)
{
    m_png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, leave, ignore);
    m_info = m_png ? png_create_info_struct(m_png) : nullptr;
    return m_info && run_guarded(png_jmpbuf(m_png), [&] {
               png_set_write_fn(m_png, &m_stream, write_bytes, flush);
               png_set_IHDR(m_png, m_info, png_uint_32(width), png_uint_32(height), 8,
                            with_transparency ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
                            PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
               const auto per_metre = png_uint_32(std::lround(double(resolution) / metres_per_inch));
               png_set_pHYs(m_png, m_info, per_metre, per_metre, PNG_RESOLUTION_METER);
               if (!profile.empty())
                   png_set_iCCP(m_png, m_info, profile_name.c_str(), PNG_COMPRESSION_TYPE_BASE, profile.data(),
                                png_uint_32(profile.size()));
               png_write_info(m_png, m_info);
               png_set_bgr(m_png);
               if (with_transparency)
                   png_set_invert_alpha(m_png);
               else
                   png_set_filler(m_png, 0, PNG_FILLER_AFTER); // the top bytes are left out
           });
}

bool PngWriter::WriteRow(uint32_t* pixels)
{
    return run_guarded(png_jmpbuf(m_png), [&] { png_write_row(m_png, reinterpret_cast<png_bytep>(pixels)); });
}

bool PngWriter::Finish()
{
    return run_guarded(png_jmpbuf(m_png), [this] { png_write_end(m_png, m_info); }) && m_stream.flush();
}
