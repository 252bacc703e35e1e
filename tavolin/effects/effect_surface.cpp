#include "tavolin/effects/effect_surface.h"

#include "nxcore/memory/thread_errors.h"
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

enum class RowAccess { ReadAndWrite, Write, None };

bool run_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& work, RowAccess access)
{
    const Rect& area = surface.Area();
    if (is_empty_rect(area))
        return true;
    const size_t width = size_t(rect_width(area));
    std::vector<uint32_t> buffers(width * size_t(omp_get_max_threads()));
    RowsAtOnce rows;
    int bottom = area.top;
    for (int top = area.top; top < area.bottom; top = bottom, rows.Next()) {
        if (!surface.Progress(float(top - area.top) / float(rect_height(area))))
            return false;
        bottom = std::min<int>(top + rows.Count(), area.bottom);
        const int share = rows.Share();
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, share)
        for (int v = top; v < bottom; ++v)
            errors.Try([&] {
                const std::span<uint32_t> pixels(&buffers[width * size_t(omp_get_thread_num())], width);
                if (access == RowAccess::ReadAndWrite)
                    surface.Read(v, area.left, pixels);
                work({v, area.left, pixels});
                if (access != RowAccess::None)
                    surface.Write(v, area.left, pixels);
            });
        errors.Rethrow();
    }
    return true;
}

} // namespace

EffectWork with_relief(const EffectWork& carry)
{
    return [carry](EffectSurface& surface) {
        EffectSurface* const relief = surface.Relief();
        return (!relief || carry(*relief)) && carry(surface);
    };
}

Rect with_margin(const Rect& area, int margin)
{
    return {to_short(area.top - margin), to_short(area.left - margin), to_short(area.bottom + margin),
            to_short(area.right + margin)};
}

bool change_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& change)
{
    return run_rows(surface, change, RowAccess::ReadAndWrite);
}

bool make_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& make)
{
    return run_rows(surface, make, RowAccess::Write);
}

bool use_rows(EffectSurface& surface, const std::function<void(const EffectRow& row)>& use)
{
    return run_rows(surface, use, RowAccess::None);
}

bool change_tiles(EffectSurface& surface, const std::function<void(const Rect& tile)>& change)
{
    const Rect& area = surface.Area();
    const auto tiles_of = [](int length) { return (length + tile_side - 1) / tile_side; };
    const int columns = tiles_of(rect_width(area)), count = columns * tiles_of(rect_height(area));
    const int at_once = 4 * omp_get_max_threads();
    for (int first = 0; first < count; first += at_once) {
        if (!surface.Progress(float(first) / float(count)))
            return false;
        const int end = std::min(first + at_once, count);
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
        for (int i = first; i < end; ++i)
            errors.Try([&] {
                const int top = area.top + i / columns * tile_side, left = area.left + i % columns * tile_side;
                change(common_rect(
                    area, {to_short(top), to_short(left), to_short(top + tile_side), to_short(left + tile_side)}));
            });
        errors.Rethrow();
    }
    return true;
}

EffectCopy::EffectCopy(const EffectSurface& surface, int margin)
    : EffectCopy(surface, with_margin(surface.Area(), margin))
{
}

// The threads that read the pixels are the first to touch their memory, which takes time.
EffectCopy::EffectCopy(const EffectSurface& surface, const Rect& part) : m_bounds(common_rect(part, surface.Whole()))
{
    if (is_empty_rect(m_bounds))
        m_bounds = {};
    m_pixels = std::make_unique_for_overwrite<uint32_t[]>(size_t(Width()) * size_t(rect_height(m_bounds)) + 1);
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 16)
    for (int v = m_bounds.top; v < m_bounds.bottom; ++v)
        errors.Try([&] { surface.Read(v, m_bounds.left, {Row(v), size_t(Width())}); });
    errors.Rethrow();
}

uint32_t EffectCopy::At(int v, int h) const
{
    return Row(std::clamp<int>(
        v, m_bounds.top, m_bounds.bottom - 1))[std::clamp<int>(h, m_bounds.left, m_bounds.right - 1) - m_bounds.left];
}

const uint32_t* EffectCopy::Run(int v, int h, std::span<uint32_t> buffer) const
{
    const uint32_t* const row = Row(std::clamp<int>(v, m_bounds.top, m_bounds.bottom - 1));
    const int first = h - m_bounds.left, last = Width() - 1;
    if (first >= 0 && first + int(buffer.size()) <= last + 1)
        return row + first;
    for (size_t i = 0; i < buffer.size(); ++i)
        buffer[i] = row[std::clamp(first + int(i), 0, last)];
    return buffer.data();
}
