#include "tavolin/colour/colour_histogram.h"
#include "tavolin/colour/indexed_colours.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace
{

using Colours = std::vector<uint32_t>;

Colours palette_of(const Colours& pixels, size_t most)
{
    ColourHistogram seen;
    seen.Add(pixels);
    return seen.Palette(most);
}

} // namespace

TEST(ColourHistogram, FindsTheColoursOfAPicture)
{
    const struct {
        Colours pixels;
        size_t most;
        Colours expected;
    } cases[] = {
        {{}, 1, {0}},
        {{}, 256, {0xFFFFFF}},
        {{0xFF000000}, 256, {0}},
        {{0xFFFFFF}, 256, {0xFFFFFF}},
        {{0xFF0000}, 256, {0xFC0404}}, // the middle of like colours
        {{0xFF0000, 0x0000FF, 0xFF0000}, 256, {0x0404FC, 0xFC0404}},
        {{0x00FFFF, 0xFF0000, 0x000000, 0xFFFFFF}, 4, {0x000000, 0x04FCFC, 0xFC0404, 0xFFFFFF}},
    };
    for (const auto& test : cases) {
        Colours found = palette_of(test.pixels, test.most);
        std::ranges::sort(found);
        EXPECT_EQ(found, test.expected) << &test - cases;
    }
}

TEST(ColourHistogram, SpendsItsColoursWhereThePictureHasMost)
{
    Colours pixels;
    for (uint32_t i = 0; i < 100000; i++)
        pixels.push_back(0x400000 + (i % 64 << 8) + i % 61); // dark reds
    for (uint32_t i = 0; i < 256; i++)
        pixels.push_back(i * 0x010101);
    const Colours palette = palette_of(pixels, 16);
    EXPECT_EQ(palette.size(), 16u);
    EXPECT_GT(
        std::ranges::count_if(palette, [](uint32_t colour) { return colour >> 16 == 0x44 || colour >> 16 == 0x41; }),
        8);
}

TEST(NearestColours, TakesTheFirstOfEqualEntries)
{
    const NearestColours colours(Colours{0x000000, 0xFFFFFF, 0xFFFEFD, 0x800000});
    EXPECT_EQ(colours.IndexOf(0xFFFFFFFF), 1);
    EXPECT_EQ(colours.IndexOf(0x101010), 0);
    EXPECT_EQ(colours.IndexOf(0x7F0810), 3);
    EXPECT_EQ(colours.IndexOf(0xE0D0F0), 1);
}

TEST(ColourDither, MixesWhatThePaletteLacks)
{
    const NearestColours colours(Colours{0x000000, 0xFFFFFF});
    constexpr int width = 200, height = 100;
    ColourDither dither(colours, width);
    int white = 0;
    for (int v = 0; v < height; v++) {
        std::vector<uint8_t> indices(width);
        dither.MapRow(Colours(width, 0x808080), indices.data());
        white += int(std::ranges::count(indices, 1));
    }
    EXPECT_GT(white, 0);
    EXPECT_LT(white, width * height);

    ColourDither narrow(colours, 1);
    uint8_t index = 0;
    for (int v = 0; v < 5; v++)
        narrow.MapRow(Colours{0xFFFFFF}, &index);
    EXPECT_EQ(index, 1);
}
