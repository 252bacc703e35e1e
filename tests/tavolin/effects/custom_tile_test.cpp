#include <gtest/gtest.h>

#include "tavolin/effects/esoterica/custom_tile.h"

#include <algorithm>
#include <set>

namespace
{

constexpr uint32_t grout = 0x112233;

TiledPart checkered(int16_t side)
{
    TiledPart part;
    part.area = {0, 0, side, side};
    part.middle = {int16_t(side / 2), int16_t(side / 2)};
    for (int i = 0; i < side * side; ++i)
        part.pixels.push_back(0x55000000 | ((i + i / side) % 2 ? 0xFFFFFFu : 0u));
    return part;
}

TileOptions sharp(int source)
{
    TileOptions options;
    options.source = int16_t(source);
    options.grout_colour = grout;
    options.blur_passes = 0;
    return options;
}

bool lay(TiledPart& part, const TileOptions& options)
{
    return lay_tiles(part, options, nullptr, [](float) { return true; });
}

} // namespace

TEST(CustomTile, GivesBricksTheMeanOfWhatTheyCover)
{
    TiledPart part = checkered(48);
    ASSERT_TRUE(lay(part, sharp(1)));
    const auto at = [&](int x, int y) { return part.pixels[size_t(y * 48 + x)]; };
    EXPECT_EQ(at(5, 0), 0x55000000 | grout);
    EXPECT_EQ(at(12, 3), 0x55000000 | grout);
    EXPECT_EQ(at(6, 9), 0x55000000 | grout) << "half a brick further in every other row";
    EXPECT_EQ(at(12, 9), at(13, 10));
    EXPECT_NEAR(int(at(3, 3) & 0xFF), 127, 3);
}

TEST(CustomTile, TakesNoColourFromClearPixels)
{
    constexpr uint32_t paint = 0x00204060, clear = 0xFFFFFFFF;
    TiledPart part = checkered(48);
    part.has_transparency = true;
    std::ranges::transform(part.pixels, part.pixels.begin(), [](uint32_t p) { return p & 1 ? clear : paint; });
    TileOptions options = sharp(1);
    options.paints_grout = 0;
    options.blur_passes = 0x10000;
    ASSERT_TRUE(lay(part, options));
    for (const uint32_t pixel : part.pixels)
        for (const int shift : {0, 8, 16})
            ASSERT_NEAR(pixel >> shift & 0xFF, paint >> shift & 0xFF, 1);
}

TEST(CustomTile, DividesTheWholePlaneByEveryPattern)
{
    for (int pattern = 2; pattern <= 7; ++pattern) {
        TiledPart part = checkered(160);
        TileOptions options = sharp(pattern);
        options.angle = 20 << 16;
        ASSERT_TRUE(lay(part, options));
        int lines = 0;
        for (const uint32_t pixel : part.pixels)
            lines += (pixel & 0xFFFFFF) == grout;
        EXPECT_GT(lines, 160 * 160 / 40) << pattern;
        EXPECT_LT(lines, 160 * 160 / 2) << pattern;
        for (const size_t corner : {size_t(0), size_t(159), part.pixels.size() - 160}) {
            std::set<uint32_t> near_corner;
            for (size_t i = 0; i < 40; ++i)
                near_corner.insert(part.pixels[corner < 160 ? corner % 160 + i * 160 : corner - i * 160]);
            EXPECT_TRUE(near_corner.contains(0x55000000 | grout)) << pattern << " has no lines at " << corner;
        }
    }
}
