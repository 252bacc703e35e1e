#include "tavolin/effects/vintrel/vintrel_apply.h"

#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/undo/undo_recorders.h"

#include <algorithm>

namespace
{

constexpr uint32_t paper = 0xFFFFFF; // where a second picture ends

// The part of a row that lies inside of a rectangle.
struct Part {
    int v, h, start, count;
};

Part part_within(const Rect& area, int v, int h, int count)
{
    const int left = std::max<int>(h, area.left), right = std::min<int>(h + count, area.right);
    const bool is_inside = v >= area.top && v < area.bottom && left < right;
    return {v, left, left - h, is_inside ? right - left : 0};
}

Part second_part(const VintrelTargets& targets, const Rect& area, int v, int count)
{
    const Point from = targets.first.Origin(), to = targets.second->Origin();
    return part_within(area, v + from.v - to.v, targets.first.Area().left + from.h - to.h, count);
}

bool is_one_document(const VintrelTargets& targets)
{
    return &targets.first.Document() == &targets.second->Document();
}

// Its pixels are kept whole, beside those of the first picture.
void keep_second_for_undo(const EffectTarget& second)
{
    undo_entry_save_layer_pixels(
        {.target = &second.Pixels(), .rect = second.Area(), .alias_now = true, .pixels = true});
}

} // namespace

std::optional<VintrelTargets> VintrelTargets::Find()
{
    const auto first = EffectTarget::Find();
    if (!first)
        return {};
    return VintrelTargets{*first, first->HasTransparency() ? std::optional(first->CanvasBelow()) : std::nullopt};
}

void VintrelRows::Make(int v, std::span<uint32_t> first, std::vector<uint32_t>& second) const
{
    m_targets.first.Read(v, m_targets.first.Area().left, first);
    if (m_runner.Use().reads_second) {
        second.assign(first.size(), paper);
        const Part part = second_part(m_targets, m_targets.second->Whole(), v, int(first.size()));
        if (part.count > 0)
            m_targets.second->Read(part.v, part.h, std::span(second).subspan(size_t(part.start), size_t(part.count)));
    }
    m_runner.Run(v, first, second);
}

void VintrelRows::WriteSecond(int v, std::span<uint32_t> second) const
{
    const Part part = second_part(m_targets, m_targets.second->Area(), v, int(second.size()));
    if (part.count > 0)
        m_targets.second->Write(part.v, part.h, second.subspan(size_t(part.start), size_t(part.count)));
}

bool vintrel_apply(const VintrelRunner& runner, const VintrelTargets& targets, EffectSurface& first)
{
    const VintrelUse& use = runner.Use();
    if (!runner.IsReady() || !(use.writes_first || use.writes_second))
        return false;
    const VintrelRows rows(runner, targets);
    const auto make = [&](const EffectRow& row) {
        thread_local std::vector<uint32_t> second;
        rows.Make(row.v, row.pixels, second);
        if (use.writes_second)
            rows.WriteSecond(row.v, second);
    };
    const bool is_done = use.writes_first ? make_rows(first, make) : use_rows(first, make);
    if (use.writes_second && !is_one_document(targets))
        targets.second->ShowChange();
    return is_done;
}

bool run_vintrel(const VintrelProgram& program, const VintrelTargets& targets, uint32_t noise)
{
    constexpr EffectName name = {131, 298};
    const EffectTarget& first = targets.first;
    const VintrelRunner runner(program, first.Area(), first.Origin(), noise);
    if (runner.Use().writes_second && targets.second)
        dry_wet_paint(targets.second->Document(), targets.second->Pixels());
    return run_effect(
        name,
        [&](EffectSurface& surface) {
            if (runner.Use().writes_second && is_one_document(targets)) {
                keep_second_for_undo(*targets.second);
                forget_thumbnails(&targets.second->Pixels());
            }
            return vintrel_apply(runner, targets, surface);
        },
        first, runner.Use().writes_second ? EffectReach::OthersToo : EffectReach::Target);
}
