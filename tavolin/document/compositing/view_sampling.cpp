#include "tavolin/document/compositing/view_sampling.h"

#include "platform/drawing/vectors.h"
#include "platform/toolbox/fixed.h"
#include "riplib/tile.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <numeric>

namespace
{

constexpr int longest_side = 16;
constexpr uint64_t one = uint64_t(1) << 32;

// No run of a reduced view is longer: it stays in a tile, at most along the diagonal.
constexpr int longest_run = tile_size * 3 / 2;

uint64_t rounded_up_quotient(uint64_t value, uint64_t divisor)
{
    return (value + divisor - 1) / divisor;
}

// The sums of the largest squares still have room in half a word.
constexpr uint32_t every_other_byte = 0x00FF00FF;
static_assert(longest_side * longest_side * 0xFF <= 0xFFFF);

// Adds up each of some columns of pixels: red and blue together, and green.
[[FOR_WIDE_VECTORS]] void add_columns(const uint32_t* first_row, int stride, int rows, int count, uint32_t* red_blue,
                                      uint32_t* green)
{
    std::fill_n(red_blue, count, 0u);
    std::fill_n(green, count, 0u);
    for (int v = 0; v < rows; ++v, first_row += stride)
        for (int i = 0; i < count; ++i) {
            red_blue[i] += first_row[i] & every_other_byte;
            green[i] += first_row[i] >> 8 & 0xFF;
        }
}

// Quotients below 256 of such numbers are exact in single precision once they are cut.
[[FOR_WIDE_VECTORS]] void take_means(const uint32_t* red_blue, const uint32_t* green, int pixels, int count,
                                     uint32_t* out)
{
    const auto mean = [divisor = float(pixels)](uint32_t sum) { return uint32_t(int(float(int(sum)) / divisor)); };
    for (int i = 0; i < count; ++i)
        out[i] = mean(red_blue[i] >> 16) << 16 | mean(green[i]) << 8 | mean(red_blue[i] & 0xFFFF);
}

} // namespace

ViewSampler::ViewSampler(Fixed zoom, bool averaged)
{
    const Fixed reduction = FixDiv(one_pixel, zoom);
    constexpr Fixed nearly_whole = 0x10F5C; // 1.06, and sharper without means
    if (!averaged || reduction < nearly_whole)
        return;
    // As far from each other as the positions that are shown: of squares that were left out, thin lines would get gaps,
    // and of those that show twice, notches. But 33% shows a little more than three pixels in one.
    constexpr Fixed nearly = 82;
    const Fixed distance = std::min(reduction, longest_side * one_pixel);
    const Fixed whole = (distance + one_pixel / 2) / one_pixel * one_pixel;
    m_distance = std::abs(distance - whole) < nearly ? whole : distance;
    m_side = (m_distance + one_pixel - 1) / one_pixel;
    m_squares_per_pixel = rounded_up_quotient(one * one_pixel, uint64_t(m_distance));
}

// Those whose middles lie in a tile that begins at `corner` and has `length` rows or columns of the picture.
ViewSampler::Squares ViewSampler::SquaresIn(int corner, int length) const
{
    constexpr int beside_middle = one_pixel / 16; // where `ViewScan` looks
    const auto first_behind = [this](int border) {
        const int64_t way = int64_t(border) * one_pixel - m_distance / 2 - beside_middle;
        return way > 0 ? int((way + m_distance - 1) / m_distance) : 0;
    };
    const int first = first_behind(corner);
    const int count = std::max(first_behind(corner + length) - first, 1);
    if (length < tile_size && m_distance % one_pixel == 0) // else a part of a pixel would blur them
        length = std::max((first + count) * (m_distance / one_pixel) - corner, 1);
    return {first, count, length};
}

std::optional<TileMeans::Form> ViewSampler::KeptForm(const ViewScan& scan, Point corner, int rows, int columns) const
{
    constexpr int least_distance = 2 * one_pixel; // else they are nearly as many as the pixels
    const bool is_level = scan.across_y == 0 && scan.across_x > 0;
    if (!is_level || m_distance < least_distance)
        return {};
    return TileMeans::Form{m_distance, rows, columns, corner, SquaresIn(corner.h, columns), SquaresIn(corner.v, rows)};
}

bool ViewSampler::AreKept(const TileMeans& means, const ViewScan& scan, const Rect& area, const Rect& clip) const
{
    for (int v = area.top; v < area.bottom; ++v) {
        const int64_t y = scan.Y(0, v);
        if (y >> 16 >= clip.top && y >> 16 < clip.bottom && !means.Row(KeptRowAt(y, means.form())))
            return false;
    }
    return true;
}

// Squares are the same in every redraw. False: they are few, and nobody has looked at them yet.
bool ViewSampler::ReadKeptMeans(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count,
                                uint32_t* out) const
{
    const TileMeans::Form& form = tile.means->form();
    const int row = KeptRowAt(y, form);
    const uint32_t* means = tile.means->Row(row);
    if (!means && 2 * count < form.across.count)
        return false;
    if (!means)
        means = tile.means->MakeRow(row, [&](uint32_t* made) {
            int columns[tile_size];
            std::iota(columns, columns + form.across.count, 0);
            MakeMeans(tile, form.down, row, form.across, columns, form.across.count, made);
        });
    if (!means)
        return false;
    if (count <= 0)
        return true;
    uint64_t scaled = Scaled(x, form.corner.h);
    out[0] = means[IndexOf(scaled, form.across)]; // no other may lie before them
    const auto first = uint32_t(form.across.first), last = uint32_t(form.across.count - 1);
    for (int i = 1; i < count; ++i) {
        scaled += uint64_t(scan.across_x) * m_squares_per_pixel;
        out[i] = means[std::min(uint32_t(scaled >> 48) - first, last)];
    }
    return true;
}

void ViewSampler::ReadLevelMeans(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count,
                                 uint32_t* out) const
{
    const Squares across = SquaresIn(tile.corner.h, tile.columns), down = SquaresIn(tile.corner.v, tile.rows);
    int columns[longest_run];
    uint64_t scaled = Scaled(x, tile.corner.h);
    for (int i = 0; i < count; ++i, scaled += uint64_t(scan.across_x) * m_squares_per_pixel)
        columns[i] = IndexOf(scaled, across);
    MakeMeans(tile, down, IndexOf(Scaled(y, tile.corner.v), down), across, columns, count, out);
}

// A row of squares, from left to right: what they share is added up once.
void ViewSampler::MakeMeans(const SampledPixels& tile, const Squares& down, int row, const Squares& across,
                            const int* columns, int count, uint32_t* out)
{
    if (count <= 0)
        return;
    const auto side_of = [](int length, const Squares& squares) {
        const int side = int(rounded_up_quotient(uint64_t(squares.length), uint64_t(squares.count)));
        return std::min({side, longest_side, length});
    };
    const int high = side_of(tile.rows, down), wide = side_of(tile.columns, across);
    // The last ones end with the tile, and so with the picture: its border is seen more than what lies beside it.
    const int lowest = tile.rows - high, rightmost = tile.columns - wide;
    const int top = row + 1 < down.count ? std::min(row * down.length / down.count, lowest) : lowest;
    const int distance = int(rounded_up_quotient(uint64_t(across.length) * one_pixel, uint64_t(across.count)));
    const auto first_of = [&](int column) {
        return column + 1 < across.count ? std::min(column * distance / one_pixel, rightmost) : rightmost;
    };
    const int left = first_of(columns[0]);
    const int width = first_of(columns[count - 1]) - left + wide;
    uint32_t red_blue[tile_size], green[tile_size];
    add_columns(tile.pixels + top * tile.stride + left, tile.stride, high, width, red_blue, green);
    uint32_t red_blue_sums[longest_run], green_sums[longest_run];
    for (int i = 0; i < count; ++i) {
        const int first = first_of(columns[i]) - left;
        uint32_t sums[2] = {};
        for (int h = first; h < first + wide; ++h) {
            sums[0] += red_blue[h];
            sums[1] += green[h];
        }
        red_blue_sums[i] = sums[0];
        green_sums[i] = sums[1];
    }
    take_means(red_blue_sums, green_sums, high * wide, count, out);
}

// Squares that lie anywhere: around each position, as far as the tile has them.
void ViewSampler::ReadTurnedMeans(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count,
                                  uint32_t* out) const
{
    const int high = std::min(m_side, tile.rows), wide = std::min(m_side, tile.columns);
    const int64_t to_corner = 0x8000 - m_side * 0x8000;
    uint32_t red_blue[longest_run], green[longest_run];
    for (int i = 0; i < count; ++i, x += scan.across_x, y += scan.across_y) {
        const int top = std::clamp(int((y + to_corner) >> 16), 0, tile.rows - high);
        const int left = std::clamp(int((x + to_corner) >> 16), 0, tile.columns - wide);
        const uint32_t* row = tile.pixels + top * tile.stride + left;
        uint32_t sums[2] = {};
        for (int v = 0; v < high; ++v, row += tile.stride)
            for (int h = 0; h < wide; ++h) {
                sums[0] += row[h] & every_other_byte;
                sums[1] += row[h] >> 8 & 0xFF;
            }
        red_blue[i] = sums[0];
        green[i] = sums[1];
    }
    take_means(red_blue, green, high * wide, count, out);
}

const uint32_t* ViewSampler::Direct(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y) const
{
    const bool one_by_one = m_side == 1 && scan.across_x == 0x10000 && scan.across_y == 0;
    return one_by_one ? tile.pixels + (y >> 16) * tile.stride + (x >> 16) : nullptr;
}

void ViewSampler::Read(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count,
                       uint32_t* out) const
{
    if (const uint32_t* pixels = Direct(tile, scan, x, y)) {
        std::memcpy(out, pixels, count * sizeof *out);
        return;
    }
    if (m_side == 1 && scan.across_y == 0) {
        const uint32_t* row = tile.pixels + (y >> 16) * tile.stride;
        for (int i = 0; i < count; ++i, x += scan.across_x)
            out[i] = row[x >> 16];
        return;
    }
    if (m_side == 1) {
        for (int i = 0; i < count; ++i, x += scan.across_x, y += scan.across_y)
            out[i] = tile.pixels[(y >> 16) * tile.stride + (x >> 16)];
        return;
    }
    if (scan.across_y != 0 || scan.across_x <= 0)
        ReadTurnedMeans(tile, scan, x, y, count, out);
    else if (!tile.means || !ReadKeptMeans(tile, scan, x, y, count, out))
        ReadLevelMeans(tile, scan, x, y, count, out);
}

void read_values(const SampledValues& tile, const ViewScan& scan, int64_t x, int64_t y, int count, uint8_t* out)
{
    for (int i = 0; i < count; ++i, x += scan.across_x, y += scan.across_y)
        out[i] = tile.values[(y >> 16) * tile.stride + (x >> 16)];
}
