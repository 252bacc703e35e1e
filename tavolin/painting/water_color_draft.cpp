#include "tavolin/painting/water_color_draft.h"

#include "nxcore/memory/thread_errors.h"
#include "riplib/picture_database.h"
#include "riplib/tile_manager.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/rects.h"
#include "tavolin/materials/paper_grain.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr int64_t pixels_at_once = 400'000; // a few milliseconds
constexpr uint32_t clear_white = 0xFFFFFFFF;

bool has_changed(const picture_database& database, uint64_t since)
{
    for (int cell = 0; cell < database->GetXTiles() * database->GetYTiles(); ++cell)
        if (database->GetTileControl(cell)->HasChangedSince(since))
            return true;
    return false;
}

void copy_run(const picture_database& from, const picture_database& to, int v, int left, int right)
{
    std::vector<uint32_t> pixels(size_t(right - left));
    from->pb_get(v, left, right - left, pixels.data());
    to->pb_put(v, left, right - left, pixels.data());
}

// Calls visit(v, left, right) for what lies in the layer, on all threads.
template <class Visit>
void for_runs(const RowBlocks& blocks, const RowBand& band, const Rect& layer, const Visit& visit)
{
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 16)
    for (int v = std::max<int>(band.top, 0); v < std::min<int>(band.bottom, layer.bottom); ++v)
        errors.Try([&] {
            blocks.ForRuns(v, [&](int left, int right) {
                if (const int first = std::max(left, 0), end = std::min<int>(right, layer.right); first < end)
                    visit(v, first, end);
            });
        });
    errors.Rethrow();
}

} // namespace

WaterColorDraft::Conditions WaterColorDraft::ConditionsOf(const water_color_layer& flowing)
{
    const PaperRecord& paper = get_current_paper();
    return {paper.name,       paper.grain,    paper.inverted,   paper.scale,     paper.contrast,
            paper.brightness, paper.width,    paper.height,     paper.offset_h,  paper.offset_v,
            flowing.width,    flowing.height, flowing.origin_h, flowing.origin_v};
}

std::unique_ptr<WaterColorDraft> WaterColorDraft::Of(water_color_layer& flowing)
{
    constexpr int planes = 4, part_of_memory = 8;
    const Rect& wet = flowing.wet.area;
    const int64_t tiles = int64_t(rect_width(wet) / tile_size + 2) * (rect_height(wet) / tile_size + 2);
    if (tiles * planes > ITileManager::instance().get_tile_budget() / part_of_memory)
        return nullptr;
    std::unique_ptr<WaterColorDraft> draft(new WaterColorDraft(flowing));
    water_color_layer& copy = *draft->copy_;
    if (!make_water_color_databases(copy) ||
        !new_database_ref(copy.pixels, &copy, copy.width, copy.height, clear_white))
        return nullptr;
    draft->work_ = draft->Prepare();
    return draft;
}

WaterColorDraft::WaterColorDraft(water_color_layer& flowing)
    : layer_(flowing),
      period_(ITileControl::BeginPeriod()),
      conditions_(ConditionsOf(flowing)),
      wet_(flowing.wet),
      flow_(flowing.flow),
      copy_(new water_color_layer)
{
    copy_->width = flowing.width;
    copy_->height = flowing.height;
    copy_->origin_h = flowing.origin_h;
    copy_->origin_v = flowing.origin_v;
    copy_->wet = wet_;
    copy_->flow = flow_;
}

bool WaterColorDraft::IsFor(const water_color_layer& flowing) const
{
    return &flowing == &layer_ && flowing.wet == wet_ && flowing.flow == flow_ &&
           ConditionsOf(flowing) == conditions_ && !has_changed(flowing.Water(), period_) &&
           !has_changed(flowing.Deposit(), period_) && !has_changed(flowing.Pigment(), period_);
}

void WaterColorDraft::ReadRows(const RowBlocks& needed, const RowBand& band)
{
    for_runs(needed, band, layer_.Whole(), [this](int v, int left, int right) {
        copy_run(layer_.Water(), copy_->Water(), v, left, right);
        copy_run(layer_.Deposit(), copy_->Deposit(), v, left, right);
        copy_run(layer_.Pigment(), copy_->Pigment(), v, left, right);
    });
}

PartedWork WaterColorDraft::Prepare()
{
    RowBlocks water(common_rect(wet_.area, layer_.Whole()));
    for (RowBand band(water.area(), pixels_at_once); band.Next();) {
        layer_.FindWater(water, band);
        co_yield PartDone();
    }
    Rect reached = water.area();
    MacInsetRect(&reached, -farthest_flow, -farthest_flow);
    RowBlocks needed(reached);
    needed.MarkAround(water, farthest_flow);
    for (RowBand band(reached, pixels_at_once); band.Next();) {
        ReadRows(needed, band);
        co_yield PartDone();
    }
    PartedWork step = copy_->StepInParts(water, pixels_at_once);
    while (step.DoPart())
        co_yield PartDone();
    const RowBlocks& changed = copy_->ChangedInStep();
    for (RowBand band(changed.area(), pixels_at_once); band.Next();) {
        copy_->RenderRows(changed, band);
        co_yield PartDone();
    }
    // What undo keeps of the layer as it still is.
    for (RowBand band(changed.area(), pixels_at_once); band.Next();) {
        const Rect rows = {int16_t(band.top), changed.area().left, int16_t(band.bottom), changed.area().right};
        RowBlocks part(rows);
        part.MarkAround(changed, 0);
        layer_.KeepFlowForUndo(part);
        layer_.KeepPixelsForUndo(part);
        co_yield PartDone();
    }
}

void WaterColorDraft::LayTile(int column, int row)
{
    const Rect whole = layer_.Whole();
    const int left = column * tile_size, top = row * tile_size;
    const int right = std::min<int>(left + tile_size, whole.right),
              bottom = std::min<int>(top + tile_size, whole.bottom);
    struct Run {
        int place, count;
    };
    std::vector<Run> runs;
    for (int v = top; v < bottom; ++v)
        copy_->ChangedInStep().ForRuns(v, [&](int from, int to) {
            from = std::max(from, left);
            to = std::min(to, right);
            if (from < to)
                runs.push_back({(v - top) * tile_size + from - left, to - from});
        });
    if (runs.empty())
        return;
    const auto lay = [&](const picture_database& from, const picture_database& to) {
        const LockedTile made(*database_ref_get(from), column, row, false);
        const LockedTile target(*database_ref_get(to), column, row, true);
        if (made && target)
            for (const Run& run : runs)
                std::copy_n(made->GetData() + run.place, run.count, target->GetData() + run.place);
    };
    lay(copy_->Water(), layer_.Water());
    lay(copy_->Deposit(), layer_.Deposit());
    lay(copy_->Pigment(), layer_.Pigment());
    lay(copy_->pixels, layer_.pixels);
}

bool WaterColorDraft::Lay(Rect& changed)
{
    for (const water_color_layer* side :
         {static_cast<const water_color_layer*>(&layer_), static_cast<const water_color_layer*>(copy_.get())})
        for (const picture_database* plane : {&side->Water(), &side->Deposit(), &side->Pigment(), &side->pixels})
            if ((*plane)->HasLostPixels())
                return false;
    const RowBlocks& blocks = copy_->ChangedInStep();
    layer_.KeepFlowForUndo(blocks); // also when another step of undo has become the newest
    layer_.KeepPixelsForUndo(blocks);
    const Rect area = common_rect(blocks.area(), layer_.Whole());
    const int first = area.left / tile_size, columns = (area.right + tile_size - 1) / tile_size - first;
    const int top = area.top / tile_size, tiles = columns * ((area.bottom + tile_size - 1) / tile_size - top);
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
    for (int tile = 0; tile < tiles; ++tile)
        errors.Try([&] { LayTile(first + tile % columns, top + tile / columns); });
    errors.Rethrow();
    layer_.wet = copy_->wet;
    changed = blocks.area();
    return true;
}
