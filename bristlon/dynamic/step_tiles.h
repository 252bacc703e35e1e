#pragma once

#include "bristlon/dynamic/deposit.h"
#include "bristlon/store/tiles.h"
#include "bristlon/store/touch.h"
#include "nxcore/geometry/rect.h"
#include "riplib/tile.h"

#include <cstdint>
#include <memory>
#include <vector>

struct CBrush;

namespace bristlon
{

// What a brush paints its colour into: pixels, the channel or mask that is edited, or, where the brush can, the
// densities and the water of a watercolour layer.
TileOp color_op(const CBrush& brush);
TileOp wet_color_op(const CBrush& brush);

// One tile that a step of a dynamic brush paints, whatever its cells are. Positions are pixels of the picture.
class PaintedTile
{
public:
    enum class Kind { Pixels, TopBytes, Bytes, WaterColor, Depth, LiquidInk };

    PaintedTile(const CBrush& brush, const tileinfo& info);

    // Readied as a whole; otherwise there is nothing to paint on.
    bool IsReady() const;

    // `amount` runs to 65536, before the selection weighs it.
    void Paint(int h, int v, uint32_t value, int32_t amount) const;

    // Liquid ink is painted by its own rules: its colours are the cells.
    uint32_t& InkAmount(int h, int v) const { return m_companions[Place(h, v)]; }                        // a float
    float SelectionAt(int h, int v) const { return m_selection ? float(SelectionByte(h, v)) / 255 : 1; } // 0 to 1

    // An amount, less where the selection holds it back. What carries its own selection is not weighed.
    int32_t WeighedBySelection(int h, int v, int32_t amount) const
    {
        return m_selection ? weighed_by_byte(amount, SelectionByte(h, v)) : amount;
    }

    // The same for what a brush takes up there: a canvas is weighed, too.
    int32_t WeighedWhereSeen(int h, int v, int32_t amount) const
    {
        if (m_own_selection == SelectionKind::None || m_kind != Kind::Pixels)
            return WeighedBySelection(h, v, amount);
        const int32_t byte = int32_t(Cell(h, v) >> 24);
        return weighed_by_byte(amount, m_own_selection == SelectionKind::ByMask ? byte : 255 - byte);
    }

    bool HasSelection() const { return m_selection != nullptr; }
    Kind kind() const { return m_kind; }
    const TNxRect& area() const { return m_area; } // ends at the edge of the picture
    uint32_t& Cell(int h, int v) const { return m_cells[Place(h, v)]; }
    uint8_t ByteAt(int h, int v) const { return *BytePlace(h, v); }

private:
    ptrdiff_t Place(int h, int v) const { return ptrdiff_t(v - m_area.top) * tile_size + (h - m_area.left); }
    uint8_t* BytePlace(int h, int v) const
    {
        return reinterpret_cast<uint8_t*>(m_cells + ptrdiff_t(v - m_area.top) * tile_size) + (h - m_area.left);
    }
    int32_t SelectionByte(int h, int v) const
    {
        return m_selection[size_t(v - m_area.top) * size_t(m_area.GetWidth()) + size_t(h - m_area.left)];
    }

    Kind m_kind;
    TNxRect m_area;
    uint32_t* m_cells = nullptr;
    uint32_t* m_companions = nullptr;  // the water of watercolour, the amounts of ink
    const uint32_t* m_clear = nullptr; // pixels that take no relief where they are clear
    float m_wetness = 0;               // of the brush, for watercolour
    float m_enough = 0;                // of an even wash, or 0
    bool m_smears_layer = false;       // the brush's colours have a transparency
    const BrushStateRec* m_state;
    SelectionKind m_own_selection = SelectionKind::None; // in the cells' top bytes
    std::shared_ptr<const uint8_t[]> m_selection; // how far each cell takes paint, where the cells do not carry it
};

// The tiles that one step of a stroke paints: in memory, locked and ready for undo, so that several threads can paint
// on them, each its own part. They are let go at the end.
class StepTiles
{
public:
    StepTiles(const CBrush& brush, TileOp op);
    ~StepTiles();
    StepTiles(const StepTiles&) = delete;
    StepTiles& operator=(const StepTiles&) = delete;

    // Readies what is under an area and was not yet.
    void Cover(const TNxRect& area);

    const std::vector<PaintedTile>& tiles() const { return m_tiles; }

    // Calls `visit(index of the tile)` for every painted tile under an area that was covered.
    template <class Visit>
    void ForTilesUnder(const TNxRect& area, const Visit& visit) const
    {
        const TNxRect cells = CellsUnder(area);
        for (int row = cells.top; row < cells.bottom; ++row)
            for (int column = cells.left; column < cells.right; ++column)
                if (const int16_t tile = m_tile_of[size_t(row * m_columns + column)]; tile >= 0)
                    visit(size_t(tile));
    }

private:
    static constexpr int16_t not_covered = -2, refused = -1;

    TNxRect CellsUnder(const TNxRect& area) const;
    int16_t Ready(int column, int row);

    const CBrush& m_brush;
    const TileOp m_op;
    const StrokeUndo m_undo;
    int m_cell_width, m_columns, m_rows;
    std::vector<int16_t> m_tile_of; // by row and column
    std::vector<PaintedTile> m_tiles;
    std::vector<Rect> m_held;
};

} // namespace bristlon
