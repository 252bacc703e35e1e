#include "platform/screen/region.h"

#include <algorithm>
#include <climits>

bool is_empty(const RECT& rect)
{
    return rect.left >= rect.right || rect.top >= rect.bottom;
}

RECT intersection(const RECT& a, const RECT& b)
{
    const RECT shared{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                      std::min(a.bottom, b.bottom)};
    return is_empty(shared) ? RECT{} : shared;
}

RECT bounding_box(const RECT& a, const RECT& b)
{
    if (is_empty(a))
        return b;
    if (is_empty(b))
        return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

RECT moved(const RECT& rect, int32_t dx, int32_t dy)
{
    return {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
}

bool contains(const RECT& rect, POINT point)
{
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.top && point.y < rect.bottom;
}

namespace
{
bool same(const RECT& a, const RECT& b)
{
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

// Walks the bands of a region while the sweep moves down.
class BandReader
{
public:
    explicit BandReader(std::span<const RECT> rects) : m_rects(rects) { FindEnd(); }

    int32_t NextEdge(int32_t y) const
    {
        if (m_first == m_rects.size())
            return INT32_MAX;
        return y < m_rects[m_first].top ? m_rects[m_first].top : m_rects[m_first].bottom;
    }

    std::span<const RECT> At(int32_t y)
    {
        while (m_first < m_rects.size() && m_rects[m_first].bottom <= y) {
            m_first = m_end;
            FindEnd();
        }
        if (m_first == m_rects.size() || m_rects[m_first].top > y)
            return {};
        return m_rects.subspan(m_first, m_end - m_first);
    }

private:
    void FindEnd()
    {
        m_end = m_first;
        while (m_end < m_rects.size() && m_rects[m_end].top == m_rects[m_first].top)
            ++m_end;
    }

    std::span<const RECT> m_rects;
    size_t m_first = 0, m_end = 0;
};

// Joins the band that starts at `band` to the one before it when both have the same spans.
size_t join_bands(std::vector<RECT>& rects, size_t previous, size_t band)
{
    const size_t count = rects.size() - band;
    if (count == 0)
        return previous;
    const bool alike = band - previous == count && rects[previous].bottom == rects[band].top &&
                       std::equal(rects.begin() + band, rects.end(), rects.begin() + previous,
                                  [](const RECT& a, const RECT& b) { return a.left == b.left && a.right == b.right; });
    if (!alike)
        return band;
    for (size_t i = previous; i < band; ++i)
        rects[i].bottom = rects[band].bottom;
    rects.resize(band);
    return previous;
}

void append_below(std::vector<RECT>& rects, const std::vector<RECT>& lower)
{
    const auto band_of = [](const RECT& edge) {
        return [top = edge.top](const RECT& rect) { return rect.top != top; };
    };
    const auto last_band = std::find_if(rects.rbegin(), rects.rend(), band_of(rects.back())).base();
    const auto second = std::find_if(lower.begin(), lower.end(), band_of(lower.front()));
    const size_t previous = size_t(last_band - rects.begin()), band = rects.size();
    rects.insert(rects.end(), lower.begin(), second);
    join_bands(rects, previous, band);
    rects.insert(rects.end(), second, lower.end());
}
} // namespace

NativeRegion::NativeRegion(const RECT& rect)
{
    if (!is_empty(rect))
        m_rects.push_back(rect);
}

RECT NativeRegion::Bounds() const
{
    if (m_rects.empty())
        return {};
    RECT box{INT32_MAX, m_rects.front().top, INT32_MIN, m_rects.back().bottom};
    for (const RECT& rect : m_rects) {
        box.left = std::min(box.left, rect.left);
        box.right = std::max(box.right, rect.right);
    }
    return box;
}

bool NativeRegion::Contains(POINT point) const
{
    return std::any_of(m_rects.begin(), m_rects.end(), [&](const RECT& rect) { return contains(rect, point); });
}

bool NativeRegion::Touches(const RECT& part) const
{
    return std::any_of(m_rects.begin(), m_rects.end(),
                       [&](const RECT& rect) { return !is_empty(intersection(rect, part)); });
}

void NativeRegion::Offset(int32_t dx, int32_t dy)
{
    for (RECT& rect : m_rects)
        rect = moved(rect, dx, dy);
}

// `keep` tells from being inside one and inside the other whether a pixel belongs to the result.
template <class Keep>
void NativeRegion::Combine(const NativeRegion& other, Keep keep)
{
    std::vector<RECT> result;
    BandReader ours(m_rects), theirs(other.m_rects);
    std::vector<int32_t> edges;
    size_t previous = 0;
    int32_t y = INT32_MIN;
    while (true) {
        const int32_t bottom = std::min(ours.NextEdge(y), theirs.NextEdge(y));
        if (bottom == INT32_MAX)
            break;
        const auto a = ours.At(y), b = theirs.At(y);
        edges.clear();
        for (const RECT& rect : a)
            edges.insert(edges.end(), {rect.left, rect.right});
        for (const RECT& rect : b)
            edges.insert(edges.end(), {rect.left, rect.right});
        std::sort(edges.begin(), edges.end());

        const size_t band = result.size();
        size_t in_a = 0, in_b = 0;
        bool was_inside = false;
        for (const int32_t x : edges) {
            while (in_a < a.size() && a[in_a].right <= x)
                ++in_a;
            while (in_b < b.size() && b[in_b].right <= x)
                ++in_b;
            const bool inside = keep(in_a < a.size() && a[in_a].left <= x, in_b < b.size() && b[in_b].left <= x);
            if (inside && !was_inside)
                result.push_back({x, y, x, bottom});
            else if (!inside && was_inside)
                result.back().right = x;
            was_inside = inside;
        }
        if (!result.empty())
            previous = join_bands(result, previous, band);
        y = bottom;
        ours.At(y);
        theirs.At(y);
    }
    m_rects = std::move(result);
}

void NativeRegion::Unite(const NativeRegion& other)
{
    if (other.m_rects.empty())
        return;
    if (m_rects.empty()) {
        m_rects = other.m_rects;
        return;
    }
    if (m_rects.back().bottom <= other.m_rects.front().top) {
        append_below(m_rects, other.m_rects);
        return;
    }
    Combine(other, [](bool a, bool b) { return a || b; });
}

void NativeRegion::Intersect(const NativeRegion& other)
{
    if (m_rects.size() == 1 && other.m_rects.size() == 1) {
        *this = NativeRegion(intersection(m_rects[0], other.m_rects[0]));
        return;
    }
    Combine(other, [](bool a, bool b) { return a && b; });
}

void NativeRegion::Subtract(const NativeRegion& other)
{
    if (!m_rects.empty() && other.Touches(Bounds()))
        Combine(other, [](bool a, bool b) { return a && !b; });
}

void NativeRegion::ExclusiveOr(const NativeRegion& other)
{
    Combine(other, [](bool a, bool b) { return a != b; });
}

bool operator==(const NativeRegion& a, const NativeRegion& b)
{
    return std::equal(a.m_rects.begin(), a.m_rects.end(), b.m_rects.begin(), b.m_rects.end(), same);
}
