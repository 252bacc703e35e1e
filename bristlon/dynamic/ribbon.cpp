#include "bristlon/dynamic/ribbon.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

namespace
{

constexpr float tolerance = 0.1f; // pixels between a curve and its straight parts

FloatPoint right_of(FloatPoint direction)
{
    return {direction.y, -direction.x};
}

RibbonCorner between(const RibbonCorner& a, const RibbonCorner& b, float share)
{
    return {(1 - share) * a.at + share * b.at, std::lerp(a.along, b.along, share),
            std::lerp(a.across, b.across, share)};
}

// How far the two ways across a side of the ribbon miss each other.
float twist(const std::array<RibbonCorner, 4>& c)
{
    return (c[0].at - c[1].at + c[2].at - c[3].at).QuickLength();
}

} // namespace

void Ribbon::Clear()
{
    m_triangles.clear();
    m_segments.clear();
}

// Both sides are cut at the same places, and only along the way: parts that meet have the same corners, or pixels
// between them would stay empty.
void Ribbon::DrawBody(const std::array<FloatPoint, 2>& end_edges)
{
    constexpr float most_parts = 1000;
    m_segments.push_back(m_open->segment);
    const RibbonCorner start = {m_open->segment.from.at, 0, 0.5f}, end = {m_open->segment.to.at, 1, 0.5f};
    std::array<std::array<RibbonCorner, 4>, 2> sides;
    for (size_t side = 0; side < 2; ++side)
        sides[side] = {RibbonCorner{m_open->start_edges[side], 0, float(side)}, start, end,
                       RibbonCorner{end_edges[side], 1, float(side)}};
    const float greatest_twist = std::max(twist(sides[0]), twist(sides[1]));
    const int parts = int(std::clamp(std::ceil(greatest_twist / tolerance), 1.0f, most_parts));
    for (const auto& [edge_from, from, to, edge_to] : sides) {
        RibbonCorner edge = edge_from, middle = from;
        for (int i = 1; i <= parts; ++i) {
            const float share = float(i) / float(parts);
            const RibbonCorner next_edge = i == parts ? edge_to : between(edge_from, edge_to, share);
            const RibbonCorner next_middle = i == parts ? to : between(from, to, share);
            m_triangles.push_back({{edge, middle, next_middle}, m_segments.size() - 1});
            m_triangles.push_back({{edge, next_middle, next_edge}, m_segments.size() - 1});
            edge = next_edge;
            middle = next_middle;
        }
    }
}

void Ribbon::DrawFan(const Fan& fan)
{
    constexpr float most_wedges = 100;
    const float wedge = 2 * std::acos(1 - std::min(tolerance / fan.radius, 1.0f));
    const int wedges = int(std::clamp(std::round(std::abs(fan.angle) / wedge), 1.0f, most_wedges));
    const FloatPoint arm = fan.from - fan.centre;
    RibbonCorner rim = {fan.from, 1, fan.across};
    for (int i = 1; i <= wedges; ++i) {
        const float turn = fan.angle * float(i) / float(wedges), cosine = std::cos(turn), sine = std::sin(turn);
        const FloatPoint turned = {arm.x * cosine - arm.y * sine, arm.x * sine + arm.y * cosine};
        const RibbonCorner next_rim = {i == wedges ? fan.to : fan.centre + turned, 1, fan.across};
        m_triangles.push_back({{RibbonCorner{fan.centre, 1, 0.5f}, rim, next_rim}, m_segments.size() - 1});
        rim = next_rim;
    }
}

void Ribbon::Extend(const RibbonEnd& from, const RibbonEnd& to)
{
    const FloatPoint way = to.at - from.at;
    const float length = way.QuickLength();
    if (!(length > 0))
        return;
    const FloatPoint direction = 1 / length * way;
    const float width = from.half_width;
    Open next = {{from, to}, direction, length, {}};
    next.start_edges = {from.at + width * right_of(direction), from.at - width * right_of(direction)};
    if (!m_open) {
        m_open = next;
        return;
    }

    const FloatPoint before = m_open->direction;
    std::array<FloatPoint, 2> end_edges = {from.at + width * right_of(before), from.at - width * right_of(before)};
    const float cosine = std::clamp(dot(before, direction), -1.0f, 1.0f), side = cross(before, direction);
    const float angle = std::acos(cosine);
    if (side == 0 && cosine > 0) {
        DrawBody(end_edges);
        m_open = next;
        return;
    }

    // The ribbon turns toward its inner edge.
    const size_t inner = side > 0 ? 1 : 0, outer = 1 - inner;
    const float half_cosine = std::cos(angle / 2), sharpest = 0.5f; // beyond it the edges would meet far away
    float mitre = width / std::max(half_cosine, 1e-6f);
    if (half_cosine < sharpest)
        mitre = std::min({mitre, length, m_open->length});
    const FloatPoint sum = before + direction;
    const float sum_length = sum.QuickLength();
    const float to_inner = inner == 0 ? 1.0f : -1.0f;
    const FloatPoint outward = sum_length > 1e-6f ? 1 / sum_length * right_of(sum) : -to_inner * before;
    end_edges[inner] = next.start_edges[inner] = from.at + to_inner * mitre * outward;

    const bool widens_fast = std::abs(to.half_width - width) > 0.25f * length && angle < 1;
    if (widens_fast)
        end_edges[outer] = next.start_edges[outer] = from.at - to_inner * mitre * outward;
    DrawBody(end_edges);
    if (!widens_fast)
        DrawFan({from.at, end_edges[outer], next.start_edges[outer], inner == 1 ? angle : -angle, width, float(outer)});
    m_open = next;
}

void Ribbon::Finish()
{
    if (!m_open)
        return;
    const RibbonEnd& end = m_open->segment.to;
    const FloatPoint right = end.half_width * right_of(m_open->direction);
    DrawBody({end.at + right, end.at - right});
    m_open.reset();
}

} // namespace bristlon
