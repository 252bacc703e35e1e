#include "bristlon/store/tile_rows.h"

#include "bristlon/dabs/dab_table.h"
#include "bristlon/engine/paper.h"
#include "bristlon/engine/state.h"
#include "bristlon/store/fork_rows.h"
#include "bristlon/store/source_area.h"
#include "bristlon/store/store_entries.h"
#include "bristlon/store/well.h"
#include "riplib/tile.h"

#include <algorithm>

namespace bristlon
{

SourceArea color_source;
SourceArea depth_source;
GrainArea filtered_paper;

namespace
{

// What a run of one of these procedures consists of. Slots are those of `tileinfo`.
struct RowParts {
    int dest_slot = 0;
    int companion_slot = -1;
    bool grain = false;
    bool channel = false;
    const SourceArea* source = nullptr;
    bool mixes = false;
};

// In the tile's pixels.
struct Window {
    int top, left, bottom, right;

    bool IsEmpty() const { return top >= bottom || left >= right; }
};

Window window_on_tile(const DabMask& mask, Point offset, const tileinfo& info, const picture_record& target,
                      const SourceArea* source)
{
    Window window = {std::max<int>(offset.v, 0), std::max<int>(offset.h, 0),
                     std::min({offset.v + mask.rows, int(info.tile_height), target.height - info.v}),
                     std::min({offset.h + mask.columns, int(info.tile_width), target.width - info.h})};
    if (source) {
        window.top = std::max(window.top, source->area.top - info.v);
        window.left = std::max(window.left, source->area.left - info.h);
        window.bottom = std::min(window.bottom, source->area.bottom - info.v);
        window.right = std::min(window.right, source->area.right - info.h);
    }
    return window;
}

uint32_t* pixels_at(ITile* tile, int row, int column)
{
    return tile->GetData() + row * tile_size + column;
}

// One tile's share of a dab, with everything that its rows have in common.
class TileStore
{
public:
    TileStore(const RowParts& parts, const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
              const BrushStateRec& state)
        : parts_(parts),
          mask_(mask),
          offset_(offset),
          info_(info),
          state_(state),
          window_(window_on_tile(mask, offset, info, *target, parts.source)),
          store_(info.op == TileOp::Depth ? store_chain.level_row : store_chain.row),
          fill_source_(ReadsCloneSource() ? store_chain.clone_row_fill : nullptr),
          keeps_clear_(info.op == TileOp::Depth && keeps_clear_pixels() && variant().dab_type != DabType::Eraser),
          selection_row_(state.selection_kind != SelectionKind::None &&
                         (state.sample_composite || (parts.channel && state.dest_stride == 1)))
    {
    }

    void Run() const
    {
        if (window_.IsEmpty() || !store_ || !info_.tile[parts_.dest_slot] || (parts_.source && !parts_.source->pixels))
            return;
        fork_rows(window_.top, window_.bottom, int64_t(mask_.rows) * mask_.columns, [this](int row) { StoreRow(row); });
    }

private:
    // Depth comes from the depth well, or from the brightness of the clone source.
    bool ReadsCloneSource() const
    {
        return parts_.source && (info_.op != TileOp::Depth || store_chain.level == store_level_with_well);
    }

    void StoreRow(int row) const
    {
        uint8_t grain[tile_mask_width];
        uint32_t selection[tile_mask_width];

        StoreRowRec run;
        run.selection = state_.selection_kind;
        run.count = int16_t(window_.right - window_.left);
        run.x = int16_t(info_.h + window_.left);
        run.y = int16_t(info_.v + row);
        run.dab = {int16_t(info_.v + offset_.v), int16_t(info_.h + offset_.h)};
        run.mask = mask_.row(row - offset_.v) + (window_.left - offset_.h);
        PointIntoTiles(run, row);
        uint8_t raised[tile_size]; // where the layer stays clear, its relief does, too
        if (keeps_clear_) {
            std::transform(run.mask, run.mask + run.count, run.dest, raised,
                           [](uint8_t coverage, uint32_t pixel) { return pixel >> 24 == 255 ? 0 : coverage; });
            run.mask = raised;
        }
        if (parts_.grain)
            run.grain =
                filtered_paper.grain ? filtered_paper.At(run.y, run.x) : paper_run(run.x, run.y, run.count, grain);
        if (parts_.source)
            run.source = parts_.source->At(run.y, run.x);
        if (selection_row_) {
            host.get_picture_row(context.stroke_layer(), kDocumentPixels, run.x, run.y, run.count, selection);
            run.under = selection;
        }
        uint8_t sourced[tile_mask_width];
        if (fill_source_) {
            std::copy_n(run.mask, run.count, sourced);
            fill_source_(run, sourced);
            run.mask = sourced;
        }
        store_(run, state_);
    }

    void PointIntoTiles(StoreRowRec& run, int row) const
    {
        ITile* dest = info_.tile[parts_.dest_slot];
        if (parts_.channel) {
            run.channel =
                reinterpret_cast<uint8_t*>(dest->GetRow(row)) + state_.dest_offset + window_.left * state_.dest_stride;
            if (state_.dest_stride == 4)
                run.under = pixels_at(dest, row, window_.left);
            return;
        }
        run.dest = pixels_at(dest, row, window_.left);
        run.under = run.dest;
        if (parts_.companion_slot >= 0) {
            run.companion = pixels_at(info_.tile[parts_.companion_slot], row, window_.left);
            run.under = run.companion;
        }
        if (info_.op == TileOp::Depth)
            run.depth = pixels_at(info_.tile[2], row, window_.left);
        if (parts_.mixes && info_.tile[1] && info_.tile[2]) {
            run.found = pixels_at(info_.tile[1], row, window_.left);
            run.own = pixels_at(info_.tile[2], row, window_.left);
        }
    }

    const RowParts parts_;
    const DabMask& mask_;
    const Point offset_;
    const tileinfo& info_;
    const BrushStateRec& state_;
    const Window window_;
    const RowStoreProc store_;
    const CloneRowProc fill_source_;
    const bool keeps_clear_;
    const bool selection_row_; // the selection lies in the document
};

} // namespace

void tile_rows_plain(const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
                     BrushStateRec* state)
{
    TileStore({}, mask, offset, info, target, *state).Run();
}

void tile_rows_grain(const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
                     BrushStateRec* state)
{
    TileStore({.grain = true}, mask, offset, info, target, *state).Run();
}

void tile_rows_source(const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
                      BrushStateRec* state)
{
    TileStore({.source = &color_source}, mask, offset, info, target, *state).Run();
}

void tile_rows_grain_source(const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
                            BrushStateRec* state)
{
    TileStore({.grain = true, .source = &color_source}, mask, offset, info, target, *state).Run();
}

void tile_rows_level_well(const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
                          BrushStateRec* state)
{
    TileStore({.source = &depth_source}, mask, offset, info, target, *state).Run();
}

void tile_rows_channel(const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
                       BrushStateRec* state)
{
    TileStore({.channel = true}, mask, offset, info, target, *state).Run();
}

void tile_rows_channel_grain(const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
                             BrushStateRec* state)
{
    TileStore({.grain = true, .channel = true}, mask, offset, info, target, *state).Run();
}

void tile_rows_wet(const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
                   BrushStateRec* state)
{
    TileStore({.dest_slot = 2, .companion_slot = 1, .grain = true}, mask, offset, info, target, *state).Run();
}

void tile_rows_digital_wet(const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
                           BrushStateRec* state)
{
    TileStore({.dest_slot = 3, .companion_slot = 0, .grain = true}, mask, offset, info, target, *state).Run();
}

void tile_rows_mixing_wash(const DabMask& mask, Point offset, const tileinfo& info, picture_record* target,
                           BrushStateRec* state)
{
    TileStore({.dest_slot = 3, .companion_slot = 0, .grain = true, .mixes = true}, mask, offset, info, target, *state)
        .Run();
}

} // namespace bristlon
