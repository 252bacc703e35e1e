#include "bristlon/dynamic/oil/oil_quad.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace bristlon
{

namespace
{

constexpr float farthest = 1e6f;

int nearest(float value)
{
    return int(std::lrint(std::clamp(value, -farthest, farthest)));
}

} // namespace

OilQuad::OilQuad(const OilRibLine& from, const OilRibLine& to) : m_from(from), m_to(to)
{
    const auto side = [](const OilPoint& a, const OilPoint& b) {
        const float dx = std::abs(b.x - a.x), dy = std::abs(b.y - a.y);
        const float reach = dy == 0 ? dx : dx / dy;
        return Side{a, b, reach, reach > 1 ? 1 / reach : 1};
    };
    m_sides = {side(from.left, to.left), side(from.right, to.right)};
    std::array<float, 4> rows = {from.left.y, from.right.y, to.left.y, to.right.y};
    std::ranges::sort(rows);
    m_corner_rows = {nearest(rows[1]), nearest(rows[2])};
}

TNxRect OilQuad::Bounds(int width, int height) const
{
    const auto [left, right] = std::minmax({m_from.left.x, m_from.right.x, m_to.left.x, m_to.right.x});
    const auto [top, bottom] = std::minmax({m_from.left.y, m_from.right.y, m_to.left.y, m_to.right.y});
    const bool in_reach = left > -farthest && right < farthest && top > -farthest && bottom < farthest;
    if (!in_reach || top >= float(height) || bottom < 0 || right < 0 || left >= float(width))
        return TNxRect::kEmpty;
    return {nearest(std::max(0.0f, left - 0.5f)), nearest(std::max(0.0f, top + 0.5f)),
            std::min(nearest(right + 0.5f), width), std::min(nearest(bottom + 0.5f), height)};
}

bool OilQuad::IsAtCorner(int row) const
{
    return std::ranges::any_of(m_corner_rows, [=](int corner) { return std::abs(row - corner) <= 1; });
}

// A side whose smoothed part reaches into a row that the brush itself bounds.
const OilQuad::Side* OilQuad::SideNear(float x, float y, bool on_left) const
{
    for (const Side& side : m_sides) {
        if (side.from.y == side.to.y)
            continue;
        const float at = side.XAt(y);
        if (on_left ? x > at && x <= at + side.reach + 0.5f : x < at && x >= at - side.reach - 0.5f)
            return &side;
    }
    return nullptr;
}

bool OilQuad::CutRow(int row, const TNxRect& bounds, Row& cut) const
{
    const float y = float(row);
    std::array<Crossing, 4> crossings;
    size_t count = 0;
    const auto cross = [&](const OilPoint& a, const OilPoint& b, const auto& at) {
        if (a.y == b.y || y < std::min(a.y, b.y) || y > std::max(a.y, b.y))
            return;
        const float share = (y - a.y) / (b.y - a.y);
        Crossing& crossing = crossings[count++] = at(share);
        crossing.x = a.x + (b.x - a.x) * share;
    };
    cross(m_from.left, m_from.right, [](float s) { return Crossing{0, 0, s, -1}; });
    cross(m_to.left, m_to.right, [](float s) { return Crossing{0, 1, s, -1}; });
    for (int side = 0; side < 2; ++side) // a bent one has four crossings
        cross(m_sides[size_t(side)].from, m_sides[size_t(side)].to, [side](float t) {
            return Crossing{0, t, float(side), side};
        });
    if (count < 2)
        return false;
    const auto [low, high] = std::minmax_element(crossings.begin(), crossings.begin() + std::ptrdiff_t(count),
                                                 [](const Crossing& a, const Crossing& b) { return a.x < b.x; });
    const Crossing left = *low, right = *high;

    const auto column = [&](float x) { return std::clamp(nearest(x), bounds.left, bounds.right); };
    // Where the brush turns about its end, a short side, nearly level, would seem to go on through the whole row.
    const bool turns = (m_sides[0].reach > 1) != (m_sides[1].reach > 1);
    const auto smoothed_to = [](float x, const Side& side) {
        return std::min(x + side.reach, std::max(side.from.x, side.to.x));
    };
    const auto smoothed_from = [](float x, const Side& side) {
        return std::max(x - side.reach, std::min(side.from.x, side.to.x));
    };
    cut = {};
    cut.first = cut.inner_first = column(left.x);
    cut.inner_end = cut.end = column(right.x);
    if (left.side >= 0) {
        const Side& side = m_sides[size_t(left.side)];
        cut.first = column(left.x - 0.5f);
        cut.inner_first = column((turns ? smoothed_to(left.x, side) : left.x + side.reach) + 1.5f);
        cut.left_origin = left.x;
        cut.left_slope = side.slope;
    } else if (const Side* side = IsAtCorner(row) ? SideNear(left.x, y, true) : nullptr) {
        cut.left_origin = side->XAt(y);
        cut.inner_first = column(smoothed_to(cut.left_origin, *side) + 1.5f);
        cut.left_slope = side->slope;
    }
    if (right.side >= 0) {
        const Side& side = m_sides[size_t(right.side)];
        cut.inner_end = column((turns ? smoothed_from(right.x, side) : right.x - side.reach) - 1);
        cut.end = column(right.x + 0.5f);
        cut.right_origin = right.x;
        cut.right_slope = side.slope;
    } else if (const Side* side = IsAtCorner(row) ? SideNear(right.x, y, false) : nullptr) {
        cut.right_origin = side->XAt(y);
        cut.inner_end = column(smoothed_from(cut.right_origin, *side) - 1);
        cut.right_slope = side->slope;
    }
    cut.inner_first = std::clamp(cut.inner_first, cut.first, std::max(cut.first, cut.inner_end));
    cut.inner_end = std::clamp(cut.inner_end, cut.inner_first, std::max(cut.inner_first, cut.end));

    constexpr float narrowest = 0.0005f;
    const float width = right.x - left.x, scale = width >= narrowest ? 1 / width : 0;
    cut.start = left.x;
    cut.along = left.along;
    cut.along_step = (right.along - left.along) * scale;
    cut.across = left.across;
    cut.across_step = (right.across - left.across) * scale;
    return cut.end > cut.first;
}

} // namespace bristlon
