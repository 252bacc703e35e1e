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
    : kind_(kind_of(info)),
      area_(info.h, info.v, std::min<int>(info.h + info.tile_width, brush.target->width),
            std::min<int>(info.v + info.tile_height, brush.target->height)),
      state_(&brush_state())
{
    const auto cells_of = [&](int slot) { return info.tile[slot] ? info.tile[slot]->GetData() : nullptr; };
    switch (kind_) {
    case Kind::Depth:
        cells_ = cells_of(2);
        clear_ = keeps_clear_pixels() ? cells_of(0) : nullptr;
        break;
    case Kind::WaterColor:
        cells_ = cells_of(2);
        companions_ = cells_of(1);
        wetness_ = variant().wetness * water_by_size(variant());
        enough_ = paint_of_one_pass(variant());
        break;
    case Kind::LiquidInk:
        cells_ = cells_of(1);
        companions_ = cells_of(2);
        break;
    default:
        cells_ = cells_of(0);
        smears_layer_ = kind_ == Kind::Pixels && smears_layer();
    }

    const bool carries_selection = brush.target == brush.source && kind_ != Kind::Depth && kind_ != Kind::Bytes;
    if (carries_selection)
        own_selection_ = state_->selection_kind;
    if (state_->selection_kind == SelectionKind::None || carries_selection || !brush.source)
        return;
    const Point origin = painted_origin();
    selection_ = read_selection(*brush.source, area_, origin.h, origin.v, state_->selection_kind);
}

bool PaintedTile::IsReady() const
{
    const bool in_pairs = kind_ == Kind::WaterColor || kind_ == Kind::LiquidInk;
    return cells_ && (companions_ || !in_pairs);
}

void PaintedTile::Paint(int h, int v, uint32_t value, int32_t amount) const
{
    amount = WeighedBySelection(h, v, amount);
    if (amount <= 0)
        return;
    uint32_t& cell = cells_[Place(h, v)];
    switch (kind_) {
    case Kind::Pixels:
        if (smears_layer_) {
            cell = smear_pixel(cell, value, amount, !state_->transparency_mode);
            break;
        }
        cell = deposit_pixel(value, cell, amount, state_->transparency_mode, own_selection_);
        break;
    case Kind::TopBytes:
        cell = (cell & 0xFFFFFF) | uint32_t(lerp_byte(value, uint8_t(cell >> 24), amount)) << 24;
        break;
    case Kind::Bytes:
        *BytePlace(h, v) = lerp_byte(value, *BytePlace(h, v), amount);
        break;
    case Kind::WaterColor: {
        uint32_t& water = companions_[Place(h, v)];
        const float before = std::bit_cast<float>(water);
        cell = enough_ > 0 ? add_wash_density(value, amount, cell, enough_, *state_)
                           : add_wet_density(value, amount, cell, *state_);
        water = std::bit_cast<uint32_t>(enough_ > 0 ? add_wash_water(before, wetness_, amount, enough_)
                                                    : add_wetness(before, wetness_, amount));
        break;
    }
    case Kind::Depth:
        if (clear_ && clear_[Place(h, v)] >> 24 == 255)
            break;
        cell = deposit_depth(value, cell, amount, *state_);
        break;
    case Kind::LiquidInk:
        break;
    }
}

StepTiles::StepTiles(const CBrush& brush, TileOp op)
    : brush_(brush),
      op_(op),
      undo_(stroke_undo()),
      cell_width_(op == TileOp::Mask && edits_channel(brush) ? tile_mask_width : tile_size),
      columns_((brush.target->width + cell_width_ - 1) / cell_width_),
      rows_((brush.target->height + tile_size - 1) / tile_size),
      tile_of_(size_t(columns_ * rows_), not_covered)
{
}

StepTiles::~StepTiles()
{
    for (const Rect& rect : held_) {
        const contextinfo request = {brush_.target, op_, &rect};
        unlock_tiles_touching_rect(&request);
    }
}

TNxRect StepTiles::CellsUnder(const TNxRect& area) const
{
    const int right = std::min<int>(area.right, brush_.target->width);
    const int bottom = std::min<int>(area.bottom, brush_.target->height);
    if (right <= 0 || bottom <= 0 || area.left >= right || area.top >= bottom)
        return TNxRect::kEmpty;
    return {std::max(area.left, 0) / cell_width_, std::max(area.top, 0) / tile_size, (right - 1) / cell_width_ + 1,
            (bottom - 1) / tile_size + 1};
}

void StepTiles::Cover(const TNxRect& area)
{
    const TNxRect cells = CellsUnder(area);
    for (int row = cells.top; row < cells.bottom; ++row)
        for (int column = cells.left; column < cells.right; ++column)
            if (int16_t& tile = tile_of_[size_t(row * columns_ + column)]; tile == not_covered)
                tile = Ready(column, row);
}

int16_t StepTiles::Ready(int column, int row)
{
    struct Found {
        const CBrush& brush;
        std::vector<PaintedTile>& tiles;
    };
    const Found found = {brush_, tiles_};
    const Rect rect = {int16_t(row * tile_size), int16_t(column * cell_width_), int16_t(row * tile_size + 1),
                       int16_t(column * cell_width_ + 1)};
    const contextinfo request = {brush_.target, op_, &rect, nullptr, &found};
    preload_tiles_touching_rect(&request, undo_.twins);
    held_.push_back(rect);

    const size_t before = tiles_.size();
    for_all_preloaded_tiles_touching_rect(&request, [](const contextinfo* asked, const tileinfo* info) {
        const Found& into = *static_cast<const Found*>(asked->user);
        const PaintedTile tile(into.brush, *info);
        if (tile.IsReady())
            into.tiles.push_back(tile);
    });
    return tiles_.size() > before ? int16_t(before) : refused;
}

} // namespace bristlon
