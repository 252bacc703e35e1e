#pragma once

#include "riplib/tile.h"
#include "tavolin/document/compositing/view_scan.h"

#include <algorithm>
#include <cstdint>
#include <memory>

class TileMeans;
struct TileCells;

// Brings rows of a tile into memory when they are asked for.
struct tile_rows {
    virtual void Bring(int first, int count) = 0;

protected:
    ~tile_rows() = default;
};

// Pixels in memory that a view shows: a tile, or rows that stand for one.
struct tile_pixels {
    // Where some rows stand, the first of them at least.
    const uint32_t* Rows(int first, int count) const
    {
        if (rows_to_bring)
            rows_to_bring->Bring(first, count);
        return pixels + first * stride;
    }

    const uint32_t* pixels = nullptr;
    int stride = 0;
    // What belongs to the picture: up to `rows` and `columns`, of a layer from the first ones on that lie in it.
    int first_row = 0, first_column = 0;
    int rows = tile_size, columns = tile_size;
    tile_rows* rows_to_bring = nullptr; // null: all are there
    // Of pixels as they are: their cells, and a place for the means that are kept of them.
    const TileCells* cells = nullptr;
    std::shared_ptr<TileMeans>* means = nullptr;
};
struct tile_values {
    const uint8_t* values = nullptr;
    int stride = 0;
};

// Reads runs of a view's pixels from a tile. Where the view shows the picture reduced, a pixel is the mean of a square
// of the tile's: so thin lines do not vanish. Squares never cross the border of a tile, nor that of its picture.
class ViewSampler
{
public:
    static constexpr int longest_side = 16; // of a square: pixels that far from a position may count

    // Without `averaged` each pixel shows a single one. `ignore_transparency` lets clear pixels count as much as
    // opaque ones.
    ViewSampler(Fixed zoom, bool averaged, bool ignore_transparency);

    int side() const { return side_; } // of the squares
    bool MixesPixels() const { return side_ > 1; }

    // `x` and `y` are the first position, 16.16 from the tile's corner; the run goes on by the scan's steps across.
    void Read(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count, uint32_t* out) const;
    void Read(const tile_values& tile, const view_scan& scan, int64_t x, int64_t y, int count, uint8_t* out) const;

    // The pixels themselves, where the run shows them one by one; else null.
    const uint32_t* Direct(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y) const;

private:
    // The first row or column, from `first` to `length`, of the square that shows a position.
    int SquareAt(int64_t position, int first = 0, int length = tile_size) const
    {
        return SquareOf(uint64_t(position) * squares_per_pixel_, first, length);
    }
    // `scaled` is a position times the squares per pixel.
    int SquareOf(uint64_t scaled, int first, int length) const
    {
        const int index = int(scaled >> 48);
        return std::min(std::max(index * distance_ >> 3, first), std::max(length - side_, 0));
    }
    bool ReadKeptMeans(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                       uint32_t* out) const;
    void ReadLevelMeans(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                        uint32_t* out) const;
    void MakeMeans(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                   uint32_t* out) const;
    void ReadTurnedMeans(const tile_pixels& tile, const view_scan& scan, int64_t x, int64_t y, int count,
                         uint32_t* out) const;

    int side_ = 1;                   // of the squares
    int distance_ = 8;               // from one to the next, in eighths of a pixel: they may overlap
    uint64_t squares_per_pixel_ = 0; // in 2^-32
    bool ignore_transparency_;
};
