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
    Point corner = {};                         // from where squares are counted: that of the picture has to lie there
    TileMeans* means = nullptr;                // kept of these pixels; where they are complete, nobody looks at others
};
struct SampledValues {
    const uint8_t* values = nullptr;
    int stride = 0;
};

// Reads runs of a view's pixels from a tile. Where the view shows the picture reduced, a pixel is the mean of a square
// of the tile's: so thin lines do not vanish. Squares never cross the border of a tile, nor that of the picture. In
// level views each shows once: those of a tile are moved a little to fill it, by less than a pixel of the view.
class ViewSampler
{
public:
    // Without `averaged` each pixel shows a single one.
    ViewSampler(Fixed zoom, bool averaged);

    int reach() const { return m_side + 1; } // pixels that far from a position may count
    bool MixesPixels() const { return m_side > 1; }

    // `x` and `y` are the first position, 16.16 from the tile's corner; the run goes on by the scan's steps across.
    void Read(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count, uint32_t* out) const;

    // The pixels themselves, where the run shows them one by one; else null.
    const uint32_t* Direct(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y) const;

    // The form of the means that are worth keeping of a tile of so many rows and columns, which begins at `corner` of
    // the picture.
    std::optional<TileMeans::Form> KeptForm(const ViewScan& scan, Point corner, int rows, int columns) const;
    // Whether all are there that a part of a level view needs to show a part of the tile.
    bool AreKept(const TileMeans& means, const ViewScan& scan, const Rect& area, const Rect& clip) const;

private:
    using Squares = TileMeans::Squares;

    static constexpr Fixed one_pixel = 0x10000;

    // A position times the squares per pixel: the upper 16 bits number the square that shows it.
    uint64_t Scaled(int64_t position, int corner) const
    {
        return uint64_t(position + corner * 65536LL) * m_squares_per_pixel;
    }
    // Among those of a tile.
    static int IndexOf(uint64_t scaled, const Squares& squares)
    {
        return std::clamp(int(scaled >> 48) - squares.first, 0, squares.count - 1);
    }
    Squares SquaresIn(int corner, int length) const;
    int KeptRowAt(int64_t y, const TileMeans::Form& form) const { return IndexOf(Scaled(y, form.corner.v), form.down); }
    bool ReadKeptMeans(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count,
                       uint32_t* out) const;
    void ReadLevelMeans(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count,
                        uint32_t* out) const;
    static void MakeMeans(const SampledPixels& tile, const Squares& down, int row, const Squares& across,
                          const int* columns, int count, uint32_t* out);
    void ReadTurnedMeans(const SampledPixels& tile, const ViewScan& scan, int64_t x, int64_t y, int count,
                         uint32_t* out) const;

    int m_side = 1;                   // of the squares
    Fixed m_distance = one_pixel;     // from one to the next: they may overlap
    uint64_t m_squares_per_pixel = 0; // in 2^-32
};

// The same for values, of which each pixel shows a single one.
void read_values(const SampledValues& tile, const ViewScan& scan, int64_t x, int64_t y, int count, uint8_t* out);
