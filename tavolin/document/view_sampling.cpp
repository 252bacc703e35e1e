#include "tavolin/document/view_sampling.h"

#include "riplib/tile.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr uint32_t clear_white = 0xFFFFFFFF;
constexpr uint64_t one = uint64_t(1) << 32;

// The side of the square for each whole reduction. Every one divides a tile.
constexpr int square_sides[] = {0, 0, 2, 3, 4, 5, 6, 6, 8, 8, 10, 10, 12, 12, 12, 12, 16};

// Longest run that is read at once: a tile's width.
constexpr int longest_run = tile_size;

uint64_t rounded_up_quotient(uint64_t value, uint64_t divisor)
{
    return (value + divisor - 1) / divisor;
}

// Sums the four channels of each column over some rows.
void add_columns(const tile_pixels& tile, int row, int column, int rows, int columns, uint16_t* sums)
{
    std::fill_n(sums, columns * 4, uint16_t(0));
    for (int v = 0; v < rows; ++v) {
        const auto* bytes = reinterpret_cast<const uint8_t*>(tile.pixels + (row + v) * tile.stride + column);
        for (int i = 0; i < columns * 4; ++i)
            sums[i] = uint16_t(sums[i] + bytes[i]);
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
    mean_factor_ = one / (side_ * side_) + 1;
}

int ViewSampler::SquareAt(int64_t position) const
{
    const int index = int(uint64_t(position) * squares_per_pixel_ >> 48);
    return group_ ? index + index / group_ : index * side_;
}

uint32_t ViewSampler::MeanOfSums(uint32_t transparency, uint32_t red, uint32_t green, uint32_t blue) const
{
    const auto mean = [this](uint32_t sum) { return uint32_t(sum * mean_factor_ >> 32); };
    return mean(transparency) << 24 | mean(red) << 16 | mean(green) << 8 | mean(blue);
}

uint32_t ViewSampler::Mean(const tile_pixels& tile, int column, int row) const
{
    uint32_t weight = 0, transparency = 0, red = 0, green = 0, blue = 0;
    for (int v = 0; v < side_; ++v) {
        const uint32_t* pixel = tile.pixels + (row + v) * tile.stride + column;
        for (int h = 0; h < side_; ++h, ++pixel) {
            const uint32_t opacity = ignore_transparency_ ? 255 : 255 - (*pixel >> 24);
            transparency += *pixel >> 24;
            weight += opacity;
            red += opacity * (*pixel >> 16 & 0xFF);
            green += opacity * (*pixel >> 8 & 0xFF);
            blue += opacity * (*pixel & 0xFF);
        }
    }
    if (weight == 0)
        return clear_white;
    return transparency / (side_ * side_) << 24 | red / weight << 16 | green / weight << 8 | blue / weight;
}

// A row of squares. Only those that are partly clear need the weights of their pixels.
void ViewSampler::ReadMeans(const tile_pixels& tile, int row, const int* columns, int count, uint32_t* out) const
{
    const auto [least, most] = std::minmax(columns[0], columns[count - 1]);
    uint16_t sums[4 * longest_run];
    add_columns(tile, row, least, side_, most - least + side_, sums);

    const uint32_t all_clear = 255 * side_ * side_;
    for (int i = 0; i < count; ++i) {
        const uint16_t* square = sums + (columns[i] - least) * 4;
        uint32_t sum[4] = {};
        for (int h = 0; h < side_; ++h)
            for (int channel = 0; channel < 4; ++channel)
                sum[channel] += square[h * 4 + channel];
        const auto [blue, green, red, transparency] = sum;
        if (transparency == 0 || ignore_transparency_)
            out[i] = MeanOfSums(transparency, red, green, blue);
        else
            out[i] = transparency == all_clear ? clear_white : Mean(tile, columns[i], row);
    }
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
    if (scan.across_y == 0 && count <= longest_run) {
        int columns[longest_run];
        for (int i = 0; i < count; ++i, x += scan.across_x)
            columns[i] = SquareAt(x);
        ReadMeans(tile, SquareAt(y), columns, count, out);
        return;
    }
    for (int i = 0; i < count; ++i, x += scan.across_x, y += scan.across_y)
        out[i] = Mean(tile, SquareAt(x), SquareAt(y));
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
