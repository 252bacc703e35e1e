#include "tavolin/engine/paper_texture.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/bitmap.h"

#include <cstring>

namespace
{

constexpr size_t header_size = 22;
constexpr uint16_t texture_kind = 2;

enum HeaderOffset { kKind = 0, kWidth = 2, kHeight = 4, kOne = 8, kResolution = 10, kDataOffset = 18 };

uint32_t read_number(std::span<const uint8_t> block, size_t at, size_t size, bool high_first)
{
    uint32_t value = 0;
    for (size_t i = 0; i < size; ++i)
        value = value << 8 | block[at + (high_first ? i : size - 1 - i)];
    return value;
}

void write_number(std::vector<uint8_t>& block, size_t at, size_t size, uint32_t value)
{
    for (size_t i = size; i-- > 0; value >>= 8)
        block[at + i] = uint8_t(value);
}

// Where the samples of one side come from: pairs of neighbours and the weight of the second, or for a reduction
// the run of pixels that one new pixel covers.
struct Taps {
    int first = 0;
    std::vector<float> weights;
};

std::vector<Taps> seamless_taps(int from, int to)
{
    const double step = double(from) / to;
    const double reach = std::max(step, 1.0);
    std::vector<Taps> taps(size_t(to), Taps{});
    for (int i = 0; i < to; ++i) {
        const double centre = (i + 0.5) * step - 0.5;
        Taps& tap = taps[size_t(i)];
        tap.first = int(std::floor(centre - reach)) + 1;
        double sum = 0;
        for (int at = tap.first; at < centre + reach; ++at) {
            tap.weights.push_back(float(1 - std::abs(at - centre) / reach));
            sum += tap.weights.back();
        }
        for (float& weight : tap.weights)
            weight = float(weight / sum);
    }
    return taps;
}

} // namespace

uint8_t PaperTexture::Grey(int row, int column) const
{
    const size_t at = size_t(row) * size_t(width) + size_t(column);
    if (!colour)
        return pixels[at];
    uint32_t pixel;
    std::memcpy(&pixel, pixels.data() + at * 4, sizeof pixel);
    return uint8_t(((pixel >> 16 & 0xFF) + (pixel >> 8 & 0xFF) + (pixel & 0xFF) + 1) / 3);
}

std::optional<PaperTexture> read_paper_texture(std::span<const uint8_t> block, bool colour)
{
    if (block.size() < header_size)
        return std::nullopt;
    // Blocks that were converted while they were loaded have their low bytes first.
    const bool high_first = read_number(block, kKind, 2, true) == texture_kind;
    PaperTexture texture;
    texture.width = int16_t(read_number(block, kWidth, 2, high_first));
    texture.height = int16_t(read_number(block, kHeight, 2, high_first));
    texture.colour = colour;
    const int64_t offset = int32_t(read_number(block, kDataOffset, 4, high_first));
    if (texture.width <= 0 || texture.height <= 0 || offset < int64_t(header_size))
        return std::nullopt;
    const int64_t size = int64_t(texture.width) * texture.height * (colour ? 4 : 1);
    if (offset + size > int64_t(block.size()))
        return std::nullopt;
    texture.pixels.assign(block.begin() + offset, block.begin() + offset + size);
    if (colour && high_first) {
        for (size_t i = 0; i < texture.pixels.size(); i += 4)
            std::reverse(texture.pixels.begin() + i, texture.pixels.begin() + i + 4);
    }
    return texture;
}

std::vector<uint8_t> write_paper_texture(const PaperTexture& texture)
{
    std::vector<uint8_t> block(header_size + texture.pixels.size());
    write_number(block, kKind, 2, texture_kind);
    write_number(block, kWidth, 2, uint32_t(texture.width));
    write_number(block, kHeight, 2, uint32_t(texture.height));
    write_number(block, kOne, 2, 1);
    write_number(block, kResolution, 4, 72 << 16);
    write_number(block, kDataOffset, 4, header_size);
    std::copy(texture.pixels.begin(), texture.pixels.end(), block.begin() + header_size);
    if (texture.colour) {
        for (size_t i = header_size; i < block.size(); i += 4)
            std::reverse(block.begin() + i, block.begin() + i + 4);
    }
    return block;
}

PaperTexture in_colour(const PaperTexture& texture)
{
    if (texture.colour)
        return texture;
    PaperTexture coloured = {texture.width, texture.height, true, {}};
    coloured.pixels.reserve(texture.pixels.size() * 4);
    for (const uint8_t grey : texture.pixels)
        coloured.pixels.insert(coloured.pixels.end(), {grey, grey, grey, 0});
    return coloured;
}

PaperTexture in_grey(const PaperTexture& texture)
{
    PaperTexture grey = {texture.width, texture.height, false, {}};
    for (int v = 0; v < texture.height; ++v)
        for (int h = 0; h < texture.width; ++h)
            grey.pixels.push_back(texture.Grey(v, h));
    return grey;
}

PaperTexture scale_paper_texture(const PaperTexture& texture, Fixed factor)
{
    const auto scaled = [factor](int side) {
        return int(std::clamp<int64_t>((int64_t(side) * factor + 0x8000) >> 16, 1, 16382));
    };
    PaperTexture result;
    result.width = scaled(texture.width);
    result.height = scaled(texture.height);
    result.pixels.resize(size_t(result.width) * size_t(result.height));

    const std::vector<Taps> columns = seamless_taps(texture.width, result.width);
    const std::vector<Taps> rows = seamless_taps(texture.height, result.height);
    std::vector<float> narrowed(size_t(texture.height) * size_t(result.width));
    for (int v = 0; v < texture.height; ++v) {
        for (int h = 0; h < result.width; ++h) {
            const Taps& tap = columns[size_t(h)];
            float sum = 0;
            for (size_t i = 0; i < tap.weights.size(); ++i)
                sum += tap.weights[i] * texture.Grey(v, wrapped(tap.first + int(i), texture.width));
            narrowed[size_t(v) * size_t(result.width) + size_t(h)] = sum;
        }
    }
    for (int v = 0; v < result.height; ++v) {
        const Taps& tap = rows[size_t(v)];
        for (int h = 0; h < result.width; ++h) {
            float sum = 0;
            for (size_t i = 0; i < tap.weights.size(); ++i)
                sum += tap.weights[i] *
                       narrowed[size_t(wrapped(tap.first + int(i), texture.height)) * size_t(result.width) + size_t(h)];
            result.pixels[size_t(v) * size_t(result.width) + size_t(h)] = uint8_t(std::lround(sum));
        }
    }
    return result;
}

std::shared_ptr<const NativeBitmap> grain_picture(const PaperTexture& texture, int width, int height)
{
    auto picture = std::make_shared<NativeBitmap>(width, height);
    for (int v = 0; v < height; ++v)
        for (int h = 0; h < width; ++h)
            picture->Row(v)[h] = 0xFF000000 | texture.Grey(v % texture.height, h % texture.width) * 0x010101u;
    return picture;
}
