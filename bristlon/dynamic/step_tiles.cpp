#include "bristlon/dynamic/step_tiles.h"

#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/wash.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/channel.h"
#include "bristlon/store/mixing.h"
#include "bristlon/store/selected_area.h"
#include "bristlon/store/well.h"

#include <algorithm>
#include <bit>

namespace bristlon
{

namespace
{

PaintedTile::Kind kind_of(const tileinfo& info)
{
    switch (info.op) {
    case TileOp::Depth:
        return PaintedTile::Kind::Depth;
    case TileOp::WetPaint:
        return PaintedTile::Kind::WaterColor;
    case TileOp::Mask:
        return info.tile_width == tile_size ? PaintedTile::Kind::TopBytes : PaintedTile::Kind::Bytes;
    case TileOp::AllLayers:
        return PaintedTile::Kind::LiquidInk;
    default:
        return PaintedTile::Kind::Pixels;
    }
}

bool edits_channel(const CBrush& brush)
{
    return brush.node && brush.node->kind >= ChannelKind::DocumentChannel;
}

} // namespace

TileOp color_op(const CBrush& brush)
{
    return brush.node && brush.node->kind != ChannelKind::Composite ? TileOp::Mask : TileOp::Pixels;
}

TileOp wet_color_op(const CBrush& brush)
{
    const TileOp op = color_op(brush);
    const bool on_water = brush.target != brush.source && brush.target->type == CruiserType::WaterColor;
    return op == TileOp::Pixels && on_water ? TileOp::WetPaint : op;
}

PaintedTile::PaintedTile(const CBrush& brush, const tileinfo& info)
    : m_kind(kind_of(info)),
      m_area(info.h, info.v, std::min<int>(info.h + info.tile_width, brush.target->width),
             std::min<int>(info.v + info.tile_height, brush.target->height)),
      m_state(&brush_state())
{
    const auto cells_of = [&](int slot) { return info.tile[slot] ? info.tile[slot]->GetData() : nullptr; };
    switch (m_kind) {
    case Kind::Depth:
        m_cells = cells_of(2);
        m_clear = keeps_clear_pixels() ? cells_of(0) : nullptr;
        break;
    case Kind::WaterColor:
        m_cells = cells_of(2);
        m_companions = cells_of(1);
        m_wetness = variant().wetness * water_by_size(variant());
        m_enough = paint_of_one_pass(variant());
        break;
    case Kind::LiquidInk:
        m_cells = cells_of(1);
        m_companions = cells_of(2);
        break;
    default:
        m_cells = cells_of(0);
        m_smears_layer = m_kind == Kind::Pixels && smears_layer();
    }

    const bool carries_selection = brush.target == brush.source && m_kind != Kind::Depth && m_kind != Kind::Bytes;
    if (carries_selection)
        m_own_selection = m_state->selection_kind;
    if (m_state->selection_kind == SelectionKind::None || carries_selection || !brush.source)
        return;
    const Point origin = painted_origin();
    m_selection = read_selection(*brush.source, m_area, origin.h, origin.v, m_state->selection_kind);
}

bool PaintedTile::IsReady() const
{
    const bool in_pairs = m_kind == Kind::WaterColor || m_kind == Kind::LiquidInk;
    return m_cells && (m_companions || !in_pairs);
}

void PaintedTile::Paint(int h, int v, uint32_t value, int32_t amount) const
{
    amount = WeighedBySelection(h, v, amount);
    if (amount <= 0)
        return;
    uint32_t& cell = m_cells[Place(h, v)];
    switch (m_kind) {
    case Kind::Pixels:
        if (m_smears_layer) {
            cell = smear_pixel(cell, value, amount, !m_state->transparency_mode);
            break;
        }
        cell = deposit_pixel(value, cell, amount, m_state->transparency_mode, m_own_selection);
        break;
    case Kind::TopBytes:
        cell = (cell & 0xFFFFFF) | uint32_t(lerp_byte(value, uint8_t(cell >> 24), amount)) << 24;
        break;
    case Kind::Bytes:
        *BytePlace(h, v) = lerp_byte(value, *BytePlace(h, v), amount);
        break;
    case Kind::WaterColor: {
        uint32_t& water = m_companions[Place(h, v)];
        const float before = std::bit_cast<float>(water);
        cell = m_enough > 0 ? add_wash_density(value, amount, cell, m_enough, *m_state)
                            : add_wet_density(value, amount, cell, *m_state);
        water = std::bit_cast<uint32_t>(m_enough > 0 ? add_wash_water(before, m_wetness, amount, m_enough)
                                                     : add_wetness(before, m_wetness, amount));
        break;
    }
    case Kind::Depth:
        if (m_clear && m_clear[Place(h, v)] >> 24 == 255)
            break;
        cell = deposit_depth(value, cell, amount, *m_state);
        break;
    case Kind::LiquidInk:
        break;
    }
}

StepTiles::StepTiles(const CBrush& brush, TileOp op)
    : m_brush(brush),
      m_op(op),
      m_undo(stroke_undo()),
      m_cell_width(op == TileOp::Mask && edits_channel(brush) ? tile_mask_width : tile_size),
      m_columns((brush.target->width + m_cell_width - 1) / m_cell_width),
      m_rows((brush.target->height + tile_size - 1) / tile_size),
      m_tile_of(size_t(m_columns * m_rows), not_covered)
{
}

StepTiles::~StepTiles()
{
    for (const Rect& rect : m_held) {
        const contextinfo request = {m_brush.target, m_op, &rect};
        unlock_tiles_touching_rect(&request);
    }
}

TNxRect StepTiles::CellsUnder(const TNxRect& area) const
{
    const int right = std::min<int>(area.right, m_brush.target->width);
    const int bottom = std::min<int>(area.bottom, m_brush.target->height);
    if (right <= 0 || bottom <= 0 || area.left >= right || area.top >= bottom)
        return TNxRect::kEmpty;
    return {std::max(area.left, 0) / m_cell_width, std::max(area.top, 0) / tile_size, (right - 1) / m_cell_width + 1,
            (bottom - 1) / tile_size + 1};
}

void StepTiles::Cover(const TNxRect& area)
{
    const TNxRect cells = CellsUnder(area);
    for (int row = cells.top; row < cells.bottom; ++row)
        for (int column = cells.left; column < cells.right; ++column)
            if (int16_t& tile = m_tile_of[size_t(row * m_columns + column)]; tile == not_covered)
                tile = Ready(column, row);
}

int16_t StepTiles::Ready(int column, int row)
{
    struct Found {
        const CBrush& brush;
        std::vector<PaintedTile>& tiles;
    };
    const Found found = {m_brush, m_tiles};
    const Rect rect = {int16_t(row * tile_size), int16_t(column * m_cell_width), int16_t(row * tile_size + 1),
                       int16_t(column * m_cell_width + 1)};
    const contextinfo request = {m_brush.target, m_op, &rect, nullptr, &found};
    preload_tiles_touching_rect(&request, m_undo.twins);
    m_held.push_back(rect);

    const size_t before = m_tiles.size();
    for_all_preloaded_tiles_touching_rect(&request, [](const contextinfo* asked, const tileinfo* info) {
        const Found& into = *static_cast<const Found*>(asked->user);
        const PaintedTile tile(into.brush, *info);
        if (tile.IsReady())
            into.tiles.push_back(tile);
    });
    return m_tiles.size() > before ? int16_t(before) : refused;
}

} // namespace bristlon
