#include "tavolin/effects/mosaic/tile_grid.h"

#include "tavolin/document/canvas.h"

#include <algorithm>

namespace
{

constexpr int cell_size = 64; // pixels

} // namespace

TileGrid::TileGrid(const canvas& document)
    : m_columns(document.width / cell_size + 1),
      m_rows(document.height / cell_size + 1),
      m_cells(size_t(m_columns) * size_t(m_rows))
{
    for (const OwnedTile& tile : mosaic_of(document).Tiles())
        Add(*tile);
}

// What lies beside the picture counts to the cells at its edge.
template <class Visit>
void TileGrid::ForCells(const TNxRect& bounds, const Visit& visit) const
{
    const auto cell = [](int32_t place, int count) { return std::clamp((place >> 16) / cell_size, 0, count - 1); };
    const int right = cell(bounds.right, m_columns), bottom = cell(bounds.bottom, m_rows);
    for (int row = cell(bounds.top, m_rows); row <= bottom; ++row)
        for (int column = cell(bounds.left, m_columns); column <= right; ++column)
            visit(size_t(row) * size_t(m_columns) + size_t(column));
}

void TileGrid::Add(const MosaicTile& tile)
{
    ForCells(tile.outline.Bounds(), [&](size_t cell) { m_cells[cell].push_back(&tile); });
}

std::vector<const MosaicTile*> TileGrid::Around(const TNxRect& bounds) const
{
    std::vector<const MosaicTile*> found;
    ForCells(bounds, [&](size_t cell) {
        std::ranges::copy_if(m_cells[cell], std::back_inserter(found),
                             [&](const MosaicTile* tile) { return bounds_meet(tile->outline.Bounds(), bounds); });
    });
    std::ranges::sort(found, {}, &MosaicTile::number);
    const auto repeated = std::ranges::unique(found);
    found.erase(repeated.begin(), repeated.end());
    return found;
}
