#include "tavolin/effects/effect_surface.h"

#include "tavolin/document/rects.h"

#include <omp.h>

#include <algorithm>
#include <vector>

namespace
{

// Rows that are done between two reports: as many as the painter would hardly wait for.
class RowsAtOnce
{
public:
    int Count() const { return m_count; }
    int Share() const { return std::max(1, m_count / (4 * omp_get_max_threads())); } // of a thread, at a time

    void Next()
    {
        constexpr double patience = 0.03; // seconds
        const double now = omp_get_wtime();
        if (now - m_start < patience)
            m_count *= 2;
        m_start = now;
    }

private:
    int m_count = 64;
    double m_start = omp_get_wtime();
};

bool run_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& work, bool reads)
{
    const Rect& area = surface.Area();
    const size_t width = size_t(rect_width(area));
    std::vector<uint32_t> buffers(width * size_t(omp_get_max_threads()));
    RowsAtOnce rows;
    int bottom = area.top;
    for (int top = area.top; top < area.bottom; top = bottom, rows.Next()) {
        if (!surface.Progress(float(top - area.top) / float(rect_height(area))))
            return false;
        bottom = std::min<int>(top + rows.Count(), area.bottom);
        const int share = rows.Share();
#pragma omp parallel for schedule(dynamic, share)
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

// The threads that read the pixels are the first to touch their memory, which takes time.
EffectCopy::EffectCopy(const EffectSurface& surface, const Rect& part) : m_bounds(common_rect(part, surface.Whole()))
{
    if (is_empty_rect(m_bounds))
        m_bounds = {};
    m_pixels = std::make_unique_for_overwrite<uint32_t[]>(size_t(Width()) * size_t(rect_height(m_bounds)));
#pragma omp parallel for schedule(dynamic, 16)
    for (int v = m_bounds.top; v < m_bounds.bottom; ++v)
        surface.Read(v, m_bounds.left, {Row(v), size_t(Width())});
}

uint32_t EffectCopy::At(int v, int h) const
{
    return Row(std::clamp<int>(
        v, m_bounds.top, m_bounds.bottom - 1))[std::clamp<int>(h, m_bounds.left, m_bounds.right - 1) - m_bounds.left];
}
