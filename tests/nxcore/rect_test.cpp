#include "nxcore/geometry/numbers.h"
#include "nxcore/geometry/rect.h"

namespace
{

TEST(NxRect, EmptyIsNotInvalid)
{
    EXPECT_TRUE(TNxRect(0, 0, 0, 10).Empty());
    EXPECT_TRUE(TNxRect(0, 0, 0, 10).Valid());
    EXPECT_TRUE(TNxRect(5, 5, 0, 0).Invalid());
}

TEST(NxRect, PinsPointsToTheLastPixelInside)
{
    EXPECT_EQ(TNxRect(0, 0, 10, 10).PinPoint({15, -3}), (TNxPoint{9, 0}));
    EXPECT_FALSE(TNxRect(0, 0, 10, 10).PtInside({10, 10}));
}

TEST(NxRect, IntersectionOfStrangersIsInvalidOrZero)
{
    TNxRect rect(0, 0, 10, 10);
    EXPECT_FALSE(rect.Intersect({20, 20, 30, 30}, false));
    EXPECT_EQ(rect, TNxRect(0x7fffffff, 0x7fffffff, -0x7fffffff, -0x7fffffff));
    EXPECT_FALSE(rect.Intersect({20, 20, 30, 30}, true));
    EXPECT_EQ(rect, TNxRect::kZero);
}

TEST(NxRect, AnInvalidRectangleGrowsToExactlyWhatItMeets)
{
    TNxRect rect;
    rect.SetInvalid();
    EXPECT_NE(rect, TNxRect::kInvalid);
    rect.Union({1, 2, 3, 4});
    EXPECT_EQ(rect, TNxRect(1, 2, 3, 4));
}

TEST(NxRect, CentreRoundsDownAndEdgesTowardsZero)
{
    const TNxRect rect(-3, -3, 0, 0);
    EXPECT_EQ(rect.GetCenter(), (TNxPoint{-2, -2}));
    EXPECT_EQ(rect.TopCenter(), (TNxPoint{-1, -3}));
}

TEST(NxRect, ProportionFitsTheLongerSide)
{
    TNxRect wide(0, 0, 200, 100);
    wide.Proportion({0, 0, 100, 25});
    EXPECT_EQ(wide, TNxRect(0, 25, 200, 75));
    TNxRect tall(10, 10, 110, 60);
    tall.Proportion({0, 0, 50, 100});
    EXPECT_EQ(tall, TNxRect(25, -25, 75, 75));
}

TEST(NxRect, ScalesWithHalvesUp)
{
    TNxRect rect(1, 1, 3, 3);
    rect.Scale(0.5f);
    EXPECT_EQ(rect, TNxRect(1, 1, 2, 2));
}

TEST(InverseRoot, IsExactToSinglePrecision)
{
    for (const double x : {1e-6, 0.3, 4.0, 12345.0})
        EXPECT_NEAR(sqrtinv_(x, 0, 0.5f, 3) * std::sqrt(x), 1, 1e-7) << x;
}

} // namespace
