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

// Part of a row of pixels or of coverage.
struct Columns {
    int left, right;

    int Count() const { return right - left; }
};

// Longer within a row of pixels, so that loops over it need no slower end.
Columns in_whole_vectors(Columns columns)
{
    constexpr int vector = 16; // pixels
    const int count = (columns.Count() + vector - 1) / vector * vector;
    const int left = std::min(columns.left, tile_size - count);
    return {left, left + count};
}

// Without the ends where the dab covers nothing: a round one has such ends in most rows.
Columns covered_columns(const uint8_t* coverage, Columns within)
{
    constexpr int step = sizeof(uint64_t);
    const auto covers_any_of_step = [=](int column) {
        uint64_t bytes;
        __builtin_memcpy(&bytes, coverage + column, step);
        return bytes != 0;
    };
    auto [left, right] = within;
    while (right - left >= step && !covers_any_of_step(left))
        left += step;
    while (right - left >= step && !covers_any_of_step(right - step))
        right -= step;
    while (left < right && !coverage[left])
        ++left;
    while (left < right && !coverage[right - 1])
        --right;
    return {left, right};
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
                          (state.sample_composite || (parts.channel && state.dest_stride == 1))),
          m_goes_on_beside(GoesOnBeside())
    {
        m_run.selection = state.selection_kind;
        m_run.lots = lots_of_dab();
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

    // Whether runs may be longer than the dab: all that they read goes on there. Plug-ins have room for the dab only.
    bool GoesOnBeside() const
    {
        return !m_parts.channel && !m_parts.source && !m_selection_row && !(m_parts.grain && filtered_paper.grain) &&
               int16_t(variant().pen_type) < first_plugin_method;
    }

    // Of one row, and tells which columns of the tile it is for.
    Columns CopyCoverage(int row, uint8_t* mask) const
    {
        const uint8_t* const dab = m_mask.row(row - m_offset.v);
        const Columns covered = covered_columns(dab, {m_window.left - m_offset.h, m_window.right - m_offset.h});
        const Columns painted = {covered.left + m_offset.h, covered.right + m_offset.h};
        const Columns columns = m_goes_on_beside ? in_whole_vectors(painted) : painted;
        std::fill_n(mask, columns.Count(), 0);
        std::copy(dab + covered.left, dab + covered.right, mask + (painted.left - columns.left));
        return columns;
    }

    void StoreRow(int row) const
    {
        uint8_t mask[tile_mask_width], grain[tile_mask_width];
        uint32_t selection[tile_mask_width];
        const Columns columns = CopyCoverage(row, mask);
        if (columns.Count() == 0)
            return;

        StoreRowRec run = m_run;
        run.count = int16_t(columns.Count());
        run.mask = mask;
        const int h = m_info.h + columns.left, v = m_info.v + row; // in what is painted
        run.x = m_origin.h + h;
        run.y = m_origin.v + v;
        PointIntoTiles(run, row, columns.left);
        if (m_keeps_clear) // where the layer stays clear, its relief does, too
            std::transform(mask, mask + run.count, run.dest, mask,
                           [](uint8_t coverage, uint32_t pixel) { return pixel >> 24 == 255 ? 0 : coverage; });
        if (m_parts.grain)
            run.grain = filtered_paper.grain ? filtered_paper.At(v, h) : paper_run(h, v, run.count, grain);
        if (m_parts.source)
            run.source = m_parts.source->At(v, h);
        if (m_selection_row) {
            host.get_picture_row(context.stroke_layer(), kDocumentPixels, int16_t(h), int16_t(v), run.count, selection);
            run.under = selection;
        }
        if (m_fill_source)
            m_fill_source(run, mask);
        m_store(run, m_state);
    }

    void PointIntoTiles(StoreRowRec& run, int row, int column) const
    {
        ITile* dest = m_info.tile[m_parts.dest_slot];
        if (m_parts.channel) {
            run.channel =
                reinterpret_cast<uint8_t*>(dest->GetRow(row)) + m_state.dest_offset + column * m_state.dest_stride;
            if (m_state.dest_stride == 4)
                run.under = pixels_at(dest, row, column);
            return;
        }
        run.dest = pixels_at(dest, row, column);
        run.under = run.dest;
        if (m_parts.companion_slot >= 0) {
            run.companion = pixels_at(m_info.tile[m_parts.companion_slot], row, column);
            run.under = run.companion;
        }
        if (m_info.op == TileOp::Depth)
            run.depth = pixels_at(m_info.tile[2], row, column);
        if (m_parts.mixes && m_info.tile[1] && m_info.tile[2]) {
            run.found = pixels_at(m_info.tile[1], row, column);
            run.own = pixels_at(m_info.tile[2], row, column);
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
    const bool m_goes_on_beside;
    StoreRowRec m_run; // what all rows have in common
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
