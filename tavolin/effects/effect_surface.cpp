#include "tavolin/effects/effect_surface.h"

#include "tavolin/document/rects.h"

#include <omp.h>

#include <algorithm>

namespace
{

// Few enough rows between two reports that the painter does not wait for an answer.
constexpr int rows_at_once = 60;

bool run_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& work, bool reads)
{
    const Rect& area = surface.Area();
    const size_t width = size_t(rect_width(area));
    std::vector<uint32_t> buffers(width * size_t(omp_get_max_threads()));
    for (int top = area.top; top < area.bottom; top += rows_at_once) {
        if (!surface.Progress(float(top - area.top) / float(rect_height(area))))
            return false;
        const int bottom = std::min<int>(top + rows_at_once, area.bottom);
#pragma omp parallel for schedule(dynamic, 4)
        for (int v = top; v < bottom; ++v) {
            const std::span<uint32_t> pixels(&buffers[width * size_t(omp_get_thread_num())], width);
            if (reads)
                surface.Read(v, area.left, pixels);
            work({v, area.left, pixels});
            surface.Write(v, area.left, pixels);
        }
    }
    return true;
}

} // namespace

bool change_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& change)
{
    return run_rows(surface, change, true);
}

bool make_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& make)
{
    return run_rows(surface, make, false);
}

EffectCopy::EffectCopy(const EffectSurface& surface, int margin)
    : EffectCopy(surface, Rect{to_short(surface.Area().top - margin), to_short(surface.Area().left - margin),
                               to_short(surface.Area().bottom + margin), to_short(surface.Area().right + margin)})
{
}

EffectCopy::EffectCopy(const EffectSurface& surface, const Rect& part)
    : m_bounds(common_rect(part, surface.Whole())),
      m_pixels(is_empty_rect(m_bounds) ? 0 : size_t(rect_width(m_bounds)) * size_t(rect_height(m_bounds)))
{
    if (m_pixels.empty())
        m_bounds = {};
#pragma omp parallel for schedule(dynamic, 16)
    for (int v = m_bounds.top; v < m_bounds.bottom; ++v)
        surface.Read(v, m_bounds.left, {Row(v), size_t(Width())});
}

uint32_t EffectCopy::At(int v, int h) const
{
    return Row(std::clamp<int>(
        v, m_bounds.top, m_bounds.bottom - 1))[std::clamp<int>(h, m_bounds.left, m_bounds.right - 1) - m_bounds.left];
}
