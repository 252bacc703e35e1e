#include "bristlon/shared/fixed_math.h"
#include "nxcore/geometry/plane_point.h"
#include "tavolin/document/frisket.h"
#include "tavolin/shapes/frisket_curves.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Every point moves to the mean of what lies around it along the outline.

namespace
{

constexpr double radius = 10; // pixels

// Enough points for corners to become round; the middles of long lines have nothing to give.
std::vector<PlanePoint> dense_outline(const std::vector<TNxPoint>& polygon)
{
    constexpr int parts_of_radius = 4;
    std::vector<PlanePoint> places;
    for (size_t i = 0; i + 1 < polygon.size(); ++i) {
        const PlanePoint from = in_pixels(polygon[i]), way = in_pixels(polygon[i + 1]) - from;
        const double length = way.Length();
        const auto add = [&](double t) { places.push_back(from + way * t); };
        add(0);
        if (length > 2 * radius) {
            for (int part = 1; part <= parts_of_radius; ++part)
                add(part * radius / parts_of_radius / length);
            for (int part = parts_of_radius; part >= 1; --part)
                add(1 - part * radius / parts_of_radius / length);
        } else {
            const int pieces = std::max(1, int(std::ceil(length * parts_of_radius / radius)));
            for (int piece = 1; piece < pieces; ++piece)
                add(double(piece) / pieces);
        }
    }
    return places;
}

PlanePoint mean_around(const std::vector<PlanePoint>& outline, size_t i)
{
    const PlanePoint here = outline[i];
    PlanePoint sum = here;
    double weights = 1;
    size_t left = outline.size(); // no point counts twice
    const auto walk = [&](size_t step) {
        for (size_t at = i; left > 0; at = (at + step) % outline.size(), --left) {
            const double away = (outline[at] - here).Length();
            if (away > radius)
                return;
            const double weight = (1 + std::cos(std::numbers::pi * away / radius)) / 2;
            sum = sum + outline[at] * weight;
            weights += weight;
        }
    };
    walk(outline.size() - 1);
    walk(1);
    return {sum.x / weights, sum.y / weights};
}

bool is_on_line(PlanePoint from, PlanePoint middle, PlanePoint to)
{
    constexpr double tolerance = 4095.0 / 65536;
    const PlanePoint way = to - from;
    const double length = way.Length();
    return length > 0 && std::abs(cross(way, middle - from)) / length <= tolerance;
}

std::vector<TNxPoint> smoothed(const std::vector<TNxPoint>& polygon)
{
    const std::vector<PlanePoint> outline = dense_outline(polygon);
    std::vector<PlanePoint> kept;
    for (size_t i = 0; i < outline.size(); ++i) {
        const PlanePoint place = mean_around(outline, i);
        const size_t count = kept.size();
        if (count > 0 && std::abs(place.x - kept.back().x) < 0.5 && std::abs(place.y - kept.back().y) < 0.5)
            continue;
        if (count > 1 && is_on_line(kept[count - 2], kept[count - 1], place))
            kept.back() = place;
        else
            kept.push_back(place);
    }
    std::vector<TNxPoint> points;
    for (const PlanePoint& place : kept)
        points.push_back({nearest_fixed(place.x), nearest_fixed(place.y)});
    points.push_back(points.front());
    return points;
}

} // namespace

void smooth_frisket(frisket& path)
{
    if (!path.group && path.points.size() > 1) {
        path.points = smoothed(path.points);
        path.control_points.clear(); // they follow the old outline
    }
    for (frisket& child : list_members<frisket>(path.children))
        smooth_frisket(child);
}
