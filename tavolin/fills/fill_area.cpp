#include "tavolin/fills/fill_area.h"

#include "bristlon/shared/pixels.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/pixels/seed_fill.h"
#include "tavolin/document/rects.h"
#include "tavolin/materials/fill_source.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <new>
#include <optional>

namespace
{

constexpr uint32_t nearly_clear = 0xFA;

int color_distance(uint32_t a, uint32_t b)
{
    int sum = 0;
    for (const int shift : {0, 8, 16})
        sum += std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF));
    return sum / 3;
}

// Where a fill begins in clear pixels, their transparency counts as if it was a colour. Opaque ones lie far off.
uint32_t transparency_as_colour(uint32_t pixel)
{
    const uint32_t transparency = pixel >> 24;
    return transparency ? 255 - transparency : 0x808080;
}

} // namespace

FillArea::FillArea(FillTarget& target, const Rect& limit, const FillRange& range)
    : m_target(target),
      m_place(target.Place()),
      m_width(rect_width(m_place)),
      m_limit(common_rect(limit, {0, 0, to_short(rect_height(m_place)), to_short(m_width)})),
      m_range(range),
      m_marks(size_t(rect_height(m_place)))
{
}

const std::vector<uint32_t>& FillArea::PixelsOf(int y)
{
    Row& row = m_rows[size_t(y) % rows_at_hand];
    if (row.y != y) {
        row.pixels.resize(size_t(m_width));
        m_target.Read(y, 0, m_width, row.pixels.data());
        row.y = y;
    }
    return row.pixels;
}

std::vector<uint8_t>& FillArea::MarksOf(int y)
{
    std::vector<uint8_t>& marks = m_marks[size_t(y)];
    marks.resize(size_t(m_width));
    return marks;
}

// Colours of what is not there do not count.
int FillArea::Compare(uint32_t pixel) const
{
    if (!m_target.HasTransparency())
        return color_distance(pixel, m_seed);
    if (m_seed >> 24 >= nearly_clear)
        return color_distance(transparency_as_colour(pixel), transparency_as_colour(m_seed));
    return std::max(color_distance(pixel, m_seed), std::abs(int(pixel >> 24) - int(m_seed >> 24)));
}

int FillArea::DistanceOf(uint32_t pixel)
{
    if (pixel != m_compared) {
        m_compared = pixel;
        m_distance = Compare(pixel);
    }
    return m_distance;
}

bool FillArea::Inside(int x, int y)
{
    if (x < m_limit.left || x >= m_limit.right || y < m_limit.top || y >= m_limit.bottom || MarksOf(y)[size_t(x)])
        return false;
    const uint32_t pixel = PixelsOf(y)[size_t(x)];
    return m_range.between_lines ? int(pixel >> 24) > m_range.line_threshold
                                 : DistanceOf(pixel) <= m_range.tolerance + m_range.feather;
}

void FillArea::Mark(int x1, int x2, int y)
{
    std::vector<uint8_t>& marks = MarksOf(y);
    std::fill(marks.begin() + x1, marks.begin() + x2 + 1, uint8_t(1));
    const Rect run = {int16_t(y), int16_t(x1), int16_t(y + 1), int16_t(x2 + 1)};
    m_bounds = is_empty_rect(m_bounds) ? run : united_rects(m_bounds, run);
}

void FillArea::FindFrom(Point seed)
{
    constexpr int runs_between_looks = 1024;
    m_seed = m_compared = PixelsOf(seed.v)[size_t(seed.h)];
    m_distance = Compare(m_seed);
    clear_user_abort();
    int runs = 0;
    bool is_stopped = false;
    const bool is_complete = seed_fill(
        seed.h, seed.v, [this](int x, int y) { return Inside(x, y); },
        [&](int x1, int x2, int y) {
            Mark(x1, x2, y);
            is_stopped = ++runs % runs_between_looks == 0 && user_abort_pressed();
            if (is_stopped)
                seed_fill_stop();
        });
    clear_user_abort();
    if (!is_complete && !is_stopped)
        throw std::bad_alloc();
    if (m_range.smooth_edges && !is_empty_rect(m_bounds)) {
        MacInsetRect(&m_bounds, -1, -1);
        m_bounds = common_rect(m_bounds, m_limit);
    }
}

bool FillArea::Reaches(Point place) const
{
    if (!MacPtInRect(place, &m_bounds))
        return false;
    const std::vector<uint8_t>& marks = m_marks[size_t(place.v)];
    return !marks.empty() && marks[size_t(place.h)];
}

void FillArea::TellExtent(FillPaint& paint)
{
    for (int y = m_bounds.top; y < m_bounds.bottom; ++y) {
        const std::vector<uint8_t>& marks = MarksOf(y);
        const auto first = std::ranges::find(marks, 1);
        if (first == marks.end())
            continue;
        const auto last = std::find(marks.rbegin(), marks.rend(), 1);
        paint.Include(y + m_place.top, m_place.left + int(first - marks.begin()),
                      m_place.left + int(marks.rend() - last));
    }
}

// With smooth edges the fill reaches one pixel further, below the edges of what surrounds it.
std::vector<uint8_t> FillArea::GrownRow(int y)
{
    std::vector<uint8_t> grown(static_cast<size_t>(m_width));
    if (y < m_bounds.top || y >= m_bounds.bottom)
        return grown;
    const std::vector<uint8_t>& marked = MarksOf(y);
    grown = marked;
    if (!m_range.smooth_edges)
        return grown;
    const int last = m_width - 1;
    for (int x = m_bounds.left; x < m_bounds.right; ++x)
        grown[size_t(x)] |= (x > 0 && marked[size_t(x - 1)]) | (x < last && marked[size_t(x + 1)]);
    for (const int beside : {y - 1, y + 1}) {
        if (beside < m_limit.top || beside >= m_limit.bottom)
            continue;
        const std::vector<uint8_t>& other = MarksOf(beside);
        for (int x = m_bounds.left; x < m_bounds.right; ++x)
            grown[size_t(x)] |= other[size_t(x)];
    }
    return grown;
}

bool FillArea::IsBeyondTolerance(uint32_t pixel, bool to_darker)
{
    return DistanceOf(pixel) > m_range.tolerance && (luminance_of(pixel) < luminance_of(m_seed)) == to_darker;
}

Rect FillArea::Around(int x, int y) const
{
    return common_rect({to_short(y - 1), to_short(x - 1), to_short(y + 2), to_short(x + 2)},
                       {0, 0, to_short(int(m_marks.size())), to_short(m_width)});
}

// Grain may touch by chance; of a line, more pixels hang together.
bool FillArea::GoesOnFrom(Point place, bool to_darker)
{
    std::array<Point, 16> found = {place};
    auto end = found.begin() + 1;
    for (auto from = found.begin(); from != end; ++from) {
        const Rect around = Around(from->h, from->v);
        for (int16_t v = around.top; v < around.bottom; ++v)
            for (int16_t h = around.left; h < around.right; ++h) {
                if (!IsBeyondTolerance(PixelsOf(v)[size_t(h)], to_darker) ||
                    std::find(found.begin(), end, Point{v, h}) != end)
                    continue;
                *end++ = {v, h};
                if (end == found.end())
                    return true;
            }
    }
    return false;
}

// How far the colour of a line around a pixel is from the clicked one; 0: there is none. A few pixels are the grain of
// paper, and what lies on the other side of the clicked colour is the ground beyond a thin line.
int FillArea::LineBeside(int x, int y)
{
    if (m_range.between_lines || (m_target.HasTransparency() && m_seed >> 24 >= nearly_clear))
        return 0;
    constexpr int fewest = 3;
    const bool to_darker = luminance_of(PixelsOf(y)[size_t(x)]) < luminance_of(m_seed);
    int farthest = 0, count = 0;
    Point place = {};
    const Rect around = Around(x, y);
    for (int16_t v = around.top; v < around.bottom; ++v)
        for (int16_t h = around.left; h < around.right; ++h) {
            const uint32_t pixel = PixelsOf(v)[size_t(h)];
            if (!IsBeyondTolerance(pixel, to_darker))
                continue;
            ++count;
            if (const int distance = DistanceOf(pixel); distance > farthest) {
                farthest = distance;
                place = {v, h};
            }
        }
    const bool may_be_grain = farthest <= 2 * m_range.tolerance;
    return count < fewest || (may_be_grain && !GoesOnFrom(place, to_darker)) ? 0 : farthest;
}

int FillArea::Coverage(uint32_t pixel, bool at_edge, int line)
{
    if (m_range.between_lines)
        return 256;
    const int distance = DistanceOf(pixel), tolerance = m_range.tolerance;
    if (line > 0)
        return std::clamp((line - distance) * 256 / (line - tolerance), 0, 256);
    if (at_edge || distance > tolerance + m_range.feather)
        return std::clamp((tolerance - distance) * 256 / (256 - tolerance) + 256, 0, 256);
    return distance <= tolerance ? 256 : (tolerance - distance) * 256 / m_range.feather + 256;
}

// Faint paint that was clicked becomes opaque, and its soft edges as much denser.
uint32_t FillArea::TransparencyUnder(uint32_t transparency, int coverage) const
{
    const uint32_t opacity = 255 - transparency, clicked = 255 - (m_seed >> 24);
    const uint32_t dense = std::min(opacity * 255 / clicked, 255u);
    return 255 - ((dense * uint32_t(coverage) + opacity * uint32_t(256 - coverage)) >> 8);
}

uint32_t FillArea::Painted(uint32_t pixel, uint32_t paint, int coverage) const
{
    if (m_range.between_lines)
        return pixel >> 24 == 255 ? paint : blend_pixels(0, paint, uint16_t((pixel >> 24) * 257));
    if (m_target.HasTransparency() && m_seed >> 24 >= nearly_clear) // below what is there
        return coverage == 256 ? paint : blend_pixels(pixel, paint, uint16_t((pixel >> 24) * 257)) & 0xFFFFFF;
    uint32_t mixed = (m_target.HasTransparency() ? TransparencyUnder(pixel >> 24, coverage) : pixel >> 24) << 24;
    for (const int shift : {0, 8, 16}) {
        const uint32_t old = pixel >> shift & 0xFF, fresh = paint >> shift & 0xFF;
        mixed |= (fresh * uint32_t(coverage) + old * uint32_t(256 - coverage)) >> 8 << shift;
    }
    return mixed;
}

void FillArea::Paint(FillPaint& source)
{
    struct Change {
        uint32_t pixel, paint;
        bool at_edge;
        int line; // see LineBeside
        bool operator==(const Change&) const = default;
    };
    std::optional<Change> last; // even areas ask again and again
    uint32_t last_result = 0;
    const auto changed = [&](const Change& change) {
        if (change != last) {
            const int coverage = Coverage(change.pixel, change.at_edge, change.line);
            last_result = coverage > 0 ? Painted(change.pixel, change.paint, coverage) : change.pixel;
            last = change;
        }
        return last_result;
    };
    TellExtent(source);
    const int width = rect_width(m_bounds);
    std::vector<uint32_t> paint(static_cast<size_t>(width));
    std::array<std::vector<uint8_t>, 3> grown = {GrownRow(m_bounds.top - 1), GrownRow(m_bounds.top), {}};
    for (int y = m_bounds.top; y < m_bounds.bottom; ++y) {
        grown[2] = GrownRow(y + 1);
        source.GetRun(y + m_place.top, m_bounds.left + m_place.left, width, paint.data());
        std::vector<uint32_t> painted = PixelsOf(y);
        const auto surrounded = [&](int x) {
            return x > 0 && x + 1 < m_width && std::ranges::all_of(grown, [x](const std::vector<uint8_t>& row) {
                       return row[size_t(x - 1)] && row[size_t(x)] && row[size_t(x + 1)];
                   });
        };
        for (int x = m_bounds.left; x < m_bounds.right; ++x) {
            uint32_t& pixel = painted[size_t(x)];
            if (!grown[1][size_t(x)])
                continue;
            const bool at_edge = m_range.smooth_edges && !surrounded(x);
            const bool may_be_line = at_edge || DistanceOf(pixel) > m_range.tolerance + m_range.feather;
            pixel = changed({pixel, paint[size_t(x - m_bounds.left)], at_edge, may_be_line ? LineBeside(x, y) : 0});
        }
        m_target.Write(y, m_bounds.left, width, &painted[size_t(m_bounds.left)]);
        std::rotate(grown.begin(), grown.begin() + 1, grown.end());
    }
}
