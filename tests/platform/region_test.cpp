#include "platform/screen/region.h"

#include <random>
#include <set>

namespace
{
using Pixels = std::set<std::pair<int, int>>;

Pixels pixels_of(const NativeRegion& region)
{
    Pixels pixels;
    for (const RECT& rect : region.Rects())
        for (int y = rect.top; y < rect.bottom; ++y)
            for (int x = rect.left; x < rect.right; ++x)
                EXPECT_TRUE(pixels.insert({y, x}).second) << "rectangles overlap";
    return pixels;
}

NativeRegion scattered(std::mt19937& random, Pixels& pixels)
{
    NativeRegion region;
    for (int i = 0; i < 5; ++i) {
        const int x = random() % 12, y = random() % 12;
        const RECT rect{x, y, x + 1 + int(random() % 5), y + 1 + int(random() % 5)};
        region.Unite(NativeRegion(rect));
        pixels.merge(pixels_of(NativeRegion(rect)));
    }
    return region;
}
} // namespace

TEST(NativeRegion, CombinesLikeSetsOfPixels)
{
    std::mt19937 random(7);
    for (int round = 0; round < 300; ++round) {
        Pixels a, b;
        const NativeRegion first = scattered(random, a), second = scattered(random, b);
        ASSERT_EQ(pixels_of(first), a);

        Pixels both, either = a, only;
        std::set_intersection(a.begin(), a.end(), b.begin(), b.end(), std::inserter(both, both.end()));
        std::set_difference(a.begin(), a.end(), b.begin(), b.end(), std::inserter(only, only.end()));
        either.insert(b.begin(), b.end());

        NativeRegion shared = first, joined = first, rest = first, different = first;
        shared.Intersect(second);
        joined.Unite(second);
        rest.Subtract(second);
        different.ExclusiveOr(second);
        ASSERT_EQ(pixels_of(shared), both);
        ASSERT_EQ(pixels_of(joined), either);
        ASSERT_EQ(pixels_of(rest), only);

        joined.Subtract(shared);
        ASSERT_EQ(joined, different) << "the same pixels have the same rectangles";
    }
}

TEST(NativeRegion, JoinsBandsThatMeet)
{
    NativeRegion region(RECT{0, 0, 10, 5});
    region.Unite(NativeRegion(RECT{0, 5, 10, 9}));
    EXPECT_EQ(region, NativeRegion(RECT{0, 0, 10, 9}));
    EXPECT_EQ(region.Rects().size(), 1u);
}
