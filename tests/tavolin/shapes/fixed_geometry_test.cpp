#include <gtest/gtest.h>

#include "tavolin/shapes/fixed_geometry.h"

constexpr Fixed one = 0x10000;

TEST(FixedGeometry, MapsPointsAndTheBoundsOfRectangles)
{
    const fixed_transform quarter_turn = {0, one, -one, 0, 10 * one, 0};
    EXPECT_EQ(transform_point(quarter_turn, {3 * one, 4 * one}), (TNxPoint{6 * one, 3 * one}));
    TNxRect rect(0, 0, 4 * one, 2 * one);
    transform_rect_bounds(quarter_turn, rect);
    EXPECT_EQ(rect, TNxRect(8 * one, 0, 10 * one, 4 * one));
    rect = TNxRect::kInvalid;
    transform_rect_bounds(quarter_turn, rect);
    EXPECT_EQ(rect, TNxRect::kInvalid);
}

TEST(FixedGeometry, MeasuresAndNormalizesVectors)
{
    TNxPoint down = {0, -5};
    point_normalize(down);
    EXPECT_EQ(down, (TNxPoint{0, -one}));
    TNxPoint nothing;
    point_normalize(nothing);
    EXPECT_EQ(nothing, TNxPoint());
    EXPECT_EQ(point_length({3 * one, -4 * one}), 5 * one);
    EXPECT_EQ(point_length({INT32_MIN, INT32_MIN}), INT32_MAX);
    EXPECT_EQ(point_cross({one, 0}, {0, 2 * one}), 2 * one);
}

TEST(FixedGeometry, ScalesAndRoundsRectangles)
{
    TNxRect rect(0, 0, 100, 100);
    rect_scale_about_center(rect, one / 2);
    EXPECT_EQ(rect, TNxRect(25, 25, 75, 75));
    EXPECT_EQ(fixed_rect_to_pixels({-1, one, one + 1, 2 * one}), TNxRect(-1, 1, 2, 2));
}
