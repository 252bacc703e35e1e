#include "tavolin/effects/mosaic/tesselation.h"

#include "tavolin/base/toolbox/random_numbers.h"

#include <algorithm>

namespace
{

constexpr int points_at_once = 500;
constexpr double around = 20; // pixels beyond the picture

} // namespace

Tesselation::Tesselation(int height, int width)
    : m_height(height),
      m_width(width),
      m_triangles({1.7 * width, -0.2 * height}, {-0.7 * width, -0.2 * height}, {0.5 * width, 2.5 * height})
{
}

bool Tesselation::Insert(PlanePoint place)
{
    if (!m_triangles.Insert(place))
        return false;
    m_points.push_back(place);
    return true;
}

bool Tesselation::AddPoint(PlanePoint place)
{
    return place.x >= 0 && place.y >= 0 && place.x < m_width && place.y < m_height && Insert(place);
}

PlanePoint Tesselation::RandomPlace() const
{
    const double x = random_real() * (m_width + 2 * around) - around;
    return {x, random_real() * (m_height + 2 * around) - around};
}

void Tesselation::Scatter()
{
    for (int i = 0; i < points_at_once; ++i)
        Insert(RandomPlace());
}

void Tesselation::Spread(const std::function<double(PlanePoint place)>& density)
{
    constexpr int most_tries = 10000;
    const double area = (m_height + 2 * around) * (m_width + 2 * around) * 0.6;
    int inserted = 0;
    for (int i = 0; i < most_tries && inserted < points_at_once; ++i) {
        const PlanePoint place = RandomPlace();
        const double closeness = density ? density(place) : 0;
        const double least = area / (PointCount() + 1) * (1 - 0.9 * closeness); // there is always such a place
        if (std::ranges::none_of(m_points, [&](PlanePoint other) { return dot(other - place, other - place) < least; }))
            inserted += Insert(place);
    }
}

std::vector<Tesselation::Part> Tesselation::Parts(TesselationKind kind) const
{
    std::vector<Part> parts;
    const auto add = [&](std::vector<PlanePoint> corners, PlanePoint middle) {
        const auto [left, right] = std::ranges::minmax(corners, {}, &PlanePoint::x);
        const auto [top, bottom] = std::ranges::minmax(corners, {}, &PlanePoint::y);
        if (left.x < m_width && top.y < m_height && right.x > 0 && bottom.y > 0)
            parts.push_back({std::move(corners), middle});
    };
    if (kind == TesselationKind::Triangles) {
        for (const auto& [a, b, c] : m_triangles.Triangles())
            add({a, b, c}, (a + b + c) * (1.0 / 3));
        return parts;
    }
    using Middle = DelaunayTriangulation::Middle;
    for (DelaunayTriangulation::Cell& cell :
         m_triangles.Cells(kind == TesselationKind::CirclesMiddles ? Middle::OfCircle : Middle::OfGravity))
        add(std::move(cell.corners), cell.site);
    return parts;
}
