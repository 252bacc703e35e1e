#include "tavolin/materials/gradient_edit.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr Fixed one = 0x10000, steepest = 3 * one;

std::vector<GradationPoint> points_along(const Gradation& gradation)
{
    const size_t count = std::clamp<size_t>(gradation.colours.size(), 2, Gradation::most_points);
    std::vector<GradationPoint> points(count);
    for (size_t i = 0; i < count; ++i) {
        points[i].position = Fixed(int64_t(one) * int64_t(i) / int64_t(count - 1));
        points[i].colour = gradation.PlainColourAt(points[i].position) & 0xFFFFFF;
    }
    return points;
}

bool lies_between(const GradationPoint& point, const GradationPoint& from, const GradationPoint& to)
{
    constexpr int unseen = 2;
    const double share = double(point.position - from.position) / (to.position - from.position);
    const auto differs = [&](int shift) {
        const int start = from.colour >> shift & 0xFF, end = to.colour >> shift & 0xFF;
        return std::abs(start + share * (end - start) - int(point.colour >> shift & 0xFF)) > unseen;
    };
    return !differs(0) && !differs(8) && !differs(16);
}

// Of many captured colours only those that others do not lead to, so that there is room for more.
std::vector<GradationPoint> needed_points(const std::vector<GradationPoint>& all)
{
    std::vector<GradationPoint> needed = {all.front()};
    auto last = all.begin();
    for (auto next = last + 1; next != all.end(); ++next)
        if (!std::all_of(last + 1, next,
                         [&](const GradationPoint& point) { return lies_between(point, *last, *next); })) {
            last = next - 1;
            needed.push_back(*last);
        }
    needed.push_back(all.back());
    return needed;
}

} // namespace

GradientEdit::GradientEdit(const Gradation& gradation) : m_gradation(gradation)
{
    if (!m_gradation.points.empty())
        return;
    m_gradation.points = points_along(gradation);
    if (gradation.colours.size() > Gradation::most_points)
        m_gradation.points = needed_points(m_gradation.points);
    m_gradation.segments.assign(m_gradation.points.size() - 1, {});
    m_gradation.colours.clear();
    m_gradation.of_current_colours = false;
}

void GradientEdit::SelectPoint(int index)
{
    m_segment.reset();
    m_point = index;
}

void GradientEdit::SelectSegment(int index)
{
    m_point.reset();
    m_segment = index;
}

void GradientEdit::SelectNextPoint()
{
    SelectPoint(m_point ? (*m_point + 1) % PointCount() : 0);
}

bool GradientEdit::AddPoint(Fixed position, std::optional<uint32_t> colour)
{
    std::vector<GradationPoint>& points = m_gradation.points;
    if (position <= 0 || position >= one || points.size() >= Gradation::most_points)
        return false;
    const uint32_t taken = colour.value_or(m_gradation.PlainColourAt(position)) & 0xFFFFFF;
    const auto behind = std::ranges::upper_bound(points, position, {}, &GradationPoint::position);
    const auto index = behind - points.begin();
    points.insert(behind, {position, taken, 0});
    GradationSegment& split = m_gradation.segments[size_t(index - 1)];
    split.midpoint = one / 2;
    m_gradation.segments.insert(m_gradation.segments.begin() + index, GradationSegment(split));
    SelectPoint(int(index));
    return true;
}

void GradientEdit::MovePoint(Fixed position)
{
    if (!InnerPointSelected())
        return;
    std::vector<GradationPoint>& points = m_gradation.points;
    auto at = size_t(*m_point);
    points[at].position = std::clamp(position, 0, one);
    for (; at + 2 < points.size() && points[at].position > points[at + 1].position; ++at)
        std::swap(points[at], points[at + 1]);
    for (; at > 1 && points[at].position < points[at - 1].position; --at)
        std::swap(points[at], points[at - 1]);
    m_point = int(at);
}

void GradientEdit::DeletePoint()
{
    if (!InnerPointSelected())
        return;
    m_gradation.points.erase(m_gradation.points.begin() + *m_point);
    m_gradation.segments.erase(m_gradation.segments.begin() + *m_point);
    m_point.reset();
}

void GradientEdit::SetColour(uint32_t colour)
{
    if (m_point)
        m_gradation.points[size_t(*m_point)].colour = colour & 0xFFFFFF;
}

void GradientEdit::SetSlope(Fixed slope)
{
    if (m_point)
        m_gradation.points[size_t(*m_point)].slope = std::clamp(slope, 0, steepest);
}

void GradientEdit::SetBlend(GradationBlend blend)
{
    if (m_segment)
        m_gradation.segments[size_t(*m_segment)].blend = blend;
}

void GradientEdit::SetLinear(bool linear)
{
    for (GradationSegment& segment : m_gradation.segments)
        segment.linear = linear;
}
