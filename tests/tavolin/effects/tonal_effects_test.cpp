#include "tavolin/effects/colour_statistics.h"
#include "tavolin/effects/tonal/adjust_colours.h"
#include "tavolin/effects/tonal/brightness_contrast.h"
#include "tavolin/effects/tonal/equalize.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(BrightnessContrast, BendsTheTonesBetweenFixedEnds)
{
    EXPECT_EQ(ToneTables(brightness_contrast_table(0, 0)), ToneTables());
    const ToneTable brighter = brightness_contrast_table(0.5, 0);
    EXPECT_EQ(brighter[100], std::lround(255 * std::pow(100.0 / 255, std::exp(-0.5))));
    const ToneTable steeper = brightness_contrast_table(0, 1);
    for (size_t level = 0; level < 256; ++level)
        EXPECT_NEAR(steeper[level] + steeper[255 - level], 255, 1);
    const ToneTable extreme = brightness_contrast_table(-1.3, 1.3);
    EXPECT_EQ(extreme[0], 0);
    EXPECT_EQ(extreme[255], 255);
}

TEST(AdjustColours, TurnHuesAndBendTheRest)
{
    constexpr uint32_t red = 0x40FF0000, yellow = 0x40FFFF00, cyan = 0x4000FFFF, grey = 0x808080;
    EXPECT_EQ(ColourAdjuster({0x8000, 0, 0}).Adjusted(red), cyan);
    EXPECT_EQ(ColourAdjuster({-0x8000, 0, 0}).Adjusted(red), cyan);
    for (const Fixed sixth : {0x2AA0, 0x2AB0, 0x2AC0})
        EXPECT_EQ(ColourAdjuster({sixth, 0, 0}).Adjusted(red), yellow) << sixth;
    EXPECT_EQ(ColourAdjuster({0x8000, 0, 0}).Adjusted(red, 0), red);
    EXPECT_EQ(ColourAdjuster({0, 0, 0}).Adjusted(red), red);
    // Scripts go beyond the dialog, where no colour is left either.
    for (const Fixed least : {-90832, -100000}) {
        const uint32_t pale = ColourAdjuster({0, least, 0}).Adjusted(0x3070B0);
        EXPECT_EQ(pale & 0xFF, pale >> 8 & 0xFF);
        EXPECT_EQ(pale & 0xFF, pale >> 16 & 0xFF);
    }
    EXPECT_GT(ColourAdjuster({0, 0, 0x8000}).Adjusted(grey), grey);
}

TEST(ColourStatistics, CarryOverFromOnePictureToAnother)
{
    const auto measure = [](auto colour_at) {
        return measure_colours({0, 0, 1, 100}, [=](int, int h, std::span<uint32_t> pixels) {
            for (uint32_t& pixel : pixels)
                pixel = colour_at(h++);
        });
    };
    const auto dark = [](int h) { return uint32_t(h) * 0x010101; };
    const ColourStatistics light = measure([](int h) { return 0xA08060 + uint32_t(h / 2) * 0x010101; });
    const ColourTransfer transfer(measure(dark), light);
    const ColourStatistics moved = measure([&](int h) { return transfer.Of(dark(h)); });
    EXPECT_NEAR(moved.brightness.mean, light.brightness.mean, 1);
    EXPECT_NEAR(moved.brightness.deviation, light.brightness.deviation, 1);
    EXPECT_NEAR(moved.red.mean, light.red.mean, 1);
    const ColourTransfer from_plain(measure([](int) { return 0x808080u; }), light);
    EXPECT_NE(from_plain.Of(0x808080), 0x808080u) << "a picture of one colour has no deviation to divide by";
    const ColourStatistics stroke = measure([](int h) { return h < 30 ? 0x2A2A2Au : 0xFFFFFFFFu; });
    EXPECT_DOUBLE_EQ(stroke.brightness.mean, measure([](int) { return 0x2A2A2Au; }).brightness.mean);
    EXPECT_EQ(stroke.brightness.deviation, 0) << "clear pixels have no colour";
}

TEST(Equalize, StretchesWhatLiesBetweenTwoPoints)
{
    const ToneTable table = build_equalize_table({10, 200, 89, 178});
    EXPECT_EQ(table[10], 0);
    EXPECT_EQ(table[105], 128);
    EXPECT_EQ(table[200], 255);
    const ToneTable step = build_equalize_table({10, 11, 0, 178});
    EXPECT_EQ(step[10], 0);
    EXPECT_EQ(step[11], 255);
    EXPECT_EQ(build_equalize_table({20, 10, -900, 1})[25], 255) << "scripts hold any numbers";
}

TEST(Equalize, LeavesOutAHundredthAtEachEnd)
{
    struct Case {
        LevelCounts counts;
        int black, white;
    };
    LevelCounts wide = {}, dark = {}, one = {};
    wide[5] = 1, wide[12] = 50, wide[240] = 50, wide[250] = 1;
    dark[0] = 100;
    one[77] = 100;
    for (const auto& [counts, black, white] : {Case{wide, 12, 240}, Case{dark, 0, 1}, Case{one, 76, 77}}) {
        EqualizeSettings range;
        propose_points(counts, range);
        EXPECT_EQ(range.black_point, black);
        EXPECT_EQ(range.white_point, white);
    }
}
