#include "tavolin/effects/vintrel/vintrel_preview.h"

#include "nxcore/memory/thread_errors.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/rects.h"

#include <algorithm>

namespace
{

// The part of the picture's own pixels that a rectangle of the document shows.
void read_shown(const EffectTarget& target, const Rect& from, std::vector<uint32_t>& pixels)
{
    const Point origin = target.Origin();
    const Rect inside = common_rect(from, moved_rect(target.Whole(), origin.h, origin.v));
    const size_t width = size_t(rect_width(from));
    pixels.assign(width * size_t(rect_height(from)), 0xFFFFFFFF);
    for (int v = inside.top; v < inside.bottom; ++v)
        target.Read(
            v - origin.v, inside.left - origin.h,
            {&pixels[size_t(v - from.top) * width + size_t(inside.left - from.left)], size_t(rect_width(inside))});
}

// Of a whole row of an area, what a rectangle of the document shows.
void take_shown(std::span<const uint32_t> row, int left, const Rect& from, uint32_t* to)
{
    const int first = std::max(left, int(from.left)), end = std::min(left + int(row.size()), int(from.right));
    if (first < end)
        std::copy(row.begin() + (first - left), row.begin() + (end - left), to + (first - from.left));
}

} // namespace

CVintrelPreviewCtrl::CVintrelPreviewCtrl(DialogPtr dialog, int16_t item, const VintrelTargets& targets)
    : CPreviewCtrl(dialog, item, targets.first.Document().height, targets.first.Document().width), m_targets(targets)
{
}

bool CVintrelPreviewCtrl::Run(const VintrelProgram& program, uint32_t noise)
{
    const EffectTarget& first = m_targets.first;
    m_runner =
        program.empty() ? nullptr : std::make_unique<VintrelRunner>(program, first.Area(), first.Origin(), noise);
    if (m_runner && !m_runner->IsReady())
        m_runner = nullptr;
    return program.empty() || m_runner;
}

// Programs need whole rows, whatever is shown of them.
void CVintrelPreviewCtrl::Render(const Rect& from, Shown& shown) const
{
    const EffectTarget& first = m_targets.first;
    const Point origin = first.Origin();
    const VintrelUse& use = m_runner->Use();
    const VintrelRows rows(*m_runner, m_targets);
    const Rect area = moved_rect(first.Area(), origin.h, origin.v), inside = common_rect(area, from);
    const size_t width = size_t(rect_width(area));
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 8)
    for (int v = inside.top; v < inside.bottom; ++v)
        errors.Try([&] {
            std::vector<uint32_t> pixels(width), below;
            rows.Make(v - origin.v, pixels, below);
            const size_t start = size_t(v - from.top) * size_t(rect_width(from));
            if (use.writes_first) {
                first.Merge(v - origin.v, first.Area().left, pixels);
                take_shown(pixels, area.left, from, &shown.first[start]);
            }
            if (use.writes_second) {
                m_targets.second->Merge(v, area.left, below);
                take_shown(below, area.left, from, &shown.second[start]);
            }
        });
    errors.Rethrow();
}

void CVintrelPreviewCtrl::DrawImage(const Rect& from, const Rect& to)
{
    const BusyCursor busy;
    const EffectTarget& first = m_targets.first;
    const int width = rect_width(from);
    Shown shown;
    read_shown(first, from, shown.first);
    if (m_targets.second)
        read_shown(*m_targets.second, from, shown.second);
    if (m_runner)
        Render(from, shown);
    std::vector<uint32_t> look = shown.first;
    if (first.HasColours())
        composite_preview_rect(&first.Document(), look.data(), rect_height(from), width, from,
                               {.target = &first.Pixels(),
                                .pixels = shown.first.data(),
                                .canvas = shown.second.empty() ? nullptr : shown.second.data()});
    translate_for_screen(first.Document(), look);
    DrawPixels(look.data(), width, to);
}
