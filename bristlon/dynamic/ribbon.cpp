#include "bristlon/dynamic/ribbon.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

namespace
{

constexpr float tolerance = 0.1f; // pixels between a curve and its straight parts

float dot(RibbonPoint a, RibbonPoint b)
{
    return a.x * b.x + a.y * b.y;
}

float cross(RibbonPoint a, RibbonPoint b)
{
    return a.x * b.y - a.y * b.x;
}

float length_of(RibbonPoint a)
{
    return std::sqrt(dot(a, a));
}

RibbonPoint right_of(RibbonPoint direction)
{
    return {direction.y, -direction.x};
}

RibbonCorner middle(const RibbonCorner& a, const RibbonCorner& b)
{
    return {0.5f * (a.at + b.at), (a.along + b.along) / 2, (a.across + b.across) / 2};
}

float twist(const std::array<RibbonCorner, 4>& c)
{
    return length_of(c[0].at - c[1].at + c[2].at - c[3].at);
}

} // namespace

void Ribbon::Clear()
{
    triangles_.clear();
    segments_.clear();
}

void Ribbon::DrawQuad(const std::array<RibbonCorner, 4>& c, int depth)
{
    constexpr int deepest = 6;
    if (depth > deepest || twist(c) < tolerance) {
        triangles_.push_back({{c[0], c[1], c[2]}, segments_.size() - 1});
        triangles_.push_back({{c[0], c[2], c[3]}, segments_.size() - 1});
        return;
    }
    const RibbonCorner top = middle(c[0], c[1]), right = middle(c[1], c[2]), bottom = middle(c[2], c[3]),
                       left = middle(c[3], c[0]), centre = middle(top, bottom);
    DrawQuad({c[0], top, centre, left}, depth + 1);
    DrawQuad({top, c[1], right, centre}, depth + 1);
    DrawQuad({centre, right, c[2], bottom}, depth + 1);
    DrawQuad({left, centre, bottom, c[3]}, depth + 1);
}

void Ribbon::DrawBody(const std::array<RibbonPoint, 2>& end_edges)
{
    segments_.push_back(open_->segment);
    const RibbonCorner start = {open_->segment.from.at, 0, 0.5f}, end = {open_->segment.to.at, 1, 0.5f};
    for (size_t side = 0; side < 2; ++side) {
        const float across = float(side);
        DrawQuad({RibbonCorner{open_->start_edges[side], 0, across}, start, end, {end_edges[side], 1, across}}, 0);
    }
}

void Ribbon::DrawFan(RibbonPoint centre, RibbonPoint from, float angle, float radius, float across)
{
    constexpr float most_wedges = 100;
    const float wedge = 2 * std::acos(1 - std::min(tolerance / radius, 1.0f));
    const int wedges = int(std::clamp(std::round(std::abs(angle) / wedge), 1.0f, most_wedges));
    RibbonCorner rim = {centre + from, 1, across};
    for (int i = 1; i <= wedges; ++i) {
        const float turn = angle * float(i) / float(wedges), cosine = std::cos(turn), sine = std::sin(turn);
        const RibbonPoint next = {from.x * cosine - from.y * sine, from.x * sine + from.y * cosine};
        const RibbonCorner next_rim = {centre + next, 1, across};
        triangles_.push_back({{RibbonCorner{centre, 1, 0.5f}, rim, next_rim}, segments_.size() - 1});
        rim = next_rim;
    }
}

void Ribbon::Extend(const RibbonEnd& from, const RibbonEnd& to)
{
    const RibbonPoint way = to.at - from.at;
    const float length = length_of(way);
    if (!(length > 0))
        return;
    const RibbonPoint direction = 1 / length * way;
    const float width = from.half_width;
    Open next = {{from, to}, direction, length, {}};
    next.start_edges = {from.at + width * right_of(direction), from.at - width * right_of(direction)};
    if (!open_) {
        open_ = next;
        return;
    }

    const RibbonPoint before = open_->direction;
    std::array<RibbonPoint, 2> end_edges = {from.at + width * right_of(before), from.at - width * right_of(before)};
    const float cosine = std::clamp(dot(before, direction), -1.0f, 1.0f), side = cross(before, direction);
    const float angle = std::acos(cosine);
    if (side == 0 && cosine > 0) {
        DrawBody(end_edges);
        open_ = next;
        return;
    }

    // The ribbon turns toward its inner edge.
    const size_t inner = side > 0 ? 1 : 0, outer = 1 - inner;
    const float half_cosine = std::cos(angle / 2), sharpest = 0.5f; // beyond it the edges would meet far away
    float mitre = width / std::max(half_cosine, 1e-6f);
    if (half_cosine < sharpest)
        mitre = std::min({mitre, length, open_->length});
    const RibbonPoint sum = before + direction;
    const float sum_length = length_of(sum);
    const float to_inner = inner == 0 ? 1.0f : -1.0f;
    const RibbonPoint outward = sum_length > 1e-6f ? 1 / sum_length * right_of(sum) : -to_inner * before;
    end_edges[inner] = next.start_edges[inner] = from.at + to_inner * mitre * outward;

    const bool widens_fast = std::abs(to.half_width - width) > 0.25f * length && angle < 1;
    const RibbonPoint fan_start = end_edges[outer] - from.at;
    if (widens_fast)
        end_edges[outer] = next.start_edges[outer] = from.at - to_inner * mitre * outward;
    DrawBody(end_edges);
    if (!widens_fast)
        DrawFan(from.at, fan_start, inner == 1 ? angle : -angle, width, float(outer));
    open_ = next;
}

void Ribbon::Finish()
{
    if (!open_)
        return;
    const RibbonEnd& end = open_->segment.to;
    const RibbonPoint right = end.half_width * right_of(open_->direction);
    DrawBody({end.at + right, end.at - right});
    open_.reset();
}

} // namespace bristlon
