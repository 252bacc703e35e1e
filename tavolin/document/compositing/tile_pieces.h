#pragma once

#include "bristlon/host/picture_database.h"
#include "nxcore/memory/thread_errors.h"
#include "riplib/picture_database.h"
#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/tile_means.h"

#include <memory>
#include <utility>
#include <vector>

struct layer_mask_channel;

// How a pass divides its work: each piece is what one tile shows in a few rows of the window.

struct TilePiece {
    int column = 0, row = 0;          // of the tile
    Rect tile = {};                   // its place in the document
    Rect clip = {};                   // the part of it to show
    Rect sampled = {};                // the part of it that counts for that: a reduced view mixes neighbours
    Rect area = {};                   // the window pixels that may show it
    std::shared_ptr<TileMeans> means; // of reduced views, if they are kept
};

// The pieces of a grid of tiles that begins at `origin` of the document, as far as they show `shown`.
std::vector<TilePiece> pieces_of(const Rect& shown, Point origin, const ViewBand& band);

// What draws a piece, still without a source.
ViewPiece piece_to_draw(const TilePiece& from, ViewMode mode);

// What a mask lets through of a tile, in a block of the thread's own.
SampledValues layer_mask_values(const layer_mask_channel& mask, const Rect& tile);

int64_t window_pixels(const std::vector<TilePiece>& pieces);

// Runs on all threads, in any order. What a few dabs have changed is done sooner than a team of threads would be awake:
// `pixels` tells how many there are to read or to draw.
template <class Work>
void share_work(size_t count, int64_t pixels, Work&& work)
{
    constexpr int64_t pixels_worth_a_team = 100000;
    if (pixels < pixels_worth_a_team) { // without a team of one, whose end would call the kernel
        for (size_t i = 0; i < count; ++i)
            work(i);
        return;
    }
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
    for (size_t i = 0; i < count; ++i)
        errors.Try([&] { work(i); });
    errors.Rethrow();
}

// No two pieces draw the same pixel.
template <class Draw>
void draw_pieces(const std::vector<TilePiece>& pieces, Draw&& draw)
{
    share_work(pieces.size(), window_pixels(pieces), [&](size_t i) { draw(pieces[i]); });
}

// Where a picture that begins at `origin` of the document has the pixels below one of the document's tiles.
TileCells cells_below(const picture_database& database, Point origin, const Rect& tile);
// Nothing but clear pixels is there.
bool is_clear_below(const picture_database& database, const TileCells& cells);

// The pixels of a tile for as long as this lives. A tile that has one value throughout is not brought into memory.
class TilePixels
{
public:
    TilePixels(const picture_database& database, const TilePiece& piece);
    TilePixels(const TilePixels&) = delete;
    TilePixels& operator=(const TilePixels&) = delete;

    explicit operator bool() const { return m_pixels.pixels != nullptr; }
    const SampledPixels& get() const { return m_pixels; }
    bool IsConstant() const { return m_pixels.stride == 0; }
    uint32_t ConstantValue() const { return m_pixels.pixels[0]; }

private:
    LockedTile m_tile;
    uint32_t m_constant_row[tile_size];
    SampledPixels m_pixels;
};
