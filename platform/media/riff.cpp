#include "platform/media/riff.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace
{

// The widths of the header's fields, in order.
constexpr int header_fields[] = {4, 2, 2, 2, 2, 2, 4, 4, 4, 4, 2, 2, 2, 2, 2, 4, 2, 2, 2, 2, 4, 4, 4};

constexpr int height_place = 4;
constexpr int width_place = 6;
constexpr int resolution_place = 30;

template <class Value>
Value read(const void* bytes, int place)
{
    Value value;
    std::memcpy(&value, static_cast<const uint8_t*>(bytes) + place, sizeof value);
    return value;
}

void reverse_each(uint8_t* bytes, int64_t count, int width)
{
    for (int64_t i = 0; i < count; i++)
        std::reverse(bytes + i * width, bytes + (i + 1) * width);
}

} // namespace

bool riffOpenFile(std::istream& stream, int16_t* height, int16_t* width)
{
    uint8_t header[riff_header_size];
    stream.seekg(0);
    if (!stream.read(reinterpret_cast<char*>(header), sizeof header))
        return false;
    riffByteSwapHeader(header);
    const auto version = read<uint32_t>(header, 0);
    const auto found_height = read<int16_t>(header, height_place);
    const auto found_width = read<int16_t>(header, width_place);
    if (version >> 16 != 2 || found_height < 1 || found_width < 1)
        return false;
    *height = found_height;
    *width = found_width;
    return true;
}

void riffByteSwapHeader(void* header)
{
    auto* field = static_cast<uint8_t*>(header);
    for (const int width : header_fields) {
        std::reverse(field, field + width);
        field += width;
    }
}

void riffByteSwapPixMap(void* data, int32_t size)
{
    constexpr int rect_size = 8;
    if (size < rect_size)
        return;
    auto* bytes = static_cast<uint8_t*>(data);
    reverse_each(bytes, 4, 2);
    const int64_t height = read<int16_t>(bytes, 4) - read<int16_t>(bytes, 0);
    const int64_t width = read<int16_t>(bytes, 6) - read<int16_t>(bytes, 2);
    const int64_t samples = height * width;
    const int64_t left = size - rect_size;
    // The samples are as wide as there is room for; an empty picture is followed by whole words.
    if (left >= 4 * samples)
        reverse_each(bytes + rect_size, left / 4, 4);
    else if (left >= 2 * samples)
        reverse_each(bytes + rect_size, left / 2, 2);
}

double getPictureResolution(const void* header)
{
    return read<uint16_t>(header, resolution_place) + read<uint16_t>(header, resolution_place + 2) / 65536.0;
}
