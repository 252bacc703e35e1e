#include "tavolin/layers/wet/water_color_draft.h"

#include "nxcore/memory/thread_errors.h"
#include "riplib/picture_database.h"
#include "riplib/tile_manager.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <omp.h>
#include <vector>

namespace
{

// A few milliseconds of work, whoever helps.
int64_t pixels_at_once()
{
    constexpr int64_t for_each_thread = 150'000, most = 400'000;
    return std::min(for_each_thread * omp_get_max_threads(), most);
}
constexpr size_t tiles_at_once = 4;
constexpr uint32_t clear_white = 0xFFFFFFFF;

bool has_changed(const picture_database& database, uint64_t since)
{
    for (int cell = 0; cell < database->GetXTiles() * database->GetYTiles(); ++cell)
        if (database->GetTileControl(cell)->HasChangedSince(since))
            return true;
    return false;
}

constexpr picture_database PictureRecord::*planes[] = {&PictureRecord::wet_plane, &PictureRecord::depth_plane,
                                                       &PictureRecord::digital_wet_plane, &PictureRecord::pixels};

void copy_tile(const IPictureDatabase& from, IPictureDatabase& to, const WaterColorDraft::Tile& tile)
{
    const auto [column, row] = tile;
    const ITileControl& source = *from.GetTileControl(row * from.GetXTiles() + column);
    if (source.IsConstant() && source.GetConstValue() == to.GetConstValue())
        return; // as it is
    const LockedTile read(from, column, row, false);
    const LockedTile written(to.lock_tile(column, row, true, true));
    if (read && written)
        std::copy_n(read->GetData(), tile_words, written->GetData());
}

} // namespace

WaterColorDraft::Conditions WaterColorDraft::ConditionsOf(const water_color_layer& flowing)
{
    const PaperRecord& paper = get_current_paper();
    return {paper.name,     paper.grain,   paper,          paper.width,      paper.height,    paper.offset_h,
            paper.offset_v, flowing.width, flowing.height, flowing.origin_h, flowing.origin_v};
}

std::unique_ptr<WaterColorDraft> WaterColorDraft::Of(water_color_layer& flowing)
{
    constexpr int planes = 4, part_of_memory = 8;
    const Rect& wet = flowing.wet.area;
    const int64_t tiles = int64_t(rect_width(wet) / tile_size + 2) * (rect_height(wet) / tile_size + 2);
    if (tiles * planes > ITileManager::instance().get_tile_budget() / part_of_memory)
        return nullptr;
    std::unique_ptr<WaterColorDraft> draft(new WaterColorDraft(flowing));
    water_color_layer& copy = *draft->m_copy;
    if (!make_water_color_databases(copy) ||
        !new_database_ref(copy.pixels, &copy, copy.width, copy.height, clear_white))
        return nullptr;
    draft->m_work = draft->Prepare();
    return draft;
}

WaterColorDraft::WaterColorDraft(water_color_layer& flowing)
    : m_layer(flowing),
      m_period(ITileControl::BeginPeriod()),
      m_conditions(ConditionsOf(flowing)),
      m_wet(flowing.wet),
      m_flow(flowing.flow),
      m_copy(new water_color_layer)
{
    m_copy->width = flowing.width;
    m_copy->height = flowing.height;
    m_copy->origin_h = flowing.origin_h;
    m_copy->origin_v = flowing.origin_v;
    m_copy->wet = m_wet;
    m_copy->flow = m_flow;
}

bool WaterColorDraft::IsFor(const water_color_layer& flowing) const
{
    return &flowing == &m_layer && flowing.wet == m_wet && flowing.flow == m_flow &&
           ConditionsOf(flowing) == m_conditions &&
           std::ranges::none_of(planes, [&](auto plane) { return has_changed(flowing.*plane, m_period); });
}

void WaterColorDraft::TakeTiles(std::span<const Tile> tiles)
{
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
    for (const Tile& tile : tiles)
        errors.Try([&] {
            for (const auto plane : planes)
                copy_tile(*database_ref_get(m_layer.*plane), *database_ref_get((*m_copy).*plane), tile);
        });
    errors.Rethrow();
}

PartedWork WaterColorDraft::Prepare()
{
    RowBlocks water(common_rect(m_wet.area, m_layer.Whole()));
    for (RowBand band(water.area(), pixels_at_once()); band.Next();) {
        m_layer.FindWater(water, band);
        co_yield PartDone();
    }
    Rect reached = water.area();
    MacInsetRect(&reached, -farthest_flow, -farthest_flow);
    RowBlocks needed(reached);
    needed.MarkAround(water, farthest_flow);
    std::vector<Tile> tiles;
    for_tiles_below(needed, m_layer.Whole(), [&](int column, int row) { tiles.push_back({column, row}); });
    for (std::span<const Tile> left = tiles; !left.empty(); left = left.subspan(std::min(tiles_at_once, left.size()))) {
        TakeTiles(left.first(std::min(tiles_at_once, left.size())));
        co_yield PartDone();
    }
    PartedWork step = m_copy->StepInParts(water, pixels_at_once());
    while (step.DoPart())
        co_yield PartDone();
    const RowBlocks& changed = m_copy->ChangedInStep();
    for (RowBand band(changed.area(), pixels_at_once()); band.Next();) {
        m_copy->RenderRows(changed, band);
        co_yield PartDone();
    }
    // What undo keeps of the layer as it still is.
    for (RowBand band(changed.area(), pixels_at_once()); band.Next();) {
        const Rect rows = {int16_t(band.top), changed.area().left, int16_t(band.bottom), changed.area().right};
        RowBlocks part(rows);
        part.MarkAround(changed, 0);
        m_layer.KeepFlowForUndo(part);
        m_layer.KeepPixelsForUndo(part);
        co_yield PartDone();
    }
}

bool WaterColorDraft::Lay(Rect& changed)
{
    for (const auto plane : planes)
        if ((m_layer.*plane)->HasLostPixels() || ((*m_copy).*plane)->HasLostPixels())
            return false;
    const RowBlocks& blocks = m_copy->ChangedInStep();
    m_layer.KeepFlowForUndo(blocks); // also when another step of undo has become the newest
    m_layer.KeepPixelsForUndo(blocks);
    for_tiles_below(blocks, m_layer.Whole(), [this](int column, int row) {
        for (const auto plane : planes)
            (m_layer.*plane)->swap_tile_identities(column, row, database_ref_get((*m_copy).*plane), column, row);
    });
    m_layer.wet = m_copy->wet;
    changed = blocks.area();
    return true;
}
