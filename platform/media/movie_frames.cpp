#include "platform/media/movie_frames.h"

#include "platform/drawing/jpeg_codec.h"

#include <sstream>

// Rows of frames begin at the bottom, with three bytes a pixel, blue first.

bool decode_jpeg_frame(const std::vector<uint8_t>& bytes, MovieFrame& frame)
{
    std::istringstream stream(std::string(bytes.begin(), bytes.end()));
    JpegReader reader(stream);
    if (reader.Open() != JpegReader::State::sound || reader.width() != frame.width || reader.height() != frame.height)
        return false;
    frame.rows.resize(size_t(frame.row_bytes()) * size_t(frame.height));
    std::vector<uint32_t> pixels(size_t(frame.width));
    for (int32_t row = frame.height; row-- > 0;) {
        if (!reader.ReadRow(pixels.data()))
            return false;
        uint8_t* to = &frame.rows[size_t(row) * size_t(frame.row_bytes())];
        for (const uint32_t pixel : pixels)
            for (const int shift : {0, 8, 16})
                *to++ = uint8_t(pixel >> shift);
    }
    return true;
}

std::string encode_jpeg_frame(const uint8_t* rows, int32_t width, int32_t height)
{
    constexpr JpegSettings settings = {.quality = 0.92f};
    constexpr float usual_resolution = 72;
    std::ostringstream stream;
    JpegWriter writer(stream);
    if (!writer.Begin(width, height, settings, usual_resolution, {}))
        return {};
    const size_t row_bytes = size_t(3 * width + 3) / 4 * 4;
    std::vector<uint32_t> pixels(static_cast<size_t>(width));
    for (int32_t row = height; row-- > 0;) {
        const uint8_t* from = rows + size_t(row) * row_bytes;
        for (uint32_t& pixel : pixels) {
            pixel = uint32_t(from[0] | from[1] << 8 | from[2] << 16);
            from += 3;
        }
        if (!writer.WriteRow(pixels.data()))
            return {};
    }
    return writer.Finish() ? stream.str() : std::string();
}
