#include "tavolin/selection/fill_area.h"

#include "bristlon/shared/pixels.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/seed_fill.h"
#include "tavolin/selection/selection.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace
{

constexpr uint32_t half_selected = 128, nearly_clear = 0xFA;

int colour_distance(uint32_t a, uint32_t b)
{
    int sum = 0;
    for (const int shift : {0, 8, 16})
        sum += std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF));
    return sum / 3;
}

} // namespace

FillArea::FillArea(const canvas& document, const FillTarget& target, const Rect& limit, const FillRange& range)
    : m_document(document),
      m_target(target),
      m_place(target.Place()),
      m_width(rect_width(m_place)),
      m_selected(picture_has_selection(&document)),
      m_limit(common_rect(limit, {0, 0, to_short(rect_height(m_place)), to_short(m_width)})),
      m_range(range),
      m_rows(size_t(rect_height(m_place)))
{
}

FillArea::Row& FillArea::RowAt(int y)
{
    Row& row = m_rows[size_t(y)];
    if (!row.pixels.empty())
        return row;
    row.pixels.resize(size_t(m_width));
    row.marked.resize(size_t(m_width));
    m_target.Read(y, 0, m_width, row.pixels.data());
    if (m_selected) {
        row.mask.resize(size_t(m_width));
        m_document.pixels->pb_get_extended(y + m_place.top, m_place.left, m_width, row.mask.data());
    }
    return row;
}

// Colours of what is not there do not count.
int FillArea::DistanceOf(uint32_t pixel) const
{
    const int colours = colour_distance(pixel, m_seed);
    if (!m_target.HasTransparency())
        return colours;
    const int transparency = std::abs(int(pixel >> 24) - int(m_seed >> 24));
    return m_seed >> 24 >= nearly_clear ? transparency : std::max(colours, transparency);
}

bool FillArea::Inside(int x, int y)
{
    if (x < m_limit.left || x >= m_limit.right || y < m_limit.top || y >= m_limit.bottom)
        return false;
    const Row& row = RowAt(y);
    const size_t at = size_t(x);
    return !row.marked[at] && DistanceOf(row.pixels[at]) <= m_range.tolerance + m_range.feather &&
           (!m_selected || row.mask[at] >> 24 < half_selected);
}

void FillArea::Mark(int x1, int x2, int y)
{
    Row& row = RowAt(y);
    std::fill(row.marked.begin() + x1, row.marked.begin() + x2 + 1, uint8_t(1));
    const Rect run = {int16_t(y), int16_t(x1), int16_t(y + 1), int16_t(x2 + 1)};
    m_bounds = is_empty_rect(m_bounds) ? run : united_rects(m_bounds, run);
}

void FillArea::FindFrom(Point seed)
{
    m_seed = RowAt(seed.v).pixels[size_t(seed.h)];
    seed_fill(
        seed.h, seed.v, [this](int x, int y) { return Inside(x, y); },
        [this](int x1, int x2, int y) { Mark(x1, x2, y); });
    if (m_range.smooth_edges && !is_empty_rect(m_bounds)) {
        MacInsetRect(&m_bounds, -1, -1);
        m_bounds = common_rect(m_bounds, m_limit);
    }
}

// With smooth edges the fill reaches one pixel further, below the edges of what surrounds it.
std::vector<uint8_t> FillArea::GrownRow(int y)
{
    std::vector<uint8_t> grown(static_cast<size_t>(m_width));
    if (y < m_bounds.top || y >= m_bounds.bottom)
        return grown;
    const std::vector<uint8_t>& marked = RowAt(y).marked;
    grown = marked;
    if (!m_range.smooth_edges)
        return grown;
    const int last = m_width - 1;
    for (int x = m_bounds.left; x < m_bounds.right; ++x)
        grown[size_t(x)] |= (x > 0 && marked[size_t(x - 1)]) | (x < last && marked[size_t(x + 1)]);
    for (const int beside : {y - 1, y + 1}) {
        if (beside < m_limit.top || beside >= m_limit.bottom)
            continue;
        const std::vector<uint8_t>& other = RowAt(beside).marked;
        for (int x = m_bounds.left; x < m_bounds.right; ++x)
            grown[size_t(x)] |= other[size_t(x)];
    }
    return grown;
}

int FillArea::Coverage(uint32_t pixel, bool at_edge) const
{
    const int distance = DistanceOf(pixel), tolerance = m_range.tolerance;
    if (at_edge || distance > tolerance + m_range.feather)
        return std::clamp((tolerance - distance) * 256 / (256 - tolerance) + 256, 0, 256);
    return distance <= tolerance ? 256 : (tolerance - distance) * 256 / m_range.feather + 256;
}

uint32_t FillArea::Painted(uint32_t pixel, uint32_t paint, int coverage) const
{
    if (m_target.HasTransparency() && m_seed >> 24 >= nearly_clear) // below what is there
        return coverage == 256 ? paint : blend_pixels(pixel, paint, uint16_t((pixel >> 24) * 257)) & 0xFFFFFF;
    uint32_t mixed = pixel & 0xFF000000;
    for (const int shift : {0, 8, 16}) {
        const uint32_t old = pixel >> shift & 0xFF, fresh = paint >> shift & 0xFF;
        mixed |= (fresh * uint32_t(coverage) + old * uint32_t(256 - coverage)) >> 8 << shift;
    }
    return mixed;
}

void FillArea::Paint(const Source& source)
{
    const int width = rect_width(m_bounds);
    std::vector<uint32_t> paint(static_cast<size_t>(width));
    std::array<std::vector<uint8_t>, 3> grown = {GrownRow(m_bounds.top - 1), GrownRow(m_bounds.top), {}};
    for (int y = m_bounds.top; y < m_bounds.bottom; ++y) {
        grown[2] = GrownRow(y + 1);
        source(y, m_bounds.left, width, paint.data());
        std::vector<uint32_t> painted = RowAt(y).pixels; // the row itself still tells where the others end
        const auto surrounded = [&](int x) {
            return x > 0 && x + 1 < m_width && std::ranges::all_of(grown, [x](const std::vector<uint8_t>& row) {
                       return row[size_t(x - 1)] && row[size_t(x)] && row[size_t(x + 1)];
                   });
        };
        for (int x = m_bounds.left; x < m_bounds.right; ++x) {
            uint32_t& pixel = painted[size_t(x)];
            if (!grown[1][size_t(x)])
                continue;
            int coverage = Coverage(pixel, m_range.smooth_edges && !surrounded(x));
            if (m_selected)
                coverage = coverage * int(255 - (RowAt(y).mask[size_t(x)] >> 24)) / 255;
            if (coverage > 0)
                pixel = Painted(pixel, paint[size_t(x - m_bounds.left)], coverage);
        }
        m_target.Write(y, m_bounds.left, width, &painted[size_t(m_bounds.left)]);
        std::rotate(grown.begin(), grown.begin() + 1, grown.end());
    }
}
