#include "nxcore/geometry/plane_point.h"
#include "tavolin/document/curve_flattening.h"
#include "tavolin/document/frisket.h"
#include "tavolin/shapes/frisket_block.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/shapes/stroke_outline.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

namespace
{

constexpr Fixed one = 0x10000;

TNxPoint at(double x, double y)
{
    return {int32_t(std::lround(x * one)), int32_t(std::lround(y * one))};
}

std::vector<TNxPoint> square(double left, double top, double size)
{
    return {at(left, top), at(left + size, top), at(left + size, top + size), at(left, top + size), at(left, top)};
}

OwnedFrisket polygon(std::vector<TNxPoint> points)
{
    OwnedFrisket path(new frisket);
    path->points = std::move(points);
    frisket_compute_bounds(*path);
    return path;
}

// A circle of four curves.
OwnedFrisket circle(double x, double y, double radius)
{
    const double arm = radius * 0.5523;
    OwnedFrisket path(new frisket);
    path->flags = frisket_flag::control_points | frisket_flag::bezier_closed;
    path->control_points = {
        {0x10000, at(x + radius, y), at(x + radius, y + arm), at(x + arm, y + radius)},
        {0x10000, at(x, y + radius), at(x - arm, y + radius), at(x - radius, y + arm)},
        {0x10000, at(x - radius, y), at(x - radius, y - arm), at(x - arm, y - radius)},
        {0x10000, at(x, y - radius), at(x + arm, y - radius), at(x + radius, y - arm)},
    };
    return path;
}

double distance(TNxPoint a, TNxPoint b)
{
    return std::hypot(double(a.x) - b.x, double(a.y) - b.y) / one;
}

double distance_from(const std::vector<CurveVertex>& line, TNxPoint point)
{
    double nearest = distance(line.front().point, point);
    for (size_t i = 1; i < line.size(); ++i) {
        const PlanePoint start = in_pixels(line[i - 1].point), way = in_pixels(line[i].point) - start;
        const PlanePoint to = in_pixels(point) - start;
        const double along = std::clamp(dot(to, way) / std::max(dot(way, way), 1e-9), 0.0, 1.0);
        nearest = std::min(nearest, (to - way * along).Length());
    }
    return nearest;
}

} // namespace

TEST(CurveFlattening, StaysNearTheCurveAndEndsWhereItEnds)
{
    const CurveSegment curve = {at(0, 0), at(0, 55.23), at(44.77, 100), at(100, 100)};
    const auto line = flatten_segment(curve, 0x4000);
    EXPECT_EQ(line.front().point, curve.start);
    EXPECT_EQ(line.back().point, curve.end);
    EXPECT_EQ(line.back().t, one);
    for (const CurveVertex& vertex : line)
        EXPECT_NEAR(distance(vertex.point, at(100, 0)), 100, 0.3);
}

TEST(CurveFlattening, EndsForLoopsAndHugeCurves)
{
    EXPECT_EQ(flatten_segment({at(3, 4), at(3, 4), at(90, 4), at(90, 4)}, 1).size(), 2u);
    EXPECT_LE(flatten_segment({at(5, 5), at(9000, -9000), at(-9000, -9000), at(5, 5)}, 1).size(), 513u);
}

// Random curves swing to both sides, and beyond their ends.
TEST(CurveFlattening, FollowsCurvesOfAnyForm)
{
    std::mt19937 random(1);
    const auto place = [&random] { return at(double(random() % 1000), double(random() % 1000)); };
    for (int i = 0; i < 500; ++i) {
        const CurveSegment curve = {place(), place(), place(), place()};
        const std::vector<CurveVertex> line = flatten_segment(curve, one);
        for (const CurveVertex& exact : flatten_segment(curve, one / 256))
            ASSERT_LT(distance_from(line, exact.point), 1) << "curve " << i;
    }
}

TEST(FrisketCurves, AreTestedAndDrawnAsTheyLook)
{
    const OwnedFrisket path = circle(100, 100, 50);
    EXPECT_TRUE(point_in_frisket(at(134, 134), *path));
    EXPECT_FALSE(point_in_frisket(at(137, 137), *path));
    points_from_control_points(*path);
    EXPECT_EQ(path->points.front(), path->points.back());
    EXPECT_TRUE(point_in_frisket(at(134, 134), *path));
    EXPECT_FALSE(point_in_frisket(at(137, 137), *path));
}

TEST(FrisketCurves, CleaningDropsRepeatedPointsAndThoseInALine)
{
    const OwnedFrisket path = polygon({at(0, 0), at(0.03, 0), at(10, 0), at(20, 0), at(20, 20), at(0, 0)});
    clean_frisket_polygon(*path);
    EXPECT_EQ(path->points, (std::vector<TNxPoint>{at(0.03, 0), at(20, 0), at(20, 20), at(0.03, 0)}));
}

TEST(FrisketBlock, KeepsCurvesGroupsNamesAndHoles)
{
    ListHead list, back;
    frisket* const group = new frisket;
    group->group = true;
    group->name = L"Wreath";
    list_append(&group->children, circle(100, 100, 50).release());
    list_append(&group->children, polygon(square(10, 10, 30)).release());
    list_append(&list, group);
    list_append(&list, new frisket); // empty ones are not kept

    for (const bool curves_only : {true, false}) {
        ASSERT_TRUE(read_frisket_block(back, build_frisket_block(list, 0, curves_only), false));
        ASSERT_EQ(list_count(&back), 1);
        const auto& read = static_cast<const frisket&>(*back.next);
        EXPECT_EQ(std::string(read.name), "Wreath");
        ASSERT_EQ(list_count(&read.children), 2);
        EXPECT_TRUE(point_in_frisket(at(134, 134), read));
        EXPECT_TRUE(point_in_frisket(at(15, 15), read));
        EXPECT_FALSE(point_in_frisket(at(60, 20), read));
        frisket_list_dispose(back);
    }
    frisket_list_dispose(list);
}

TEST(FrisketBlock, RefusesWhatLiesOutsideOrHoldsItself)
{
    ListHead list, back;
    frisket* const outer = polygon(square(0, 0, 50)).release();
    list_append(&outer->children, polygon(square(10, 10, 30)).release());
    list_append(&list, outer);
    const std::vector<uint32_t> good = build_frisket_block(list, 0);
    const size_t record = good[2] / 4;
    const std::pair<size_t, uint32_t> damages[] = {
        {2, 0xFFFFFFF0}, {record, 0x10000000}, {record + 1, 0x7FFFFFFC}, {record + 2, 0xFFFF}, {record + 3, good[2]}};
    for (const auto& [place, value] : damages) {
        std::vector<uint32_t> bad = good;
        bad[place] = value;
        EXPECT_FALSE(read_frisket_block(back, bad, false)) << place;
        EXPECT_TRUE(list_is_empty(&back));
    }
    frisket_list_dispose(list);
}

TEST(StrokeOutline, OfAStraightLineIsARectangle)
{
    const std::vector<TNxPoint> line = {at(10, 50), at(110, 50)};
    struct Case {
        LineCap cap;
        double left;
    };
    for (const Case& row : {Case{LineCap::Butt, 10}, Case{LineCap::Square, 5}, Case{LineCap::Round, 5}}) {
        const OwnedFrisket path(stroke_outline_frisket(line, false, {.width = 10 * one, .cap = row.cap}));
        ASSERT_TRUE(path);
        EXPECT_NEAR(path->bounds.left, row.left * one, one / 8);
        EXPECT_NEAR(path->bounds.GetHeight(), 10 * one, one / 8);
        EXPECT_TRUE(point_in_frisket(at(60, 54), *path));
        EXPECT_EQ(path->points.front(), path->points.back());
    }
}

TEST(StrokeOutline, OfAClosedLineHasAHole)
{
    const OwnedFrisket path(
        stroke_outline_frisket(square(20, 20, 100), true, {.width = 10 * one, .miter_limit = 4 * one}));
    ASSERT_TRUE(path);
    EXPECT_EQ(path->bounds, TNxRect(15 * one, 15 * one, 125 * one, 125 * one));
    EXPECT_EQ(list_count(&path->children), 1);
    EXPECT_TRUE(point_in_frisket(at(17, 17), *path));
    EXPECT_FALSE(point_in_frisket(at(30, 30), *path));
    EXPECT_FALSE(frisket_is_counterclockwise(*path));
}

TEST(StrokeOutline, CutsTipsBeyondTheMiterLimit)
{
    const std::vector<TNxPoint> corner = {at(0, 100), at(100, 100), at(100, 0)};
    const auto right_end = [&](LineJoin join, Fixed limit) {
        const OwnedFrisket path(
            stroke_outline_frisket(corner, false, {.width = 20 * one, .join = join, .miter_limit = limit}));
        return point_in_frisket(at(109, 109), *path);
    };
    EXPECT_TRUE(right_end(LineJoin::Miter, 2 * one));
    EXPECT_FALSE(right_end(LineJoin::Miter, one));
    EXPECT_FALSE(right_end(LineJoin::Round, 2 * one));
    EXPECT_FALSE(right_end(LineJoin::Bevel, 2 * one));
}

TEST(StrokeOutline, OfALineThereAndBackIsWhole)
{
    const std::vector<TNxPoint> line = {at(20, 50), at(100, 50), at(20, 50)};
    const OwnedFrisket path(stroke_outline_frisket(line, true, {.width = 20 * one}));
    ASSERT_TRUE(path);
    EXPECT_TRUE(point_in_frisket(at(60, 42), *path));
    EXPECT_TRUE(point_in_frisket(at(60, 58), *path));
}

TEST(FrisketCurves, FitRoundOutlinesClosely)
{
    const OwnedFrisket path = circle(100, 100, 50);
    points_from_control_points(*path);
    path->control_points.clear();
    fit_frisket_curves(*path, false);
    EXPECT_GE(path->control_points.size(), 4u);
    EXPECT_LE(path->control_points.size(), 16u);
    points_from_control_points(*path);
    for (const TNxPoint& point : path->points)
        EXPECT_NEAR(distance(point, at(100, 100)), 50, 0.5);
}

TEST(FrisketCurves, FollowOutlinesWithPointedEnds)
{
    constexpr int width = 400;
    const auto arch = [](int x, double height) { // in quarters of pixels, as soft edges are traced
        return std::round(4 * (100 + height * std::sin(x * std::numbers::pi / width))) / 4;
    };
    std::vector<TNxPoint> leaf;
    for (int x = 0; x <= width; ++x)
        leaf.push_back(at(x, arch(x, -80)));
    for (int x = width - 1; x >= 0; --x)
        leaf.push_back(at(x, arch(x, 200)));
    const OwnedFrisket path = polygon(leaf);
    fit_frisket_curves(*path, false);
    points_from_control_points(*path);
    for (const TNxPoint& drawn : path->points) {
        double nearest = width;
        for (const TNxPoint& point : leaf)
            nearest = std::min(nearest, distance(point, drawn));
        EXPECT_LT(nearest, 2.2) << "at " << drawn.x / one << ", " << drawn.y / one;
    }
}

TEST(FrisketCurves, KeepTheCornersOfASquare)
{
    const OwnedFrisket path = polygon(square(10, 10, 100));
    fit_frisket_curves(*path, false);
    ASSERT_EQ(path->control_points.size(), 4u);
    for (size_t i = 0; i < 4; ++i) {
        const FrisketControlPoint& side = path->control_points[i];
        EXPECT_EQ(side.c1, side.anchor);
        EXPECT_EQ(side.c2, path->control_points[(i + 1) % 4].anchor);
    }
}

TEST(FrisketCurves, SmoothingRoundsOnlyTheCorners)
{
    const OwnedFrisket path = polygon(square(0, 0, 100));
    smooth_frisket(*path);
    EXPECT_FALSE(point_in_frisket(at(0.5, 0.5), *path));
    EXPECT_TRUE(point_in_frisket(at(50, 0.5), *path));
    EXPECT_TRUE(point_in_frisket(at(5, 5), *path));
    EXPECT_GT(path->points.size(), 8u);
}
