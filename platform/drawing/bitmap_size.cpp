#include "platform/drawing/bitmap_size.h"

#include "platform/drawing/jpeg_codec.h"

#include <png.h>

#include <sstream>

int64_t encoded_pixel_count(std::span<const uint8_t> bytes)
{
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (png_image_begin_read_from_memory(&image, bytes.data(), bytes.size())) {
        const int64_t pixels = int64_t(image.width) * image.height;
        png_image_free(&image);
        return pixels;
    }
    std::istringstream stream(std::string(bytes.begin(), bytes.end()));
    JpegReader reader(stream);
    const bool is_jpeg = reader.Open(JpegReader::Inks::mixed) == JpegReader::State::sound;
    return is_jpeg ? int64_t(reader.width()) * reader.height() : 0;
}
