#pragma once

#include "tavolin/effects/mosaic/mosaic.h"

#include <vector>

// Finds the tiles around a place among very many. It knows them by the outlines that they had when they came, and must
// not outlive them.
class TileGrid
{
public:
    explicit TileGrid(const canvas& document); // with all of its tiles

    void Add(const MosaicTile& tile);                                   // that was laid above the others
    std::vector<const MosaicTile*> Around(const TNxRect& bounds) const; // the oldest first

private:
    template <class Visit>
    void ForCells(const TNxRect& bounds, const Visit& visit) const;

    const int m_columns, m_rows;
    std::vector<std::vector<const MosaicTile*>> m_cells;
};
