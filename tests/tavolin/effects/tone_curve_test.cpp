#include "tavolin/effects/tonal/tone_curve.h"

#include "tavolin/document/pixels/box_blur.h"

#include <gtest/gtest.h>

TEST(ToneCurve, PassesThroughItsHandles)
{
    ToneCurve curve;
    curve.PassThrough({});
    EXPECT_EQ(curve.Table(), ToneCurve().Table());
    curve.PassThrough({0, 0, 25, 0, 0});
    EXPECT_EQ(curve.Level(0), 0);
    EXPECT_NEAR(curve.Level(64), 64, 1);
    EXPECT_NEAR(curve.Level(128), 191, 1);
    EXPECT_EQ(curve.Level(255), 255);
    EXPECT_GT(curve.Level(96), 128) << "smooth, not straight, between them";
    curve.PassThrough({100, 100, 100, 100, 100});
    EXPECT_EQ(curve.Level(30), 255);
}

TEST(ToneCurve, BulgesLessWithTheDistance)
{
    const ToneCurve before;
    ToneCurve curve;
    curve.Bulge(before, 100, 0.2, 50);
    EXPECT_EQ(curve.Level(100), 151);
    EXPECT_NEAR(curve.Level(125), 125 + 25, 1);
    EXPECT_EQ(curve.Level(150), 150);
    curve.Bulge(before, 100, 5, 50);
    EXPECT_EQ(curve.Level(100), 255);
    curve.Bulge(before, 100, 0, 50);
    EXPECT_EQ(curve.Table(), before.Table()) << "what went too far comes back";
}

TEST(ToneCurve, StretchesBetweenTheEndsOfAPicture)
{
    LevelCounts counts = {};
    counts[3] = 2, counts[20] = 500, counts[200] = 497, counts[250] = 1;
    const LevelEnds ends = level_ends(counts);
    EXPECT_EQ(ends.darkest, 20);
    EXPECT_EQ(ends.brightest, 200);
    ToneCurve curve;
    curve.Stretch(ends.darkest, ends.brightest);
    EXPECT_EQ(curve.Level(20), 0);
    EXPECT_EQ(curve.Level(110), 128);
    EXPECT_EQ(curve.Level(200), 255);

    LevelCounts few = {};
    few[99] = 199;
    EXPECT_EQ(level_ends(few).darkest, 0) << "too few pixels to tell";
    EXPECT_EQ(level_ends(few).brightest, 255);
}

TEST(ToneTables, KeepAFewLevels)
{
    const ToneTable three = posterize_table(3);
    EXPECT_EQ(three[85], 0);
    EXPECT_EQ(three[86], 127);
    EXPECT_EQ(three[255], 255);
    EXPECT_EQ(posterize_table(0)[127], 0) << "scripts hold any numbers";
    EXPECT_EQ(posterize_table(0)[128], 255);
}

TEST(BoxFilterRow, LeavesWhatHasTooFewNeighbours)
{
    const int32_t source[] = {2000000000, 2000000000, 2000000000, -3, 0};
    int32_t means[] = {7, 7, 7, 7, 7};
    box_filter_row(3, source, means);
    EXPECT_EQ(means[0], 7);
    EXPECT_EQ(means[1], 2000000000);
    EXPECT_EQ(means[3], 666666665);
    EXPECT_EQ(means[4], 7);
}
