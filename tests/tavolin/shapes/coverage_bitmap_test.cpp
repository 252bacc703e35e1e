#include "tavolin/shapes/coverage_bitmap.h"

#include <gtest/gtest.h>

#include <numbers>
#include <vector>

namespace
{

constexpr int32_t whole = 65536;

CoverageBitmap with_dot(int value = whole)
{
    CoverageBitmap bitmap({0, 0, 41, 41});
    const int32_t covered[] = {value};
    bitmap.Add(20, 20, covered);
    return bitmap;
}

TEST(CoverageBitmap, SpreadsADotOverItsNeighbours)
{
    CoverageBitmap bitmap = with_dot();
    bitmap.Blur(2);
    EXPECT_EQ(bitmap.At(20, 20), 63);
    EXPECT_EQ(bitmap.At(20, 21), 31);
    EXPECT_EQ(bitmap.At(21, 21), 15);
    EXPECT_EQ(bitmap.At(22, 20), 0);
}

TEST(CoverageBitmap, StaysSharpUpToAPixel)
{
    for (const double radius : {0.0, 0.5, 1.0}) {
        CoverageBitmap bitmap = with_dot();
        bitmap.Blur(radius);
        bitmap.BlurAlong(radius, 1);
        EXPECT_EQ(bitmap.At(20, 20), 255) << radius;
        EXPECT_EQ(bitmap.At(20, 21), 0) << radius;
    }
}

TEST(CoverageBitmap, BlursAlongOneDirectionOnly)
{
    CoverageBitmap level = with_dot();
    level.BlurAlong(8, 0);
    EXPECT_GT(level.At(20, 25), 0);
    EXPECT_EQ(level.At(20, 25), level.At(20, 15));
    EXPECT_EQ(level.At(21, 20), 0);
    CoverageBitmap upwards = with_dot();
    upwards.BlurAlong(8, std::numbers::pi / 4);
    EXPECT_GT(upwards.At(17, 23), 0);
    EXPECT_EQ(upwards.At(23, 23), 0);
}

// Nothing that a blur shows may come from outside of what is drawn for it.
TEST(CoverageBitmap, ReachesNoFartherThanItTells)
{
    for (const double radius : {1.5, 3.0, 4.0, 7.9, 13.0}) {
        CoverageBitmap bitmap({0, 0, 101, 101});
        const std::vector<int32_t> row(101, whole);
        for (int v = 0; v <= 50; ++v)
            bitmap.Add(v, 0, row);
        bitmap.Blur(radius);
        EXPECT_EQ(bitmap.At(50 + blur_reach(radius), 50), 0) << radius;
        EXPECT_EQ(bitmap.At(50 - blur_reach(radius), 50), 255) << radius;
    }
}

TEST(CoverageBitmap, AddsWhatOverlapsOnce)
{
    CoverageBitmap bitmap = with_dot(whole / 2);
    const int32_t half[] = {whole / 2};
    bitmap.Add(20, 20, half);
    EXPECT_NEAR(bitmap.At(20, 20), 192, 1);
}

} // namespace
