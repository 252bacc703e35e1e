#include "tavolin/document/compositing/tile_pieces.h"

#include "platform/toolbox/regions.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <optional>

namespace
{

// Enough pieces for all threads also when few tiles fill the window.
constexpr int rows_per_piece = 64;

int tile_of(int position)
{
    return position >= 0 ? position / tile_size : -((-position + tile_size - 1) / tile_size);
}

// Partly drawn tiles must look as they do when drawn whole.
Rect sampled_part(const TilePiece& piece, Fixed zoom)
{
    const ViewSampler sampler(zoom, averaged_zoomed_out_views());
    return sampler.MixesPixels() ? common_rect(widened_rect(piece.clip, sampler.reach()), piece.tile) : piece.clip;
}

void add_pieces(std::vector<TilePiece>& pieces, TilePiece piece, const ViewBand& band)
{
    Rect area = view_picture_rect_to_window_rect(*band.mapping, piece.clip);
    area = widened_rect(area, 1);
    if (band.update_region && !RectInRgn(&area, band.update_region))
        return;
    area = common_rect(area, band.target.bounds);
    if (is_empty_rect(area))
        return;
    for (int top = area.top; top < area.bottom; top += rows_per_piece) {
        piece.area = {int16_t(top), area.left, int16_t(std::min<int>(top + rows_per_piece, area.bottom)), area.right};
        pieces.push_back(piece);
    }
}

} // namespace

std::vector<TilePiece> pieces_of(const Rect& shown, Point origin, const ViewBand& band)
{
    std::vector<TilePiece> pieces;
    if (is_empty_rect(shown))
        return pieces;
    for (int row = tile_of(shown.top - origin.v); row <= tile_of(shown.bottom - 1 - origin.v); ++row)
        for (int column = tile_of(shown.left - origin.h); column <= tile_of(shown.right - 1 - origin.h); ++column) {
            TilePiece piece;
            piece.column = column;
            piece.row = row;
            piece.tile =
                moved_rect({0, 0, tile_size, tile_size}, origin.h + column * tile_size, origin.v + row * tile_size);
            piece.clip = common_rect(piece.tile, shown);
            piece.sampled = sampled_part(piece, band.zoom);
            add_pieces(pieces, piece, band);
        }
    return pieces;
}

ViewPiece piece_to_draw(const TilePiece& from, ViewMode mode)
{
    ViewPiece piece;
    piece.mode = mode;
    piece.area = from.area;
    piece.clip = from.clip;
    piece.corner = {from.tile.top, from.tile.left};
    return piece;
}

SampledValues layer_mask_values(const layer_mask_channel& mask, const Rect& tile)
{
    thread_local std::vector<uint8_t> values(tile_words);
    read_layer_mask_block(mask, tile, values.data());
    return {values.data(), tile_size};
}

TilePixels::TilePixels(const picture_database& handle, const TilePiece& piece)
{
    const IPictureDatabase& database = *database_ref_get(handle);
    if (piece.column < 0 || piece.row < 0 || piece.column >= database.GetXTiles() || piece.row >= database.GetYTiles())
        return;
    const ITileControl* control = database.GetTileControl(piece.row * database.GetXTiles() + piece.column);
    if (control->IsConstant()) {
        std::ranges::fill(m_constant_row, control->GetConstValue());
        m_pixels = {m_constant_row, 0};
        return;
    }
    m_tile = LockedTile(database, piece.column, piece.row, false);
    if (m_tile)
        m_pixels = {m_tile->GetData(), tile_size};
}

TileCells cells_below(const picture_database& handle, Point origin, const Rect& tile)
{
    const IPictureDatabase& database = *database_ref_get(handle);
    const int top = tile.top - origin.v, left = tile.left - origin.h;
    const int row = tile_of(top), column = tile_of(left);
    TileCells below;
    below.down = int16_t(top - row * tile_size);
    below.across = int16_t(left - column * tile_size);
    for (int i = 0; i < 4; ++i) {
        const int v = row + i / 2, h = column + i % 2;
        const bool is_below = (i / 2 == 0 || below.down) && (i % 2 == 0 || below.across);
        if (is_below && v >= 0 && h >= 0 && v < database.GetYTiles() && h < database.GetXTiles())
            below.cells[size_t(i)] = database.GetTileControl(v * database.GetXTiles() + h);
    }
    return below;
}

bool is_clear_below(const picture_database& database, const TileCells& below)
{
    const auto is_clear = [](uint32_t value) { return value >> 24 == 0xFF; };
    return is_clear(database_ref_get(database)->GetConstValue()) &&
           std::ranges::all_of(below.cells, [&](const ITileControl* cell) {
               return !cell || (cell->IsConstant() && is_clear(cell->GetConstValue()));
           });
}

int64_t window_pixels(const std::vector<TilePiece>& pieces)
{
    int64_t pixels = 0;
    for (const TilePiece& piece : pieces)
        pixels += int64_t(rect_height(piece.area)) * rect_width(piece.area);
    return pixels;
}
