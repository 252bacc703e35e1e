#include "platform/drawing/jpeg.h"

#include <cstdio>

#include <jpeglib.h>

#include <csetjmp>

namespace
{
struct JpegErrors : jpeg_error_mgr {
    jmp_buf leave;
};

[[noreturn]] void leave_decoder(j_common_ptr decoder)
{
    std::longjmp(static_cast<JpegErrors*>(decoder->err)->leave, 1);
}

void keep_quiet(j_common_ptr, int) {}

uint32_t pixel_of(const uint8_t* sample, int components)
{
    if (components == 3)
        return 0xFF000000 | uint32_t(sample[0]) << 16 | uint32_t(sample[1]) << 8 | sample[2];
    const auto mixed = [&](int ink) { return uint32_t(sample[ink] * sample[3] / 255); }; // inks are stored inverted
    return 0xFF000000 | mixed(0) << 16 | mixed(1) << 8 | mixed(2);
}
} // namespace

// Nothing between setjmp and the end has a destructor: the decoder leaves by a jump when the data is damaged.
std::unique_ptr<NativeBitmap> decode_jpeg(std::span<const uint8_t> bytes)
{
    std::unique_ptr<NativeBitmap> bitmap;
    std::vector<uint8_t> row;
    jpeg_decompress_struct decoder{};
    JpegErrors errors{};
    decoder.err = jpeg_std_error(&errors);
    errors.error_exit = leave_decoder;
    errors.emit_message = keep_quiet;
    if (setjmp(errors.leave) != 0) {
        jpeg_destroy_decompress(&decoder);
        return nullptr;
    }
    jpeg_create_decompress(&decoder);
    jpeg_mem_src(&decoder, bytes.data(), bytes.size());
    jpeg_read_header(&decoder, TRUE);
    const bool inks = decoder.jpeg_color_space == JCS_CMYK || decoder.jpeg_color_space == JCS_YCCK;
    decoder.out_color_space = inks ? JCS_CMYK : JCS_RGB;
    if (decoder.image_width <= 16382 && decoder.image_height <= 16382) {
        jpeg_start_decompress(&decoder);
        bitmap = std::make_unique<NativeBitmap>(int32_t(decoder.output_width), int32_t(decoder.output_height));
        row.resize(size_t(decoder.output_width) * size_t(decoder.output_components));
        while (decoder.output_scanline < decoder.output_height) {
            uint32_t* to = bitmap->Row(int32_t(decoder.output_scanline));
            uint8_t* rows[] = {row.data()};
            jpeg_read_scanlines(&decoder, rows, 1);
            for (size_t x = 0; x < decoder.output_width; ++x)
                to[x] = pixel_of(row.data() + x * size_t(decoder.output_components), decoder.output_components);
        }
        jpeg_finish_decompress(&decoder);
    }
    jpeg_destroy_decompress(&decoder);
    return bitmap;
}
