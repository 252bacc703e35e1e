#include "tavolin/document/view_sampling.h"

#include "riplib/combine/vectors.h"
#include "riplib/tile.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr uint32_t clear_white = 0xFFFFFFFF;
constexpr uint64_t one = uint64_t(1) << 32;

// The side of the square for each whole reduction. Every one divides a tile.
constexpr int square_sides[] = {0, 0, 2, 3, 4, 5, 6, 6, 8, 8, 10, 10, 12, 12, 12, 12, ViewSampler::longest_side};

// No run of a reduced view is longer: it stays in a tile, at most along the diagonal.
constexpr int longest_run = tile_size * 3 / 2;

uint64_t rounded_up_quotient(uint64_t value, uint64_t divisor)
{
    return (value + divisor - 1) / divisor;
}

// Sums over some rows or columns of a tile. Colours are weighed by opacity.
struct ChannelSums {
    uint32_t transparency[longest_run];
    uint32_t red[longest_run];
    uint32_t green[longest_run];
    uint32_t blue[longest_run];
};

[[FOR_WIDE_VECTORS]] void add_row(const uint32_t* pixels, int count, uint32_t always_opaque, ChannelSums& sums)
{
    for (int i = 0; i < count; ++i) {
        const uint32_t transparency = pixels[i] >> 24;
        const uint32_t weight = 255 - (transparency & ~always_opaque);
        sums.transparency[i] += transparency;
        sums.red[i] += weight * (pixels[i] >> 16 & 0xFF);
        sums.green[i] += weight * (pixels[i] >> 8 & 0xFF);
        sums.blue[i] += weight * (pixels[i] & 0xFF);
    }
}

void add_squares(const ChannelSums& columns, const int* first, int side, int count, ChannelSums& sums)
{
    for (int i = 0; i < count; ++i)
        for (int h = first[i] - first[0]; h < first[i] - first[0] + side; ++h) {
            sums.transparency[i] += columns.transparency[h];
            sums.red[i] += columns.red[h];
            sums.green[i] += columns.green[h];
            sums.blue[i] += columns.blue[h];
        }
}

// Quotients below 256 of numbers below 2^24 are exact in single precision once they are cut.
[[FOR_WIDE_VECTORS]] void take_means(const ChannelSums& sums, int pixels, uint32_t always_opaque, int count,
                                     uint32_t* out)
{
    const uint32_t most = uint32_t(pixels) * 255;
    for (int i = 0; i < count; ++i) {
        const uint32_t weight = most - (sums.transparency[i] & ~always_opaque);
        const float divisor = weight ? float(int(weight)) : 1.0f;
        const uint32_t transparency = uint32_t(int(float(int(sums.transparency[i])) / float(pixels)));
        const uint32_t red = uint32_t(int(float(int(sums.red[i])) / divisor));
        const uint32_t green = uint32_t(int(float(int(sums.green[i])) / divisor));
        const uint32_t blue = uint32_t(int(float(int(sums.blue[i])) / divisor));
        out[i] = weight ? transparency << 24 | red << 16 | green << 8 | blue : clear_white;
    }
}

} // namespace

ViewSampler::ViewSampler(Fixed zoom, bool averaged, bool ignore_transparency)
    : ignore_transparency_(ignore_transparency)
{
    const double reduction = 65536.0 / zoom;
    if (!averaged || reduction < 1.25)
        return;
    if (reduction < 2) {
        side_ = 2;
        group_ = reduction < 1.5 ? 4 : 2;
        squares_per_pixel_ = rounded_up_quotient(one * group_, group_ + 1);
    } else {
        side_ = square_sides[int(std::min(reduction, 16.0))];
        squares_per_pixel_ = rounded_up_quotient(one, side_);
    }
}

int ViewSampler::SquareAt(int64_t position, int length) const
{
    const int index = int(uint64_t(position) * squares_per_pixel_ >> 48);
    const int square = group_ ? index + index / group_ : index * side_;
    return std::min(square, std::max(length - side_, 0));
}

// A row of squares, from left to right: what they share is added up once.
void ViewSampler::ReadLevelMeans(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                                 uint32_t* out) const
{
    int columns[longest_run];
    for (int i = 0; i < count; ++i, x += scan.across_x)
        columns[i] = SquareAt(x, tile.columns);
    const int width = columns[count - 1] - columns[0] + side_;
    const uint32_t* row = tile.pixels + SquareAt(y, tile.rows) * tile.stride + columns[0];
    const uint32_t always_opaque = ignore_transparency_ ? 0xFFFFFFFF : 0;
    ChannelSums down = {}, squares = {};
    for (int v = 0; v < side_; ++v, row += tile.stride)
        add_row(row, width, always_opaque, down);
    add_squares(down, columns, side_, count, squares);
    take_means(squares, side_ * side_, always_opaque, count, out);
}

// Squares that lie anywhere: their first pixels are added up, then their second ones.
void ViewSampler::ReadTurnedMeans(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                                  uint32_t* out) const
{
    int squares[longest_run];
    for (int i = 0; i < count; ++i, x += scan.across_x, y += scan.across_y)
        squares[i] = SquareAt(y, tile.rows) * tile.stride + SquareAt(x, tile.columns);
    const uint32_t always_opaque = ignore_transparency_ ? 0xFFFFFFFF : 0;
    ChannelSums sums = {};
    uint32_t pixels[longest_run];
    for (int v = 0; v < side_; ++v)
        for (int h = 0; h < side_; ++h) {
            for (int i = 0; i < count; ++i)
                pixels[i] = tile.pixels[squares[i] + v * tile.stride + h];
            add_row(pixels, count, always_opaque, sums);
        }
    take_means(sums, side_ * side_, always_opaque, count, out);
}

const uint32_t* ViewSampler::Direct(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y) const
{
    const bool one_by_one = side_ == 1 && scan.across_x == 0x10000 && scan.across_y == 0;
    return one_by_one ? tile.pixels + (y >> 16) * tile.stride + (x >> 16) : nullptr;
}

void ViewSampler::Read(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                       uint32_t* out) const
{
    if (const uint32_t* pixels = Direct(tile, scan, x, y)) {
        std::memcpy(out, pixels, count * sizeof *out);
        return;
    }
    if (side_ == 1 && scan.across_y == 0) {
        const uint32_t* row = tile.pixels + (y >> 16) * tile.stride;
        for (int i = 0; i < count; ++i, x += scan.across_x)
            out[i] = row[x >> 16];
        return;
    }
    if (side_ == 1) {
        for (int i = 0; i < count; ++i, x += scan.across_x, y += scan.across_y)
            out[i] = tile.pixels[(y >> 16) * tile.stride + (x >> 16)];
        return;
    }
    if (scan.across_y == 0 && scan.across_x > 0)
        ReadLevelMeans(tile, scan, x, y, count, out);
    else
        ReadTurnedMeans(tile, scan, x, y, count, out);
}

void ViewSampler::Read(const tile_values& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                       uint8_t* out) const
{
    for (int i = 0; i < count; ++i, x += scan.across_x, y += scan.across_y) {
        if (side_ == 1) {
            out[i] = tile.values[(y >> 16) * tile.stride + (x >> 16)];
            continue;
        }
        const uint8_t* square = tile.values + SquareAt(y) * tile.stride + SquareAt(x);
        int sum = 0;
        for (int v = 0; v < side_; ++v)
            for (int h = 0; h < side_; ++h)
                sum += square[v * tile.stride + h];
        out[i] = uint8_t(sum / (side_ * side_));
    }
}
