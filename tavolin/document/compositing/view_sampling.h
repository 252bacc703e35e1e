#pragma once

#include "riplib/tile.h"
#include "tavolin/document/compositing/tile_means.h"
#include "tavolin/document/compositing/view_scan.h"

#include <algorithm>
#include <cstdint>
#include <optional>

// Pixels in memory that a view shows: a tile, or rows that stand for one.
struct SampledPixels {
    const uint32_t* pixels = nullptr;
    int stride = 0;
    int rows = tile_size, columns = tile_size; // what belongs to the picture
    TileMeans* means = nullptr;                // kept of these pixels; where they are complete, nobody looks at others
};
struct SampledValues {
    const uint8_t* values = nullptr;
    int stride = 0;
};

// Reads runs of a view's pixels from a tile. Where the view shows the picture reduced, a pixel is the mean of a square
// of the tile's: so thin lines do not vanish. Squares never cross the border of a tile, nor that of the picture.
class ViewSampler
{
public:
    // Without `averaged` each pixel shows a single one.
    ViewSampler(Fixed zoom, bool averaged);

    int side() const { return m_side; } // of the squares: pixels that far from a position may count
    bool MixesPixels() const { return m_side > 1; }

    // `x` and `y` are the first position, 16.16 from the tile's corner; the run goes on by the scan's steps across.
    void Read(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count, uint32_t* out) const;

    // The pixels themselves, where the run shows them one by one; else null.
    const uint32_t* Direct(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y) const;

    // The form of the means that are worth keeping of a tile of so many rows and columns.
    std::optional<TileMeans::Form> KeptForm(const ViewScan& scan, int rows, int columns) const;
    // Whether all are there that a part of a level view needs to show a part of the tile.
    bool AreKept(const TileMeans& means, const ViewScan& scan, const Rect& area, const Rect& clip) const;

private:
    // The first row or column of the square that shows a position, of `length`.
    int SquareAt(int64_t position, int length = tile_size) const
    {
        return SquareOf(uint64_t(position) * m_squares_per_pixel, length);
    }
    // `scaled` is a position times the squares per pixel.
    int SquareOf(uint64_t scaled, int length) const
    {
        const auto index = uint32_t(scaled >> 48); // has no sign: a shift divides it
        return std::min(int(index * uint32_t(m_distance) / parts_of_pixel), std::max(length - m_side, 0));
    }
    int KeptRowAt(int64_t y, const TileMeans& means) const
    {
        return std::min(int(uint64_t(y) * m_squares_per_pixel >> 48), means.form().SquaresDown() - 1);
    }
    bool ReadKeptMeans(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count,
                       uint32_t* out) const;
    void MakeMeans(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count,
                   uint32_t* out) const;
    void ReadTurnedMeans(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count,
                         uint32_t* out) const;

    int m_side = 1;                   // of the squares
    int m_distance = parts_of_pixel;  // from one to the next: they may overlap
    uint64_t m_squares_per_pixel = 0; // in 2^-32
};

// The same for values, of which each pixel shows a single one.
void read_values(const SampledValues& tile, const ViewScan& scan, int64_t x, int64_t y, int count, uint8_t* out);
