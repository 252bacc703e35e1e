#pragma once

#include "nxcore/memory/thread_errors.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cstddef>

// The rows of an area in bands, which threads take one by one. Small areas are one band: they are done sooner than a
// team of threads would be awake.
class RowBands
{
public:
    explicit RowBands(const Rect& area) : RowBands(area.top, area.bottom, rect_width(area)) {}
    RowBands(int top, int bottom, int width)
        : m_top(top),
          m_bottom(std::max(top, bottom)),
          m_rows(int64_t(m_bottom - top) * width < pixels_worth_a_team ? std::max(m_bottom - top, 1) : rows_of_band)
    {
    }

    size_t Count() const { return size_t((m_bottom - m_top + m_rows - 1) / m_rows); }

    template <class Use>
    void ForEach(const Use& use) const // use(size_t band, int first, int end)
    {
        const size_t count = Count();
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic) if (count > 1)
        for (size_t band = 0; band < count; ++band)
            errors.Try([&] {
                const int first = m_top + int(band) * m_rows;
                use(band, first, std::min(first + m_rows, m_bottom));
            });
        errors.Rethrow();
    }

private:
    static constexpr int rows_of_band = 60;
    static constexpr int64_t pixels_worth_a_team = 250000;

    const int m_top, m_bottom, m_rows;
};
