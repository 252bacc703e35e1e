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

TurnedCell::TurnedCell(const Rect& cell, const Fixed* centre, const Fixed* position, Fixed scale, uint16_t angle)
    : scale_(std::max(scale, 256) / 65536.0),
      centre_{centre[0] / 65536.0, centre[1] / 65536.0},
      position_{position[0] / 65536.0, position[1] / 65536.0}
{
    const double radians = angle * 2 * std::numbers::pi / 65536;
    cosine_ = std::cos(radians);
    sine_ = std::sin(radians);
    const auto placed = [this](double x, double y) {
        const double across = (x - centre_.x) * scale_, down = (y - centre_.y) * scale_;
        return PlanePoint{position_.x + cosine_ * across + sine_ * down, position_.y - sine_ * across + cosine_ * down};
    };
    corners_ = {placed(cell.left, cell.top), placed(cell.right, cell.top), placed(cell.right, cell.bottom),
                placed(cell.left, cell.bottom)};
}

Rect TurnedCell::Bounds() const
{
    const auto [left, right] =
        std::minmax_element(corners_.begin(), corners_.end(), [](PlanePoint a, PlanePoint b) { return a.x < b.x; });
    const auto [top, bottom] =
        std::minmax_element(corners_.begin(), corners_.end(), [](PlanePoint a, PlanePoint b) { return a.y < b.y; });
    const auto edge = [](double at) { return int16_t(std::clamp(first_centre(at), -32768, 32767)); };
    return {edge(top->y), edge(left->x), edge(bottom->y), edge(right->x)};
}

TurnedCell::Columns TurnedCell::ColumnsOf(int row) const
{
    const double y = row + 0.5;
    double left = HUGE_VAL, right = -HUGE_VAL;
    for (size_t i = 0; i < corners_.size(); ++i) {
        const PlanePoint& a = corners_[i];
        const PlanePoint& b = corners_[(i + 1) % corners_.size()];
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
    const double across = (column + 0.5 - position_.x) / scale_, down = (row + 0.5 - position_.y) / scale_;
    return {to_fixed(centre_.x + cosine_ * across - sine_ * down),
            to_fixed(centre_.y + sine_ * across + cosine_ * down)};
}

TurnedCell::SourcePoint TurnedCell::Step() const
{
    return {to_fixed(cosine_ / scale_), to_fixed(sine_ / scale_)};
}

} // namespace bristlon
