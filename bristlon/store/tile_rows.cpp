#include "bristlon/store/tile_rows.h"

#include "bristlon/dabs/dab_table.h"
#include "bristlon/engine/paper.h"
#include "bristlon/engine/state.h"
#include "bristlon/store/fork_rows.h"
#include "bristlon/store/mixing.h"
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

Window window_on_tile(const DabMask& mask, Point offset, const tileinfo& info, const PictureRecord& target,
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
    TileStore(const RowParts& parts, const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
              const BrushStateRec& state)
        : m_parts(parts),
          m_mask(mask),
          m_offset(offset),
          m_info(info),
          m_origin(painted_origin()),
          m_state(state),
          m_window(window_on_tile(mask, offset, info, *target, parts.source)),
          m_store(info.op == TileOp::Depth ? store_chain.level_row : store_chain.row),
          m_fill_source(ReadsCloneSource() ? store_chain.clone_row_fill : nullptr),
          m_keeps_clear(info.op == TileOp::Depth && keeps_clear_pixels() && variant().dab_type != DabType::Eraser),
          m_selection_row(state.selection_kind != SelectionKind::None &&
                          (state.sample_composite || (parts.channel && state.dest_stride == 1)))
    {
    }

    void Run() const
    {
        if (m_window.IsEmpty() || !m_store || !m_info.tile[m_parts.dest_slot] ||
            (m_parts.source && !m_parts.source->pixels))
            return;
        fork_rows(m_window.top, m_window.bottom, int64_t(m_mask.rows) * m_mask.columns,
                  [this](int row) { StoreRow(row); });
    }

private:
    // Depth comes from the depth well, or from the brightness of the clone source.
    bool ReadsCloneSource() const
    {
        return m_parts.source && (m_info.op != TileOp::Depth || store_chain.level == store_level_with_well);
    }

    void StoreRow(int row) const
    {
        uint8_t grain[tile_mask_width];
        uint32_t selection[tile_mask_width];

        StoreRowRec run;
        run.selection = m_state.selection_kind;
        run.count = int16_t(m_window.right - m_window.left);
        const int h = m_info.h + m_window.left, v = m_info.v + row; // in what is painted
        run.x = m_origin.h + h;
        run.y = m_origin.v + v;
        run.lots = lots_of_dab();
        run.mask = m_mask.row(row - m_offset.v) + (m_window.left - m_offset.h);
        PointIntoTiles(run, row);
        uint8_t raised[tile_size]; // where the layer stays clear, its relief does, too
        if (m_keeps_clear) {
            std::transform(run.mask, run.mask + run.count, run.dest, raised,
                           [](uint8_t coverage, uint32_t pixel) { return pixel >> 24 == 255 ? 0 : coverage; });
            run.mask = raised;
        }
        if (m_parts.grain)
            run.grain = filtered_paper.grain ? filtered_paper.At(v, h) : paper_run(h, v, run.count, grain);
        if (m_parts.source)
            run.source = m_parts.source->At(v, h);
        if (m_selection_row) {
            host.get_picture_row(context.stroke_layer(), kDocumentPixels, int16_t(h), int16_t(v), run.count, selection);
            run.under = selection;
        }
        uint8_t sourced[tile_mask_width];
        if (m_fill_source) {
            std::copy_n(run.mask, run.count, sourced);
            m_fill_source(run, sourced);
            run.mask = sourced;
        }
        m_store(run, m_state);
    }

    void PointIntoTiles(StoreRowRec& run, int row) const
    {
        ITile* dest = m_info.tile[m_parts.dest_slot];
        if (m_parts.channel) {
            run.channel = reinterpret_cast<uint8_t*>(dest->GetRow(row)) + m_state.dest_offset +
                          m_window.left * m_state.dest_stride;
            if (m_state.dest_stride == 4)
                run.under = pixels_at(dest, row, m_window.left);
            return;
        }
        run.dest = pixels_at(dest, row, m_window.left);
        run.under = run.dest;
        if (m_parts.companion_slot >= 0) {
            run.companion = pixels_at(m_info.tile[m_parts.companion_slot], row, m_window.left);
            run.under = run.companion;
        }
        if (m_info.op == TileOp::Depth)
            run.depth = pixels_at(m_info.tile[2], row, m_window.left);
        if (m_parts.mixes && m_info.tile[1] && m_info.tile[2]) {
            run.found = pixels_at(m_info.tile[1], row, m_window.left);
            run.own = pixels_at(m_info.tile[2], row, m_window.left);
        }
    }

    const RowParts m_parts;
    const DabMask& m_mask;
    const Point m_offset;
    const tileinfo& m_info;
    const Point m_origin;
    const BrushStateRec& m_state;
    const Window m_window;
    const RowStoreProc m_store;
    const CloneRowProc m_fill_source;
    const bool m_keeps_clear;
    const bool m_selection_row; // the selection lies in the document
};

} // namespace

void tile_rows_plain(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                     BrushStateRec* state)
{
    TileStore({}, mask, offset, info, target, *state).Run();
}

void tile_rows_grain(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                     BrushStateRec* state)
{
    TileStore({.grain = true}, mask, offset, info, target, *state).Run();
}

void tile_rows_source(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                      BrushStateRec* state)
{
    TileStore({.source = &color_source}, mask, offset, info, target, *state).Run();
}

void tile_rows_grain_source(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                            BrushStateRec* state)
{
    TileStore({.grain = true, .source = &color_source}, mask, offset, info, target, *state).Run();
}

void tile_rows_level_well(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                          BrushStateRec* state)
{
    TileStore({.source = &depth_source}, mask, offset, info, target, *state).Run();
}

void tile_rows_channel(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                       BrushStateRec* state)
{
    TileStore({.channel = true}, mask, offset, info, target, *state).Run();
}

void tile_rows_channel_grain(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                             BrushStateRec* state)
{
    TileStore({.grain = true, .channel = true}, mask, offset, info, target, *state).Run();
}

void tile_rows_wet(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target, BrushStateRec* state)
{
    TileStore({.dest_slot = 2, .companion_slot = 1, .grain = true}, mask, offset, info, target, *state).Run();
}

void tile_rows_digital_wet(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                           BrushStateRec* state)
{
    TileStore({.dest_slot = 3, .companion_slot = 0, .grain = true}, mask, offset, info, target, *state).Run();
}

void tile_rows_mixing_wash(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                           BrushStateRec* state)
{
    TileStore({.dest_slot = 3, .companion_slot = 0, .grain = true, .mixes = true}, mask, offset, info, target, *state)
        .Run();
}

} // namespace bristlon
