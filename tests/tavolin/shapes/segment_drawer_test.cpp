#include <gtest/gtest.h>

#include "tavolin/shapes/segment_drawer.h"

#include <vector>

namespace
{

constexpr int side = 40;
constexpr Rect bounds = {100, 200, 100 + side, 200 + side};

std::vector<uint32_t> drawn(double x0, double y0, double x1, double y1)
{
    std::vector<uint32_t> pixels(side * side, 0xFFFFFF);
    SegmentDrawer drawer(pixels.data(), bounds);
    drawer.Add(x0, y0, x1, y1);
    drawer.Draw(0);
    return pixels;
}

} // namespace

TEST(SegmentDrawer, KeepsTheDirectionOfLinesThatEndFarOutside)
{
    constexpr double far = 100000;
    const std::vector<uint32_t> expected = drawn(220 - 200, 120 - 100, 220 + 200, 120 + 100);
    ASSERT_LT(expected[20 * side + 20] & 0xFF, 0x40u);
    const std::vector<uint32_t> pixels = drawn(220 - 2 * far, 120 - far, 220 + 2 * far, 120 + far);
    for (size_t i = 0; i < pixels.size(); ++i)
        ASSERT_NEAR(int(pixels[i] & 0xFF), int(expected[i] & 0xFF), 2) << i;
    EXPECT_EQ(drawn(-far, -far, -far, far), std::vector<uint32_t>(side * side, 0xFFFFFF));
}
