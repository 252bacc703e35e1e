#include "tavolin/document/pixels/resampling.h"

#include "platform/toolbox/fixed.h"
#include "platform/toolbox/memory.h"
#include "riplib/rip.h"
#include "tavolin/base/toolbox/alerts.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace
{

// The record in a paper texture's handle: a header, and rows of one byte a pixel.
constexpr int header_size = 22;
constexpr int width_at = 2, height_at = 4, rows_at = 18;

struct Texture {
    int width = 0;
    int height = 0;
    const uint8_t* rows = nullptr;
};

template <class Number>
Number number_at(const uint8_t* record, int offset)
{
    Number value;
    std::memcpy(&value, record + offset, sizeof value);
    return value;
}

template <class Number>
void put_number(uint8_t* record, int offset, Number value)
{
    std::memcpy(record + offset, &value, sizeof value);
}

// Nothing when the record does not hold what its header says.
Texture texture_in(Handle handle)
{
    const int64_t size = handle && *handle ? GetHandleSize(handle) : 0;
    if (size < header_size)
        return {};
    const int width = number_at<int16_t>(*handle, width_at), height = number_at<int16_t>(*handle, height_at);
    const int64_t rows = number_at<int32_t>(*handle, rows_at);
    if (width < 1 || height < 1 || rows < 0 || rows + int64_t(width) * height > size)
        return {};
    return {width, height, *handle + rows};
}

// Four pixels of a texture around a position. It goes on beyond its edges.
struct TextureTaps {
    TextureTaps(int64_t position, int size) : weight(cubic_weights_fixed()[position >> 8 & 0xFF])
    {
        const int first = int(position >> 16) - 1 + size;
        for (int tap = 0; tap < 4; ++tap)
            at[tap] = (first + tap) % size;
    }
    int at[4];
    const FixedCubicWeight& weight;
};

std::vector<TextureTaps> taps_of(int size, int new_size)
{
    const int64_t step = FixRatio(int16_t(size), int16_t(new_size));
    std::vector<TextureTaps> taps;
    for (int i = 0; i < new_size; ++i)
        taps.emplace_back(i * step, size);
    return taps;
}

void scale_rows(const Texture& texture, int height, int width, uint8_t* out)
{
    // All rows across first: each is used by several rows of the result.
    const std::vector<TextureTaps> across = taps_of(texture.width, width), down = taps_of(texture.height, height);
    std::vector<int16_t> scaled(size_t(texture.height) * width);
    for (int v = 0; v < texture.height; ++v) {
        const uint8_t* row = texture.rows + size_t(v) * texture.width;
        for (int h = 0; h < width; ++h) {
            int sum = 0;
            for (int tap = 0; tap < 4; ++tap)
                sum += across[h].weight[tap] * row[across[h].at[tap]];
            scaled[size_t(v) * width + h] = int16_t(sum >> 8);
        }
    }
    for (int v = 0; v < height; ++v)
        for (int h = 0; h < width; ++h) {
            int64_t sum = 0x20000;
            for (int tap = 0; tap < 4; ++tap)
                sum += int64_t(down[v].weight[tap]) * scaled[size_t(down[v].at[tap]) * width + h];
            *out++ = uint8_t(std::clamp<int64_t>(sum >> 18, 0, 255));
        }
}

} // namespace

Handle scale_texture_handle(Handle handle, Fixed factor)
{
    const Texture texture = texture_in(handle);
    const auto scaled = [factor](int size) { return (int64_t(size) * factor + 0x8000) >> 16; };
    const int64_t width = scaled(texture.width), height = scaled(texture.height);
    const bool stays = width == texture.width && height == texture.height;
    if (!texture.rows || stays || width < 1 || height < 1 || width > INT16_MAX || height > INT16_MAX)
        return nullptr;
    if (!RIP_instance().GetTileManager().memory_prep(height * width + header_size + texture.height * width * 2)) {
        show_alert_message(message_out_of_memory);
        return nullptr;
    }
    const Handle result = NewHandleClear(height * width + header_size);
    if (!result)
        return nullptr;
    put_number(*result, width_at, int16_t(width));
    put_number(*result, height_at, int16_t(height));
    put_number(*result, rows_at, int32_t(header_size));
    scale_rows(texture, int(height), int(width), *result + header_size);
    return result;
}
