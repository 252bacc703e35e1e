#include "tavolin/document/compositing/view_sampling.h"

#include "riplib/combine/vectors.h"
#include "riplib/tile.h"
#include "tavolin/document/compositing/tile_means.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace
{

constexpr uint32_t clear_white = 0xFFFFFFFF;
constexpr uint64_t one = uint64_t(1) << 32;

// No run of a reduced view is longer: it stays in a tile, at most along the diagonal.
constexpr int longest_run = tile_size * 3 / 2;

uint64_t rounded_up_quotient(uint64_t value, uint64_t divisor)
{
    return (value + divisor - 1) / divisor;
}

// Of the pixels of a square, or of one of its columns. Colours are weighed by opacity.
struct ChannelSums {
    uint32_t blue, green, red, transparency;

    void operator+=(const ChannelSums& more)
    {
        blue += more.blue;
        green += more.green;
        red += more.red;
        transparency += more.transparency;
    }
};

constexpr int lanes = 8;
using Lanes [[gnu::vector_size(lanes * sizeof(uint32_t))]] = uint32_t;
using HalfLanes [[gnu::vector_size(lanes * sizeof(uint32_t))]] = uint16_t;

// Both factors are below 256; for such ones half the lanes' width is enough, and faster.
inline void add_product(Lanes& sum, const Lanes& a, const Lanes& b)
{
    sum += Lanes(HalfLanes(a) * HalfLanes(b));
}

// Of eight columns.
inline void store_sums(const Lanes& blue, const Lanes& green, const Lanes& red, const Lanes& transparency,
                       ChannelSums* sums)
{
    constexpr Lanes pairs = {0, 8, 1, 9, 4, 12, 5, 13}, next_pairs = {2, 10, 3, 11, 6, 14, 7, 15};
    constexpr Lanes fours = {0, 1, 8, 9, 4, 5, 12, 13}, next_fours = {2, 3, 10, 11, 6, 7, 14, 15};
    const Lanes colours = __builtin_shuffle(blue, green, pairs),
                next_colours = __builtin_shuffle(blue, green, next_pairs);
    const Lanes others = __builtin_shuffle(red, transparency, pairs),
                next_others = __builtin_shuffle(red, transparency, next_pairs);
    // Each holds a column, and the one four further.
    const Lanes columns[] = {__builtin_shuffle(colours, others, fours), __builtin_shuffle(colours, others, next_fours),
                             __builtin_shuffle(next_colours, next_others, fours),
                             __builtin_shuffle(next_colours, next_others, next_fours)};
    for (int i = 0; i < lanes / 2; ++i) {
        std::memcpy(&sums[i], &columns[i], sizeof *sums);
        std::memcpy(&sums[i + lanes / 2], reinterpret_cast<const ChannelSums*>(&columns[i]) + 1, sizeof *sums);
    }
}

// Adds up each of `count` columns of pixels. There is room for seven sums more.
[[FOR_WIDE_VECTORS]] void add_columns(const uint32_t* first_row, int stride, int rows, int count,
                                      uint32_t always_opaque, ChannelSums* sums)
{
    const int together = std::min(lanes, count);
    for (int done = 0; done < count; done += lanes) {
        const int from = std::min(done, count - together); // the last columns may be added up twice
        Lanes blue = {}, green = {}, red = {}, transparency = {};
        for (int v = 0; v < rows; ++v) {
            Lanes pixels = {};
            if (together == lanes)
                std::memcpy(&pixels, first_row + v * stride + from, sizeof pixels);
            else
                std::memcpy(&pixels, first_row + v * stride, size_t(together) * sizeof(uint32_t));
            __builtin_prefetch(first_row + (v + rows) * stride + from); // the next squares down
            const Lanes clear = pixels >> 24;
            const Lanes weight = 255 - (clear & ~always_opaque);
            transparency += clear;
            add_product(red, weight, pixels >> 16 & 0xFF);
            add_product(green, weight, pixels >> 8 & 0xFF);
            add_product(blue, weight, pixels & 0xFF);
        }
        store_sums(blue, green, red, transparency, sums + from);
    }
}

// Squares side by side, or overlapping: `offsets` leads to the first column of each.
void add_squares(const ChannelSums* columns, const int* offsets, int side, int count, ChannelSums* sums)
{
    for (int i = 0; i < count; ++i) {
        const ChannelSums* const first = columns + (offsets[i] - offsets[0]);
        ChannelSums sum = first[0];
        for (int h = 1; h < side; ++h)
            sum += first[h];
        sums[i] = sum;
    }
}

// Quotients below 256 of numbers below 2^24 are exact in single precision once they are cut.
[[FOR_WIDE_VECTORS]] void take_means(const ChannelSums* sums, int pixels, uint32_t always_opaque, int count,
                                     uint32_t* out)
{
    const uint32_t most = uint32_t(pixels) * 255;
    for (int i = 0; i < count; ++i) {
        const uint32_t weight = most - (sums[i].transparency & ~always_opaque);
        const float divisor = weight ? float(int(weight)) : 1.0f;
        const uint32_t transparency = uint32_t(int(float(int(sums[i].transparency)) / float(pixels)));
        const uint32_t red = uint32_t(int(float(int(sums[i].red)) / divisor));
        const uint32_t green = uint32_t(int(float(int(sums[i].green)) / divisor));
        const uint32_t blue = uint32_t(int(float(int(sums[i].blue)) / divisor));
        out[i] = weight ? transparency << 24 | red << 16 | green << 8 | blue : clear_white;
    }
}

// Most pictures are opaque; then the smallest squares need no weights.
[[FOR_WIDE_VECTORS]] bool are_opaque(const uint32_t* row, int stride, int count)
{
    uint32_t any = 0;
    for (int i = 0; i < count; ++i)
        any |= row[i] | row[stride + i];
    return any >> 24 == 0;
}

// Of the square at each column.
[[FOR_WIDE_VECTORS]] void take_plain_means(const uint32_t* row, int stride, int count, uint32_t* out)
{
    constexpr uint32_t red_and_blue = 0xFF00FF, green = 0xFF00;
    const uint32_t* const next = row + stride;
    for (int i = 0; i < count; ++i) {
        const uint32_t outer = (row[i] & red_and_blue) + (row[i + 1] & red_and_blue) + (next[i] & red_and_blue) +
                               (next[i + 1] & red_and_blue);
        const uint32_t middle = (row[i] & green) + (row[i + 1] & green) + (next[i] & green) + (next[i + 1] & green);
        out[i] = (outer >> 2 & red_and_blue) | (middle >> 2 & green);
    }
}

} // namespace

ViewSampler::ViewSampler(Fixed zoom, bool averaged, bool ignore_transparency)
    : ignore_transparency_(ignore_transparency)
{
    const double reduction = 65536.0 / zoom;
    constexpr double nearly_whole = 1.06; // and sharper without means
    if (!averaged || reduction < nearly_whole)
        return;
    // At least as far from each other as the positions that are shown: of squares that were left out, thin lines would
    // get gaps.
    constexpr double nearly = 0.01;
    distance_ = int(std::ceil(std::min(reduction, double(longest_side)) * 8 - nearly));
    side_ = (distance_ + 7) / 8;
    squares_per_pixel_ = rounded_up_quotient(one * 8, uint64_t(distance_));
}

// Squares are the same in every redraw. False: they are few, and nobody has looked at them yet.
bool ViewSampler::ReadKeptMeans(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                                uint32_t* out) const
{
    const TileMeans::Form form = {side_,     distance_,   ignore_transparency_, tile.first_row, tile.first_column,
                                  tile.rows, tile.columns};
    if (form.rows < side_ || form.columns < side_)
        return false;
    if (!*tile.means)
        *tile.means = TileMeans::Of(*tile.cells, form);
    const auto index_of = [](uint64_t scaled, int squares) { return std::min(int(scaled >> 48), squares - 1); };
    const int row = index_of(uint64_t(y) * squares_per_pixel_, form.SquaresDown()), across = form.SquaresAcross();
    const uint32_t* means = (*tile.means)->Row(row);
    if (!means && 2 * count < across)
        return false;
    if (!means)
        means = (*tile.means)->MakeRow(row, [&](uint32_t* made) {
            view_scan squares;
            squares.across_x = distance_ << 13;
            MakeMeans(tile, squares, 0, y, across, made);
        });
    if (!means)
        return false;
    uint64_t scaled = uint64_t(x) * squares_per_pixel_;
    for (int i = 0; i < count; ++i, scaled += uint64_t(scan.across_x) * squares_per_pixel_)
        out[i] = means[index_of(scaled, across)];
    return true;
}

void ViewSampler::ReadLevelMeans(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                                 uint32_t* out) const
{
    const bool may_be_kept = tile.means && distance_ >= 16; // else they are nearly as many as the pixels
    if (!(may_be_kept && ReadKeptMeans(tile, scan, x, y, count, out)))
        MakeMeans(tile, scan, x, y, count, out);
}

// A row of squares, from left to right: what they share is added up once.
void ViewSampler::MakeMeans(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                            uint32_t* out) const
{
    if (count <= 0)
        return;
    int columns[longest_run];
    uint64_t scaled = uint64_t(x) * squares_per_pixel_;
    for (int i = 0; i < count; ++i, scaled += uint64_t(scan.across_x) * squares_per_pixel_)
        columns[i] = SquareOf(scaled, tile.first_column, tile.columns);
    const int width = columns[count - 1] - columns[0] + side_;
    const uint32_t* const row = tile.Rows(SquareAt(y, tile.first_row, tile.rows), side_) + columns[0];
    if (side_ == 2 && tile.rows > 1 && tile.columns > 1 && are_opaque(row, tile.stride, width)) {
        uint32_t means[longest_run];
        take_plain_means(row, tile.stride, width - 1, means);
        for (int i = 0; i < count; ++i)
            out[i] = means[columns[i] - columns[0]];
        return;
    }
    const uint32_t always_opaque = ignore_transparency_ ? 0xFFFFFFFF : 0;
    ChannelSums down[longest_run + lanes], squares[longest_run];
    add_columns(row, tile.stride, side_, width, always_opaque, down);
    add_squares(down, columns, side_, count, squares);
    take_means(squares, side_ * side_, always_opaque, count, out);
}

// Squares that lie anywhere: the pixels of each are copied into a column.
void ViewSampler::ReadTurnedMeans(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                                  uint32_t* out) const
{
    const uint32_t always_opaque = ignore_transparency_ ? 0xFFFFFFFF : 0;
    uint32_t columns[longest_side * longest_side][lanes];
    ChannelSums squares[longest_run + lanes];
    for (int done = 0; done < count; done += lanes) {
        const int together = std::min(lanes, count - done);
        for (int i = 0; i < together; ++i, x += scan.across_x, y += scan.across_y) {
            const uint32_t* row =
                tile.Rows(SquareAt(y, tile.first_row, tile.rows), side_) + SquareAt(x, tile.first_column, tile.columns);
            for (int v = 0, place = 0; v < side_; ++v, row += tile.stride)
                for (int h = 0; h < side_; ++h)
                    columns[place++][i] = row[h];
        }
        add_columns(columns[0], lanes, side_ * side_, together, always_opaque, squares + done);
    }
    take_means(squares, side_ * side_, always_opaque, count, out);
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
