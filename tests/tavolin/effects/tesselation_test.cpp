#include "tavolin/effects/mosaic/tesselation.h"

#include "tavolin/base/toolbox/random_numbers.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{

using Triangle = DelaunayTriangulation::Triangle;

constexpr PlanePoint corners[] = {{170, -20}, {-70, -20}, {50, 250}};

// After the power of the place with regard to the circle.
bool lies_in_circle(const Triangle& triangle, PlanePoint place)
{
    const auto& [a, b, c] = triangle;
    const double whole = cross(b - a, c - a);
    const double u = cross(b - place, c - place) / whole, v = cross(c - place, a - place) / whole, w = 1 - u - v;
    const auto square = [](PlanePoint way) { return dot(way, way); };
    return square(b - c) * v * w + square(c - a) * w * u + square(a - b) * u * v > 1e-6;
}

double area_of(const Triangle& triangle)
{
    return std::abs(cross(triangle[1] - triangle[0], triangle[2] - triangle[0])) / 2;
}

} // namespace

TEST(DelaunayTriangulation, HasNoPointInTheCircleOfATriangle)
{
    const RepeatableRandomNumbers repeatable;
    DelaunayTriangulation triangulation(corners[0], corners[1], corners[2]);
    std::vector<PlanePoint> sites;
    for (int i = 0; i < 300; ++i) { // many of them in rows
        const PlanePoint site = {std::floor(random_real() * 40) * 2, std::floor(random_real() * 20) * 5};
        const bool is_new = std::ranges::none_of(sites, [&](PlanePoint other) { return (other - site).Length() == 0; });
        EXPECT_EQ(triangulation.Insert(site), is_new);
        if (is_new)
            sites.push_back(site);
    }
    const std::vector<Triangle> triangles = triangulation.Triangles();
    EXPECT_EQ(triangles.size(), 2 * sites.size() + 1);
    double area = 0;
    for (const Triangle& triangle : triangles) {
        area += area_of(triangle);
        EXPECT_TRUE(std::ranges::none_of(sites, [&](PlanePoint site) { return lies_in_circle(triangle, site); }));
    }
    EXPECT_NEAR(area, area_of({corners[0], corners[1], corners[2]}), 1e-6);
    EXPECT_FALSE(triangulation.Insert({500, 500}));
}

TEST(Tesselation, MakesCellsAroundItsPoints)
{
    Tesselation points(100, 100);
    EXPECT_EQ(points.Parts(TesselationKind::Triangles).size(), 1u);
    EXPECT_TRUE(points.Parts(TesselationKind::TrianglesMiddles).empty());
    for (int v = 10; v < 100; v += 20)
        for (int h = 10; h < 100; h += 20)
            EXPECT_TRUE(points.AddPoint({double(h), double(v)}));
    EXPECT_FALSE(points.AddPoint({10, 10}));
    EXPECT_FALSE(points.AddPoint({-10, 10}));
    EXPECT_EQ(points.PointCount(), 25);
    const std::vector<Tesselation::Part> cells = points.Parts(TesselationKind::CirclesMiddles);
    const auto middle =
        std::ranges::find_if(cells, [](const auto& cell) { return cell.middle.x == 50 && cell.middle.y == 50; });
    ASSERT_NE(middle, cells.end());
    for (const PlanePoint corner : middle->corners) {
        EXPECT_NEAR(std::abs(corner.x - 50), 10, 1e-6);
        EXPECT_NEAR(std::abs(corner.y - 50), 10, 1e-6);
    }
}

TEST(Tesselation, KeepsRandomPointsApart)
{
    const RepeatableRandomNumbers repeatable;
    Tesselation scattered(300, 300), apart(300, 300);
    scattered.Scatter();
    apart.Spread();
    EXPECT_GT(scattered.PointCount(), 400);
    EXPECT_GT(apart.PointCount(), 100);
    const auto smallest = [](const Tesselation& points) {
        double least = INFINITY;
        for (const auto& triangle : points.Parts(TesselationKind::Triangles))
            for (size_t i = 0; i < 3; ++i)
                least = std::min(least, (triangle.corners[i] - triangle.corners[(i + 1) % 3]).Length());
        return least;
    };
    EXPECT_GT(smallest(apart), 3 * smallest(scattered));
}

TEST(Tesselation, SpreadsPointsAroundOneInTheMiddle)
{
    const RepeatableRandomNumbers repeatable;
    Tesselation points(300, 300);
    ASSERT_TRUE(points.AddPoint({150, 150}));
    points.Spread();
    EXPECT_GT(points.PointCount(), 100);
}
