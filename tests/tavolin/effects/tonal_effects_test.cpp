#include "tavolin/effects/brightness_contrast.h"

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
