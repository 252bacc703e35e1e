#include "tavolin/shapes/mask_tracing.h"

#include "platform/toolbox/fixed.h"
#include "riplib/picture_database.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/rects.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/shapes/outline_joiner.h"

#include <algorithm>
#include <ranges>
#include <utility>
#include <vector>

namespace
{

constexpr Fixed one_pixel = 0x10000;
constexpr int edge_value = 128; // of the mask; below it a pixel is selected
constexpr int unselected = 255;

enum TraceText : int16_t { kProgressTitle = 295, kPathName = 297, kGroupName = 302 };

// The mask values of the four pixels around a point.
struct Corners {
    int top_left, top_right, bottom_left, bottom_right;

    int Type() const
    {
        return (top_left < edge_value) * 8 + (top_right < edge_value) * 4 + (bottom_left < edge_value) * 2 +
               (bottom_right < edge_value);
    }
};

// Between two pixel centres, never on one: outlines do not touch there.
Fixed crossing(int from, int to)
{
    return std::clamp((edge_value - from) * one_pixel / (to - from), 1, one_pixel - 1);
}

// Where the outline runs between four pixels, whose centres are the corners of a square.
class OutlineCell
{
public:
    OutlineCell(TNxPoint top_left_centre, const Corners& mask) : m_corner(top_left_centre), m_at(mask) {}

    void AddTo(OutlineJoiner& outline) const
    {
        switch (m_at.Type()) {
        case 1:
        case 14:
            return outline.Add(Right(), Bottom());
        case 2:
        case 13:
            return outline.Add(Left(), Bottom());
        case 3:
        case 12:
            return outline.Add(Left(), Right());
        case 4:
        case 11:
            return outline.Add(Top(), Right());
        case 5:
        case 10:
            return outline.Add(Top(), Bottom());
        case 7:
        case 8:
            return outline.Add(Top(), Left());
        case 6:
            return AddSaddle(outline, falling() < rising());
        case 9:
            return AddSaddle(outline, rising() >= falling());
        }
    }

private:
    int falling() const { return std::abs(m_at.top_left - m_at.bottom_right); }
    int rising() const { return std::abs(m_at.top_right - m_at.bottom_left); }

    // Two selected pixels meet at a corner only: the more even pair stays together.
    void AddSaddle(OutlineJoiner& outline, bool falling_pair) const
    {
        outline.Add(Top(), falling_pair ? Right() : Left());
        outline.Add(falling_pair ? Left() : Right(), Bottom());
    }

    TNxPoint Top() const { return {m_corner.x + crossing(m_at.top_left, m_at.top_right), m_corner.y}; }
    TNxPoint Left() const { return {m_corner.x, m_corner.y + crossing(m_at.top_left, m_at.bottom_left)}; }
    TNxPoint Right() const
    {
        return {m_corner.x + one_pixel, m_corner.y + crossing(m_at.top_right, m_at.bottom_right)};
    }
    TNxPoint Bottom() const
    {
        return {m_corner.x + crossing(m_at.bottom_left, m_at.bottom_right), m_corner.y + one_pixel};
    }

    const TNxPoint m_corner;
    const Corners m_at;
};

// --- From a closed outline to a path

bool is_near_line(const TNxPoint& from, const TNxPoint& to, const TNxPoint& point)
{
    constexpr Fixed tolerance = one_pixel / 2;
    const bool is_flat = std::abs(from.x - to.x) > std::abs(from.y - to.y);
    const auto along = [is_flat](const TNxPoint& p) { return is_flat ? p.x : p.y; };
    const auto across = [is_flat](const TNxPoint& p) { return is_flat ? p.y : p.x; };
    Fixed line = across(from);
    if (along(to) != along(from))
        line += FracMul(across(to) - across(from), FracDiv(along(point) - along(from), along(to) - along(from)));
    return std::abs(line - across(point)) <= tolerance;
}

// Marks the points between two others that a straight line can do without.
void drop_needless(const std::vector<TNxPoint>& points, size_t first, size_t last, std::vector<bool>& needless)
{
    if (last - first < 3)
        return;
    const auto inner = points.begin() + ptrdiff_t(first) + 1, end = points.begin() + ptrdiff_t(last);
    if (std::all_of(inner, end, [&](const TNxPoint& p) { return is_near_line(points[first], points[last], p); })) {
        std::fill(needless.begin() + ptrdiff_t(first) + 1, needless.begin() + ptrdiff_t(last), true);
        return;
    }
    const size_t middle = first + (last - first) / 2;
    drop_needless(points, first, middle, needless);
    drop_needless(points, middle, last, needless);
}

void simplify(std::vector<TNxPoint>& points)
{
    constexpr int passes = 9;
    constexpr size_t span = 10;
    for (int pass = 0; pass < passes; ++pass) {
        std::vector<bool> needless(points.size(), false);
        for (size_t first = 0; first + 1 < points.size(); first += span)
            drop_needless(points, first, std::min(first + span, points.size() - 1), needless);
        size_t kept = 0;
        for (size_t i = 0; i < points.size(); ++i) {
            if (!needless[i])
                points[kept++] = points[i];
        }
        points.resize(kept);
    }
}

bool is_worth_keeping(const frisket& path)
{
    constexpr Fixed long_side = 2 * one_pixel - 1;
    const Fixed width = path.bounds.GetWidth(), height = path.bounds.GetHeight();
    return path.points.size() > 1 && (width > long_side || height > long_side || FixMul(width, height) >= one_pixel);
}

TNxStringUTF8 numbered_name(TraceText text, int number)
{
    std::wstring name;
    get_ind_string_w(name, 1, text);
    if (const size_t place = name.find(L"%d"); place != name.npos)
        name.replace(place, 2, std::to_wstring(number));
    return name;
}

TNxStringUTF8 next_name(TraceText text)
{
    static int count = 0;
    return numbered_name(text, count++);
}

// Null: too small.
OwnedFrisket path_of(std::vector<TNxPoint> outline)
{
    simplify(outline);
    if (outline.size() < 3)
        return nullptr;
    OwnedFrisket path(new frisket);
    path->points = std::move(outline);
    clean_frisket_polygon(*path);
    path->flags = frisket_flag::active;
    if (!frisket_compute_bounds(*path) || !is_worth_keeping(*path))
        return nullptr;
    path->name = next_name(kPathName);
    return path;
}

// --- Holes

// Tells which outline lies in which, by the rows of pixel centres: each outline has a point wherever it crosses one.
class OutlineNesting
{
public:
    void Add(const std::vector<TNxPoint>& outline, frisket& path)
    {
        const auto number = uint32_t(m_paths.size());
        m_paths.push_back({&path});
        for (size_t i = 1; i < outline.size(); ++i) // the last point repeats the first
            if (is_on_row(outline[i]))
                m_crossings.push_back(
                    {int16_t(outline[i].y >> 16), int16_t((outline[i].x + one_pixel / 2) >> 16), number});
    }

    // Paths inside others become their holes; those inside holes stand for themselves.
    void MakeHoles()
    {
        FindHolders();
        for (const Nested& one : m_paths)
            frisket_set_winding(*one.path, one.is_hole);
        for (const Nested& one : std::views::reverse(m_paths)) {
            if (!one.is_hole)
                continue;
            one.path->flags |= frisket_flag::inverted;
            list_remove(one.path);
            list_append(&m_paths[size_t(one.holder)].path->children, one.path);
        }
    }

private:
    struct Crossing {
        int16_t row, column; // the column of the pixel behind it
        uint32_t path;

        auto operator<=>(const Crossing&) const = default;
    };
    struct Nested {
        frisket* path;
        int64_t holder = -1;
        bool is_met = false, is_hole = false;
    };

    static bool is_on_row(const TNxPoint& point) { return (point.y & 0xFFFF) == one_pixel / 2; }

    void FindHolders()
    {
        std::ranges::sort(m_crossings);
        std::vector<uint32_t> around; // the innermost last
        int row = -1;
        for (const Crossing& crossing : m_crossings) {
            if (std::exchange(row, crossing.row) != crossing.row)
                around.clear();
            if (const auto found = std::ranges::find(around, crossing.path); found != around.end()) {
                around.erase(found);
                continue;
            }
            Nested& met = m_paths[crossing.path];
            if (!std::exchange(met.is_met, true) && !around.empty()) {
                met.holder = around.back();
                met.is_hole = !m_paths[around.back()].is_hole;
            }
            around.push_back(crossing.path);
        }
    }

    std::vector<Nested> m_paths;
    std::vector<Crossing> m_crossings;
};

void trace_rows(const picture& source, const Rect& area, OutlineJoiner& outline)
{
    DocumentProgress progress(kProgressTitle, rect_height(area));
    const int width = rect_width(area);
    // One unselected pixel stands at either side of a row, and a row of them above and below.
    std::vector<uint32_t> row(size_t(width), 0);
    std::vector<int> above(size_t(width) + 2, unselected), here = above;
    for (int v = area.top; v <= area.bottom; ++v) {
        if (v < area.bottom) {
            source.pixels->pb_get(v, area.left, width, row.data());
            std::ranges::transform(row, here.begin() + 1, [](uint32_t pixel) { return int(pixel >> 24); });
        } else {
            std::ranges::fill(here, unselected);
        }
        for (int i = 0; i <= width; ++i) {
            const TNxPoint centre = {(area.left + i) * one_pixel - one_pixel / 2, v * one_pixel - one_pixel / 2};
            const size_t left = size_t(i), right = left + 1;
            OutlineCell(centre, {above[left], above[right], here[left], here[right]}).AddTo(outline);
        }
        above.swap(here);
        progress.Advance();
    }
}

} // namespace

frisket* trace_mask_to_friskets(const picture& source, Rect area)
{
    area = common_rect(area, source.Whole());
    if (is_empty_rect(area))
        return nullptr;
    OwnedFrisket group(new frisket);
    group->group = true;
    group->name = next_name(kGroupName);

    OutlineNesting nesting;
    OutlineJoiner outlines([&](const std::vector<TNxPoint>& closed) {
        if (OwnedFrisket path = path_of(closed)) {
            nesting.Add(closed, *path);
            list_append(&group->children, path.release());
        }
    });
    trace_rows(source, area, outlines);
    if (list_is_empty(&group->children))
        return nullptr;
    nesting.MakeHoles();
    frisket_compute_bounds(*group);
    return group.release();
}
