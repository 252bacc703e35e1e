#include "bristlon/dabs/turned_cell.h"

#include "bristlon/shared/fixed_math.h"

#include <algorithm>
#include <numbers>

namespace bristlon
{

namespace
{

// The first pixel whose centre lies at or after an edge.
int first_centre(double edge)
{
    constexpr double beyond_any_picture = 40000;
    return int(std::ceil(std::clamp(edge, -beyond_any_picture, beyond_any_picture) - 0.5));
}

} // namespace

TurnedCell::TurnedCell(const Rect& cell, const Fixed* centre, const Fixed* position, Fixed scale, uint16_t angle,
                       double margin)
    : m_scale(Scale(scale)),
      m_centre{centre[0] / 65536.0, centre[1] / 65536.0},
      m_position{position[0] / 65536.0, position[1] / 65536.0}
{
    const double radians = angle * 2 * std::numbers::pi / 65536;
    m_cosine = std::cos(radians);
    m_sine = std::sin(radians);
    const auto placed = [this](double x, double y) {
        const double across = (x - m_centre.x) * m_scale, down = (y - m_centre.y) * m_scale;
        return PlanePoint{m_position.x + m_cosine * across + m_sine * down,
                          m_position.y - m_sine * across + m_cosine * down};
    };
    const double around = margin / m_scale, left = cell.left - around, top = cell.top - around,
                 right = cell.right + around, bottom = cell.bottom + around;
    m_corners = {placed(left, top), placed(right, top), placed(right, bottom), placed(left, bottom)};
}

Rect TurnedCell::Bounds() const
{
    const auto [left, right] =
        std::minmax_element(m_corners.begin(), m_corners.end(), [](PlanePoint a, PlanePoint b) { return a.x < b.x; });
    const auto [top, bottom] =
        std::minmax_element(m_corners.begin(), m_corners.end(), [](PlanePoint a, PlanePoint b) { return a.y < b.y; });
    const auto edge = [](double at) { return int16_t(std::clamp(first_centre(at), -32768, 32767)); };
    return {edge(top->y), edge(left->x), edge(bottom->y), edge(right->x)};
}

TurnedCell::Columns TurnedCell::ColumnsOf(int row) const
{
    const double y = row + 0.5;
    double left = HUGE_VAL, right = -HUGE_VAL;
    for (size_t i = 0; i < m_corners.size(); ++i) {
        const PlanePoint& a = m_corners[i];
        const PlanePoint& b = m_corners[(i + 1) % m_corners.size()];
        if ((a.y <= y) == (b.y <= y))
            continue;
        const double x = a.x + (y - a.y) * (b.x - a.x) / (b.y - a.y);
        left = std::min(left, x);
        right = std::max(right, x);
    }
    return left < right ? Columns{first_centre(left), first_centre(right)} : Columns{0, 0};
}

TurnedCell::SourcePoint TurnedCell::SourceOf(int column, int row) const
{
    const double across = (column + 0.5 - m_position.x) / m_scale, down = (row + 0.5 - m_position.y) / m_scale;
    return {to_fixed(m_centre.x + m_cosine * across - m_sine * down),
            to_fixed(m_centre.y + m_sine * across + m_cosine * down)};
}

TurnedCell::SourcePoint TurnedCell::Step() const
{
    return {to_fixed(m_cosine / m_scale), to_fixed(m_sine / m_scale)};
}

} // namespace bristlon
