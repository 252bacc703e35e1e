#pragma once

#include "bristlon/host/picture_database.h"
#include "nxcore/memory/thread_errors.h"
#include "riplib/picture_database.h"
#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/tile_means.h"

#include <bitset>
#include <vector>

struct layer_mask_channel;

// How a pass divides its work: each piece is what one tile shows in a few rows of the window.

struct tile_piece {
    int column = 0, row = 0; // of the tile
    Rect tile = {};          // its place in the document
    Rect clip = {};          // the part of it to show
    Rect sampled = {};       // the part of it that counts for that: a reduced view mixes neighbours
    Rect area = {};          // the window pixels that may show it
};

// The pieces of a grid of tiles that begins at `origin` of the document, as far as they show `shown`.
std::vector<tile_piece> pieces_of(const Rect& shown, Point origin, const view_band& band);

// What draws a piece, still without a source.
view_piece piece_to_draw(const tile_piece& from, ViewMode mode);

// What a mask lets through of a tile, in a block of the thread's own.
tile_values layer_mask_values(const layer_mask_channel& mask, const Rect& tile);

int64_t window_pixels(const std::vector<tile_piece>& pieces);

// Runs on all threads; no two pieces draw the same pixel. What a few dabs have changed is drawn sooner than a team
// of threads would be awake.
template <class Draw>
void draw_pieces(const std::vector<tile_piece>& pieces, Draw&& draw)
{
    constexpr int64_t pixels_worth_a_team = 100000;
    [[maybe_unused]] const bool on_threads = window_pixels(pieces) >= pixels_worth_a_team;
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic) if (on_threads)
    for (size_t i = 0; i < pieces.size(); ++i)
        errors.Try([&] { draw(pieces[i]); });
    errors.Rethrow();
}

// The pixels of a tile for as long as this lives. A tile that has one value throughout is not brought into memory.
class TilePixels
{
public:
    TilePixels(const picture_database& database, const tile_piece& piece);
    TilePixels(const picture_database& database, Point /*origin*/, const tile_piece& piece)
        : TilePixels(database, piece)
    {
    }
    TilePixels(const TilePixels&) = delete;
    TilePixels& operator=(const TilePixels&) = delete;

    explicit operator bool() const { return pixels_.pixels != nullptr; }
    const tile_pixels& get() const { return pixels_; }
    bool IsConstant() const { return pixels_.stride == 0; }
    uint32_t ConstantValue() const { return pixels_.pixels[0]; }

private:
    LockedTile tile_;
    uint32_t constant_row_[tile_size];
    TileCells cells_;
    std::shared_ptr<TileMeans> means_;
    tile_pixels pixels_;
};

// What a picture that begins at `origin` of the document holds below one of the document's tiles, in a block of the
// thread's own. A reduced view mixes the same pixels of all layers then, wherever they begin.
class PixelsBelow : tile_rows
{
public:
    PixelsBelow(const picture_database& database, Point origin, const tile_piece& piece);
    PixelsBelow(const PixelsBelow&) = delete;
    PixelsBelow& operator=(const PixelsBelow&) = delete;

    explicit operator bool() const { return true; }
    const tile_pixels& get() const { return pixels_; }
    bool IsConstant() const { return pixels_.stride == 0; }
    uint32_t ConstantValue() const { return pixels_.pixels[0]; }

private:
    void Bring(int first, int count) override;

    const IPictureDatabase& database_;
    const int top_, left_; // in the picture
    std::bitset<tile_size> is_there_;
    TileCells cells_;
    std::shared_ptr<TileMeans> means_;
    tile_pixels pixels_;
};
