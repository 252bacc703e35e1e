#include "tavolin/effects/esoterica/sphere_points.h"

#include "tavolin/base/toolbox/random_numbers.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>

namespace
{

SpacePoint cross(SpacePoint a, SpacePoint b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

const SpacePoint& to_eye()
{
    static const SpacePoint direction = with_length_1({3, 4, 2});
    return direction;
}

const SpacePoint& to_right()
{
    static const SpacePoint direction = with_length_1(cross({0, 0, 1}, to_eye()));
    return direction;
}

const SpacePoint& upwards()
{
    static const SpacePoint direction = cross(to_eye(), to_right());
    return direction;
}

struct Sphere {
    SpacePoint centre;
    float radius = 1;
};

bool lies_inside(SpacePoint place, const Sphere* holder)
{
    if (!holder)
        return false;
    const SpacePoint from_centre = place - holder->centre;
    return dot(from_centre, from_centre) <= holder->radius * holder->radius;
}

class SphereWalk
{
public:
    SphereWalk(const std::vector<SpacePoint>& points, const SphereSettings& settings, const SpherePointVisitor& visit)
        : m_points(points), m_settings(settings), m_visit(visit)
    {
    }

    bool Visit(const Sphere& sphere, const Sphere* holder, int level) const
    {
        const Sphere* const covering = m_settings.outside ? holder : nullptr;
        for (const SpacePoint& direction : m_points) {
            const SpacePoint place = sphere.radius * direction + sphere.centre;
            if (lies_inside(place, covering))
                continue;
            const float radius = 2 * sphere.radius * m_settings.size / std::sqrt(float(m_points.size()));
            const bool goes_on =
                level >= m_settings.levels ? m_visit(place, direction) : Visit({place, radius}, &sphere, level + 1);
            if (!goes_on)
                return false;
        }
        return true;
    }

private:
    const std::vector<SpacePoint>& m_points;
    const SphereSettings& m_settings;
    const SpherePointVisitor& m_visit;
};

} // namespace

SpacePoint with_length_1(SpacePoint direction)
{
    const float length = std::sqrt(dot(direction, direction));
    return length == 0 ? direction : 1 / length * direction;
}

std::vector<SpacePoint> random_directions(int count)
{
    const auto any = [] { return float(random_real() * 2 - 1); };
    std::vector<SpacePoint> points;
    while (int(points.size()) < count) {
        SpacePoint point;
        point.x = any();
        point.y = any();
        point.z = any();
        const float squared = dot(point, point);
        if (squared >= 0.25f && squared <= 1)
            points.push_back(with_length_1(point));
    }
    return points;
}

void push_apart(std::vector<SpacePoint>& points, int power)
{
    constexpr float step = 0.2f;
    std::vector<SpacePoint> moved(points.size());
#pragma omp parallel for schedule(static)
    for (size_t i = 0; i < points.size(); ++i) {
        SpacePoint sum;
        for (const SpacePoint& other : points) {
            float weight = dot(points[i], other);
            if (weight <= 0)
                continue;
            for (int squarings = 0; squarings < power; ++squarings)
                weight *= weight;
            sum = sum + weight * (other - points[i]);
        }
        moved[i] = with_length_1(points[i] - step * sum);
    }
    points = std::move(moved);
}

bool for_each_sphere_point(const std::vector<SpacePoint>& points, const SphereSettings& settings,
                           const SpherePointVisitor& visit)
{
    return SphereWalk(points, settings, visit).Visit({}, nullptr, 1);
}

SphereView::SphereView(const Rect& area, float lengths_across)
    : m_scale_h(float(rect_width(area)) / lengths_across),
      m_scale_v(float(rect_height(area)) / lengths_across),
      m_centre_h(float(area.left + area.right) / 2),
      m_centre_v(float(area.top + area.bottom) / 2)
{
}

Point SphereView::PlaceOf(SpacePoint point) const
{
    const float h = dot(point, to_right()) * m_scale_h + m_centre_h;
    const float v = m_centre_v - dot(point, upwards()) * m_scale_v;
    const auto rounded = [](float place) { return int16_t(std::clamp(place + 0.5f, -32768.0f, 32767.0f)); };
    return {rounded(v), rounded(h)};
}

float SphereView::DepthOf(SpacePoint point) const
{
    return -dot(point, to_eye());
}
