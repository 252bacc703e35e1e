#include "tavolin/shapes/outline_tracing.h"

#include "nxcore/memory/thread_errors.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/document/rects.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/shapes/outline_joiner.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <utility>

namespace
{

constexpr Fixed one_pixel = 0x10000;

// The numbers of the four pixels around a point.
struct Corners {
    int top_left, top_right, bottom_left, bottom_right;

    int Type() const { return (top_left < 0) * 8 + (top_right < 0) * 4 + (bottom_left < 0) * 2 + (bottom_right < 0); }
};

// Between two pixel centres, never on one: outlines do not touch there.
Fixed crossing(int from, int to)
{
    return std::clamp(-from * one_pixel / (to - from), 1, one_pixel - 1);
}

// Where the outline runs between four pixels, whose centres are the corners of a square.
class OutlineCell
{
public:
    OutlineCell(TNxPoint top_left_centre, const Corners& numbers) : m_corner(top_left_centre), m_at(numbers) {}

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

bool is_worth_keeping(const frisket& path)
{
    constexpr Fixed long_side = 2 * one_pixel - 1;
    const Fixed width = path.bounds.GetWidth(), height = path.bounds.GetHeight();
    return path.points.size() > 1 && (width > long_side || height > long_side || FixMul(width, height) >= one_pixel);
}

std::vector<TNxPoint> simplified(std::vector<TNxPoint> outline, SimplifyOutline simplify)
{
    simplify(outline);
    return outline;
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

// Closed outlines become paths. Grain has hundreds of thousands of them: several threads draw many at once.
class TracedPaths
{
public:
    explicit TracedPaths(SimplifyOutline simplify) : m_simplify(simplify) {}

    void Add(std::vector<TNxPoint> closed)
    {
        constexpr size_t most_points = 1 << 20;
        m_points += closed.size();
        m_closed.push_back(std::move(closed));
        if (m_points >= most_points)
            Draw();
    }

    std::vector<OwnedFrisket> Take()
    {
        Draw();
        m_nesting.MakeHoles();
        std::vector<OwnedFrisket> made;
        for (frisket& path : list_members<frisket>(m_paths)) {
            list_remove(&path);
            made.emplace_back(&path);
        }
        return made;
    }

private:
    void Draw()
    {
        constexpr size_t few = 64;
        std::vector<OwnedFrisket> drawn(m_closed.size());
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, few) if (drawn.size() > few)
        for (size_t i = 0; i < drawn.size(); ++i)
            errors.Try([&] { drawn[i] = path_of_outline(simplified(m_closed[i], m_simplify)); });
        errors.Rethrow();
        for (size_t i = 0; i < drawn.size(); ++i)
            if (drawn[i]) {
                m_nesting.Add(m_closed[i], *drawn[i]);
                list_append(&m_paths, drawn[i].release());
            }
        m_closed.clear();
        m_points = 0;
    }

    const SimplifyOutline m_simplify;
    std::vector<std::vector<TNxPoint>> m_closed;
    size_t m_points = 0;
    frisket_list m_paths;
    OutlineNesting m_nesting;
};

void trace_rows(const TracedArea& traced, OutlineJoiner& outline)
{
    const Rect& area = traced.area;
    const int width = rect_width(area);
    // One pixel stands at either side of a row, and a row of them above and below.
    std::vector<int> above(size_t(width) + 2, traced.beyond), here = above;
    for (int v = area.top; v <= area.bottom; ++v) {
        if (v < area.bottom)
            traced.read(v, {here.begin() + 1, size_t(width)});
        else
            std::ranges::fill(here, traced.beyond);
        for (int i = 0; i <= width; ++i) {
            const TNxPoint centre = {(area.left + i) * one_pixel - one_pixel / 2, v * one_pixel - one_pixel / 2};
            const size_t left = size_t(i), right = left + 1;
            OutlineCell(centre, {above[left], above[right], here[left], here[right]}).AddTo(outline);
        }
        above.swap(here);
    }
}

} // namespace

OwnedFrisket path_of_outline(std::vector<TNxPoint> outline)
{
    if (outline.size() < 3)
        return nullptr;
    OwnedFrisket path(new frisket);
    path->points = std::move(outline);
    clean_frisket_polygon(*path);
    path->flags = frisket_flag::active;
    if (!frisket_compute_bounds(*path) || !is_worth_keeping(*path))
        return nullptr;
    return path;
}

std::vector<OwnedFrisket> trace_outlines(const TracedArea& traced, SimplifyOutline simplify)
{
    TracedPaths paths(simplify);
    OutlineJoiner outlines([&](std::vector<TNxPoint> closed) { paths.Add(std::move(closed)); });
    trace_rows(traced, outlines);
    return paths.Take();
}
