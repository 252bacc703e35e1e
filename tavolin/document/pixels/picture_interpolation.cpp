#include "tavolin/document/pixels/picture_sampling.h"

#include "bristlon/host/functions.h"
#include "riplib/picture_database.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/pixels/picture_wrap.h"
#include "tavolin/document/pixels/resampling.h"

#include <algorithm>
#include <bit>

namespace
{

constexpr int red = 16, green = 8, blue = 0, transparency = 24; // shifts of the channels

int channel_of(uint32_t pixel, int shift, int mask = 0xFF)
{
    return int(pixel >> shift) & mask;
}

int lerp(int a, int b, int fraction)
{
    return a + (fraction * (b - a) >> 15);
}

// Downwards first, then across.
int lerp_channel(const uint32_t row0[2], const uint32_t row1[2], int fx, int fy, int shift, int mask = 0xFF)
{
    const auto column = [&](int i) {
        return lerp(channel_of(row0[i], shift, mask), channel_of(row1[i], shift, mask), fy);
    };
    return lerp(column(0), column(1), fx);
}

uint32_t lerp_packed(const PixelQuad& quad)
{
    uint32_t pixel = 0;
    for (const int shift : {20, 10, 0})
        pixel |= lerp_channel(quad.row0, quad.row1, quad.fx, quad.fy, shift, 0x3FF) << shift;
    return pixel;
}

// Integers and floats keep all 16 bits of the fractions.
double lerp_value(const double row0[2], const double row1[2], double fx, double fy)
{
    const double left = row0[0] + (row1[0] - row0[0]) * fy;
    const double right = row0[1] + (row1[1] - row0[1]) * fy;
    return left + (right - left) * fx;
}

double fraction_of(int64_t position)
{
    return (position & 0xFFFF) / 65536.0;
}

// Interpolates between colours times 16. `rounding` is half of what the first shift drops.
int lerp_times_16(const PixelQuad& quad, int shift, int rounding)
{
    const auto column = [&](int i) {
        const int above = channel_of(quad.row0[i], shift), below = channel_of(quad.row1[i], shift);
        return above * 16 + ((quad.fy * (below - above) + rounding) >> 11);
    };
    const int left = column(0), right = column(1);
    return left + ((quad.fx * (right - left) + rounding * 16) >> 15);
}

// To the nearest value: paint that is smeared is read between pixels again and again, and would change its hue.
uint32_t nearest_channel(const PixelQuad& quad, int shift)
{
    constexpr int almost_half = 7;
    return uint32_t((lerp_times_16(quad, shift, 1024) + almost_half) >> 4) << shift;
}

// The colours of a 2 x 2 square that count: a clear pixel takes that of its neighbour.
class ClearAwareQuad
{
public:
    ClearAwareQuad(PixelQuad quad, uint32_t clear) : m_quad(quad)
    {
        for (int i = 0; i < 2; ++i) {
            const bool above = quad.row0[i] >> 24 != clear, below = quad.row1[i] >> 24 != clear;
            m_has_colour[i] = above || below;
            if (!above)
                TakeColour(m_quad.row0[i], m_quad.row1[i]);
            if (!below)
                TakeColour(m_quad.row1[i], m_quad.row0[i]);
        }
        for (int i = 0; i < 2; ++i)
            if (!m_has_colour[i] && m_has_colour[1 - i]) {
                TakeColour(m_quad.row0[i], m_quad.row0[1 - i]);
                TakeColour(m_quad.row1[i], m_quad.row1[1 - i]);
            }
    }

    bool HasColour() const { return m_has_colour[0] || m_has_colour[1]; }
    const PixelQuad& get() const { return m_quad; }

private:
    static void TakeColour(uint32_t& pixel, uint32_t from) { pixel = (pixel & 0xFF000000) | (from & 0x00FFFFFF); }

    PixelQuad m_quad;
    bool m_has_colour[2];
};

const layer* masked_layer(const PictureRecord* source)
{
    const auto* object = dynamic_cast<const layer*>(source);
    return object && object->extendable ? object : nullptr;
}

// In the top byte. That of a document's pixels is the selection: none of them is clear.
uint32_t clear_value(const PictureRecord* source)
{
    constexpr uint32_t no_value = 256;
    if (source->is_canvas)
        return no_value;
    const layer* object = masked_layer(source);
    return object && object->masking_inverted ? 0 : 255;
}

// One value from the 4 x 4 pixels: first each column, in single precision, then across.
template <class Channel>
double cubic_sum(const PixelBlock& block, Channel&& channel)
{
    const CubicWeight& down = cubic_weights()[block.fy >> 4];
    const CubicWeight& across = cubic_weights()[block.fx >> 4];
    double sum = 0;
    for (int h = 0; h < 4; ++h) {
        float column = 0;
        for (int v = 0; v < 4; ++v)
            column += down[v] * float(channel(block.rows[v][h]));
        sum += across[h] * column;
    }
    return sum;
}

uint32_t cubic_channel(const PixelBlock& block, int shift, int most)
{
    const double sum = cubic_sum(block, [&](uint32_t pixel) { return channel_of(pixel, shift, most); });
    return uint32_t(std::clamp(sum + 0.5, 0.0, double(most))) << shift;
}

uint32_t sample_by_type(const PictureRecord* source, int index, const picture_database& plane, Fixed x, Fixed y)
{
    const IPictureDatabase* database = database_ref_get(plane);
    if (!database)
        return 0;
    const PixelBlock block = gather_block4x4_fixed(*source, index, x, y);
    switch (database->GetType()) {
    case tile_data_colour:
        return bicubic_kernel_argb8(block);
    case tile_data_integers:
        return bicubic_kernel_int32(block, database->GetMinVal(), database->GetMaxVal());
    case tile_data_floats:
        return bicubic_kernel_float(block, database->GetMinVal(), database->GetMaxVal());
    case tile_data_packed_colour:
        return bicubic_kernel_rgb10(block);
    }
    return 0;
}

} // namespace

uint32_t lerp_pixel_quad(const uint32_t row0[2], const uint32_t row1[2], int fx, int fy)
{
    uint32_t pixel = 0;
    for (const int shift : {transparency, red, green, blue})
        pixel |= uint32_t(lerp_channel(row0, row1, fx, fy, shift)) << shift;
    return pixel;
}

uint32_t sample_picture_bilinear(const PictureRecord* source, Fixed x, Fixed y)
{
    const PixelQuad quad = gather_quad_fixed(*source, kPixelDatabase, x, y);
    return lerp_pixel_quad(quad.row0, quad.row1, quad.fx, quad.fy);
}

uint32_t sample_picture_bilinear_typed(const PictureRecord* source, Fixed x, Fixed y)
{
    const IPictureDatabase* database = database_ref_get(source->pixels);
    if (!database)
        return 0;
    const PixelQuad quad = gather_quad_fixed(*source, kPixelDatabase, x, y);
    const FixedPosition first = SampleArea(*source, nullptr, 0).FirstOf(*source, x, y, 2);
    const auto interpolated = [&](auto&& value_of) {
        const double row0[] = {double(value_of(quad.row0[0])), double(value_of(quad.row0[1]))};
        const double row1[] = {double(value_of(quad.row1[0])), double(value_of(quad.row1[1]))};
        return lerp_value(row0, row1, fraction_of(first.x), fraction_of(first.y));
    };
    switch (database->GetType()) {
    case tile_data_integers:
        return uint32_t(int32_t(interpolated([](uint32_t word) { return int32_t(word); }) + 0.5));
    case tile_data_floats:
        return std::bit_cast<uint32_t>(float(interpolated([](uint32_t word) { return std::bit_cast<float>(word); })));
    case tile_data_packed_colour:
        return lerp_packed(quad);
    default:
        return lerp_pixel_quad(quad.row0, quad.row1, quad.fx, quad.fy) & 0x00FFFFFF;
    }
}

uint32_t sample_picture_bilinear_clear(const PictureRecord* source, Fixed x, Fixed y)
{
    const PixelQuad quad = gather_quad_fixed(*source, kPixelDatabase, x, y);
    const ClearAwareQuad coloured(quad, clear_value(source));
    uint32_t pixel = nearest_channel(quad, transparency);
    if (coloured.HasColour())
        for (const int shift : {red, green, blue})
            pixel |= nearest_channel(coloured.get(), shift);
    return pixel;
}

void sample_picture_bilinear_rgb12(const PictureRecord* source, Fixed x, Fixed y, int16_t out[3])
{
    const PixelQuad quad = gather_quad_fixed(*source, kPixelDatabase, x, y);
    int i = 0;
    for (const int shift : {red, green, blue})
        out[i++] = int16_t(lerp_times_16(quad, shift, 0));
}

void sample_picture_bilinear_argb12(const PictureRecord* source, Fixed x, Fixed y, int16_t out[4])
{
    const PixelQuad quad = gather_quad_fixed(*source, kPixelDatabase, x, y);
    int i = 0;
    for (const int shift : {red, green, blue, transparency})
        out[i++] = int16_t(lerp_times_16(quad, shift, 1024));
}

void sample_picture_bilinear_argb12_clear(const PictureRecord* source, Fixed x, Fixed y, int16_t out[4])
{
    const layer* object = masked_layer(source);
    if (!object || !object->masking_on) {
        sample_picture_bilinear_argb12(source, x, y, out);
        return;
    }
    const PixelQuad quad = gather_quad_fixed(*source, kPixelDatabase, x, y);
    const ClearAwareQuad coloured(quad, clear_value(source));
    int i = 0;
    for (const int shift : {red, green, blue})
        out[i++] = coloured.HasColour() ? int16_t(lerp_times_16(coloured.get(), shift, 1024)) : 0;
    out[i] = int16_t(lerp_times_16(quad, transparency, 1024));
}

uint32_t bicubic_kernel_argb8(const PixelBlock& block)
{
    return cubic_channel(block, transparency, 255) | cubic_channel(block, red, 255) | cubic_channel(block, green, 255) |
           cubic_channel(block, blue, 255);
}

uint32_t bicubic_kernel_rgb10(const PixelBlock& block)
{
    return cubic_channel(block, 20, 1023) | cubic_channel(block, 10, 1023) | cubic_channel(block, 0, 1023);
}

uint32_t bicubic_kernel_int32(const PixelBlock& block, double minimum, double maximum)
{
    const double sum = cubic_sum(block, [](uint32_t word) { return word; });
    return uint32_t(int64_t(std::min(std::max(sum + 0.5, minimum), maximum)));
}

uint32_t bicubic_kernel_float(const PixelBlock& block, double minimum, double maximum)
{
    const double sum = cubic_sum(block, [](uint32_t word) { return std::bit_cast<float>(word); });
    return std::bit_cast<uint32_t>(float(std::min(std::max(sum, minimum), maximum)));
}

uint32_t sample_picture_bicubic(const PictureRecord* source, Fixed x, Fixed y)
{
    return bicubic_kernel_argb8(gather_block4x4_fixed(*source, kPixelDatabase, x, y));
}

uint32_t sample_picture_bicubic_clear(const PictureRecord* source, Fixed x, Fixed y)
{
    const PixelBlock block = gather_block4x4_fixed(*source, kPixelDatabase, x, y);
    const auto opacity = [](uint32_t pixel) { return 255 - channel_of(pixel, transparency); };
    uint32_t sample = cubic_channel(block, transparency, 255);
    if (sample == 0xFF000000)
        return sample;
    const double total = cubic_sum(block, opacity);
    for (const int shift : {red, green, blue}) {
        const double sum = cubic_sum(block, [&](uint32_t pixel) { return opacity(pixel) * channel_of(pixel, shift); });
        sample |= uint32_t(std::clamp(sum / total + 0.5, 0.0, 255.0)) << shift;
    }
    return sample;
}

uint32_t sample_picture_pixel(const PictureRecord* source, Fixed x, Fixed y)
{
    return sample_by_type(source, kDepthDatabase, source->depth_plane, x, y);
}

uint32_t sample_picture_digital_wet_pixel(const PictureRecord* source, Fixed x, Fixed y)
{
    return sample_by_type(source, kWetDatabase, source->digital_wet_plane, x, y);
}

uint32_t sample_picture_wet_pixel(const PictureRecord* source, Fixed x, Fixed y)
{
    return sample_by_type(source, kSecondDatabase, source->wet_plane, x, y);
}
