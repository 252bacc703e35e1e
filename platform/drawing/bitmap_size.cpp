#include "platform/drawing/bitmap_size.h"

#include "platform/drawing/jpeg_codec.h"

#include <png.h>

#include <cstdlib>
#include <cstring>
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
    if (bytes.size() >= 26 && bytes[0] == 'B' && bytes[1] == 'M') {
        int32_t sides[2];
        std::memcpy(sides, &bytes[18], sizeof sides);
        return std::abs(int64_t(sides[0]) * sides[1]); // rows from the top down count below 0
    }
    std::istringstream stream(std::string(bytes.begin(), bytes.end()));
    JpegReader reader(stream);
    const bool is_jpeg = reader.Open(JpegReader::Inks::mixed) == JpegReader::State::sound;
    return is_jpeg ? int64_t(reader.width()) * reader.height() : 0;
}
