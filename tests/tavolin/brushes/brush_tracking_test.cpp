#include "tavolin/brushes/brush_tracking.h"

#include "bristlon/host/stroke.h"

#include <gtest/gtest.h>

namespace
{

constexpr Fixed one = 0x10000;

BrushSavePnt sample(int x, int time, double pressure)
{
    BrushSavePnt sample = {};
    sample.x = x * one;
    sample.time = time;
    sample.pressure = Fixed(pressure * one);
    return sample;
}

TEST(BrushTracking, MakesTheAverageOfAStrokeAHalf)
{
    StrokeMeasure measure;
    EXPECT_FALSE(measure.Add(sample(0, 10, 0.9))); // only a place to start from
    EXPECT_EQ(measure.Add(sample(2, 11, 0.2)), 2);
    EXPECT_FALSE(measure.Add(sample(2, 15, 1))); // it hasn't moved
    EXPECT_EQ(measure.Add(sample(10, 15, 0.6)), 8) << "brushes take the way from one report to the next, too";
    BrushTrackingSettings settings;
    measure.Adjust(settings);
    EXPECT_EQ(settings.velocity_scale, 8 * one);
    EXPECT_NEAR(std::pow(5.0 / 8, settings.velocity_power / 65536.0), 0.5, 1e-4);
    EXPECT_NEAR(settings.pressure_scale / 65536.0, 0.6, 1e-4);
    EXPECT_NEAR(std::pow(0.4 / 0.6, settings.pressure_power / 65536.0), 0.5, 1e-4);
}

TEST(BrushTracking, CountsAllStrokesButNotTheWaysBetweenThem)
{
    StrokeMeasure measure;
    for (int i = 0; i < 40; ++i)
        measure.Add(sample(i * 4, i, i % 2 ? 0.8 : 0.4));
    measure.Lift();
    for (int i = 0; i < 3; ++i)
        measure.Add(sample(9000 + i, 100 + i, 0.03)); // a light touch at the end
    BrushTrackingSettings settings;
    measure.Adjust(settings);
    EXPECT_NEAR(settings.pressure_scale / 65536.0, 0.8, 1e-4);
    EXPECT_EQ(settings.velocity_scale, 4 * one);
}

TEST(BrushTracking, KeepsWhatAnEvenStrokeCannotTell)
{
    StrokeMeasure measure;
    for (int i = 0; i < 4; ++i)
        measure.Add(sample(i * i * 3, i, 0.5));
    BrushTrackingSettings settings;
    measure.Adjust(settings);
    EXPECT_EQ(settings.pressure_scale, BrushTrackingSettings().pressure_scale);
    EXPECT_EQ(settings.pressure_power, BrushTrackingSettings().pressure_power);
    EXPECT_NE(settings.velocity_scale, BrushTrackingSettings().velocity_scale);
}

} // namespace
