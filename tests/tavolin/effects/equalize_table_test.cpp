#include "tavolin/effects/tonal/equalize_table.h"

#include <gtest/gtest.h>

TEST(EqualizeTable, TakesTheMiddleLevelToHalf)
{
    const auto neutral = build_equalize_table({.gamma = 89});
    const auto dark = build_equalize_table({.gamma = 140});
    for (int level = 0; level < 256; level++) {
        EXPECT_NEAR(neutral[size_t(level)], level, 2);
        EXPECT_LE(dark[size_t(level)], neutral[size_t(level)]);
    }
    EXPECT_EQ(build_equalize_table({50, 150, 50, 101})[100], 128);
}

TEST(EqualizeTable, StaysSoundWhateverAScriptSays)
{
    const auto step = build_equalize_table({.black_point = 10, .white_point = 11});
    EXPECT_EQ(step[10], 0);
    EXPECT_EQ(step[11], 255);
    const auto same = build_equalize_table({.black_point = 100, .white_point = 100, .gamma_width = 1});
    EXPECT_EQ(same[99], 0);
    EXPECT_EQ(same[101], 255);
    const auto far = build_equalize_table({.black_point = -50, .white_point = 400, .gamma = 60, .gamma_width = 178});
    EXPECT_GT(far[0], 0);
    EXPECT_LT(far[255], 255);
}
