#include "tavolin/shapes/frisket_widening.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr Fixed one = 0x10000;
constexpr Rect picture = {0, 0, 500, 500};

TNxPoint at(double x, double y)
{
    return {int32_t(std::lround(x * one)), int32_t(std::lround(y * one))};
}

OwnedFrisket polygon(std::vector<TNxPoint> corners)
{
    OwnedFrisket path(new frisket);
    path->points = std::move(corners);
    path->points.push_back(path->points.front());
    frisket_compute_bounds(*path);
    return path;
}

OwnedFrisket rectangle(double left, double top, double right, double bottom)
{
    return polygon({at(left, top), at(right, top), at(right, bottom), at(left, bottom)});
}

using Paths = std::vector<OwnedFrisket>;

Paths widened(const Paths& paths, double distance)
{
    std::vector<const frisket*> given;
    for (const OwnedFrisket& path : paths)
        given.push_back(path.get());
    return widened_friskets(given, distance, picture);
}

Paths widened(OwnedFrisket path, double distance)
{
    Paths paths;
    paths.push_back(std::move(path));
    return widened(paths, distance);
}

bool hold(const Paths& paths, double x, double y)
{
    return std::ranges::any_of(paths, [&](const OwnedFrisket& path) { return point_in_frisket(at(x, y), *path); });
}

// Each corner of one polygon is near to one of the other.
void expect_corners(const frisket& path, const std::vector<TNxPoint>& corners)
{
    ASSERT_EQ(path.points.size(), corners.size() + 1);
    for (const TNxPoint corner : corners)
        EXPECT_TRUE(std::ranges::any_of(path.points,
                                        [corner](TNxPoint point) {
                                            return std::abs(point.x - corner.x) < one / 8 &&
                                                   std::abs(point.y - corner.y) < one / 8;
                                        }))
            << corner.x / 65536.0 << ' ' << corner.y / 65536.0;
}

} // namespace

TEST(FrisketWidening, KeepsTheCornersOfRectangles)
{
    const Paths wider = widened(rectangle(100, 100, 110, 110), 3);
    ASSERT_EQ(wider.size(), 1u);
    EXPECT_EQ(wider[0]->bounds, TNxRect(97 * one, 97 * one, 113 * one, 113 * one));
    EXPECT_EQ(wider[0]->points.size(), 5u);
    EXPECT_TRUE(widened(rectangle(100, 100, 110, 110), -6).empty());
}

// Two rectangles side by side have no outline of their own that could move.
TEST(FrisketWidening, KeepsTheCornersOfWhatItMeasures)
{
    Paths pieces;
    pieces.push_back(rectangle(100, 100, 200, 300));
    pieces.push_back(rectangle(200, 200, 400, 300));
    const Paths wider = widened(pieces, 20), narrower = widened(pieces, -20);
    ASSERT_EQ(wider.size(), 1u);
    expect_corners(*wider[0], {at(80, 80), at(220, 80), at(220, 180), at(420, 180), at(420, 320), at(80, 320)});
    ASSERT_EQ(narrower.size(), 1u);
    expect_corners(*narrower[0], {at(120, 120), at(180, 120), at(180, 220), at(380, 220), at(380, 280), at(120, 280)});
}

TEST(FrisketWidening, CutsSharpCornersStraight)
{
    const Paths wedge = widened(polygon({at(100, 100), at(300, 150), at(100, 200)}), 40);
    ASSERT_EQ(wedge.size(), 1u);
    EXPECT_NEAR(wedge[0]->bounds.right, 348.5 * one, one / 2);
    EXPECT_TRUE(hold(wedge, 335, 130) && hold(wedge, 335, 170));
}

// The line ends a pixel from where it began.
TEST(FrisketWidening, MakesNoNotchOfTheStepThatClosesALasso)
{
    const Paths wider = widened(polygon({at(234, 165), at(247, 186), at(242, 224), at(200, 249), at(158, 218),
                                         at(162, 175), at(197, 149), at(235, 164)}),
                                15);
    ASSERT_EQ(wider.size(), 1u);
    EXPECT_TRUE(hold(wider, 246, 155));
    EXPECT_FALSE(hold(wider, 254, 157)); // 20 pixels away
}

TEST(FrisketWidening, LeavesRoundWhatIsRound)
{
    std::vector<TNxPoint> corners;
    for (int i = 0; i < 90; ++i)
        corners.push_back(
            at(250 + 50 * std::cos(i * std::numbers::pi / 45), 250 + 50 * std::sin(i * std::numbers::pi / 45)));
    Paths pieces;
    pieces.push_back(polygon(corners));
    pieces.push_back(rectangle(240, 240, 260, 260)); // within, so that both are measured
    for (const double distance : {-30.0, -5.0, 5.0, 100.0}) {
        const Paths made = widened(pieces, distance);
        ASSERT_EQ(made.size(), 1u);
        for (const TNxPoint point : made[0]->points)
            EXPECT_NEAR(std::hypot(point.x / 65536.0 - 250, point.y / 65536.0 - 250), 50 + distance, 0.25);
    }
}

TEST(FrisketWidening, ClosesHolesAndKeepsSoftness)
{
    Paths pieces;
    pieces.push_back(rectangle(50, 50, 150, 150));
    list_append(&pieces[0]->children, rectangle(90, 90, 110, 110).release());
    pieces.push_back(rectangle(300, 300, 400, 400));
    pieces[1]->feather_radius = 7 * one;
    EXPECT_FALSE(hold(widened(pieces, 9), 100, 100));
    const Paths closed = widened(pieces, 11);
    ASSERT_EQ(closed.size(), 2u);
    EXPECT_TRUE(hold(closed, 100, 100));
    EXPECT_EQ(closed[0]->feather_radius, 0);
    EXPECT_EQ(closed[1]->feather_radius, 7 * one);
}

TEST(FrisketWidening, IsAsSoftAsWhatLiesThereNotAsWhatIsCutOutOrAdded)
{
    Paths pieces;
    pieces.push_back(rectangle(50, 50, 250, 250));
    pieces[0]->feather_radius = 16 * one;
    pieces.push_back(rectangle(140, 140, 160, 160));
    pieces[1]->flags |= frisket_flag::inverted;
    pieces.push_back(rectangle(245, 100, 255, 110));
    pieces.push_back(rectangle(145, 145, 155, 155)); // an island
    const Paths made = widened(pieces, 1);
    ASSERT_EQ(made.size(), 2u);
    for (const OwnedFrisket& path : made)
        EXPECT_EQ(path->feather_radius, path->bounds.GetWidth() > 100 * one ? 16 * one : 0);
}
