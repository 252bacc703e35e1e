#include "platform/toolbox/fixed.h"

#include <cmath>

namespace
{

constexpr Fixed kOne = 0x10000;
constexpr int32_t kTooLarge = 0x7FFFFFFF;
constexpr int32_t kTooSmall = -0x7FFFFFFF;

} // namespace

TEST(FixedPoint, ResultsAreExact)
{
    struct Case {
        const char* what;
        int32_t result, expected;
    };
    const Case cases[] = {
        {"two thirds", FixRatio(2, 3), 0xAAAB},
        {"minus two thirds", FixRatio(-2, 3), -0xAAAB},
        {"half of the smallest step rounds up", FixMul(1, 0x8000), 1},
        {"also below zero", FixMul(-1, 0x8000), 0},
        {"halves of a quotient round away from zero", FixDiv(-1, 2 * kOne), -1},
        {"a fixed number by a fraction is fixed", FracMul(3 * kOne, 0x20000000), 3 * kOne / 2},
        {"a fraction by a fraction", FixDiv(0x20000000, 0x40000000), kOne / 2},
        {"the square root of two", FracSqrt(int32_t(0x80000000)), 0x5A82799A},
        {"an eighth of a turn", FixATan2(1, 1), 51472},
        {"a quarter turn, x first", FixATan2(0, 1), 102944},
        {"half a turn", FixATan2(-5, 0), 205887},
        {"no direction", FixATan2(0, 0), 0},
        {"cosine of 0", FracCos(0), 0x40000000},
        {"sine of 100 radians", FracSin(100 * kOne), -543705967},
    };
    for (const Case& one : cases)
        EXPECT_EQ(one.result, one.expected) << one.what;
}

TEST(FixedPoint, WhatDoesNotFitKeepsItsSign)
{
    EXPECT_EQ(FixDiv(-1, 0), kTooSmall);
    EXPECT_EQ(FixDiv(0, 0), kTooLarge);
    EXPECT_EQ(FixRatio(1, 0), kTooLarge);
    EXPECT_EQ(FixMul(-300 * kOne, 300 * kOne), kTooSmall);
    EXPECT_EQ(FracDiv(0x7FFFFFFF, -1), kTooSmall);
}

TEST(FixedPoint, AnglesFollowTheCircle)
{
    for (int32_t angle = -300000; angle <= 300000; angle += 997) {
        const double radians = angle / 65536.0;
        EXPECT_NEAR(FracSin(angle), std::sin(radians) * (1 << 30), 0.51) << angle;
        EXPECT_NEAR(FracCos(angle), std::cos(radians) * (1 << 30), 0.51) << angle;
        const int32_t x = FracCos(angle) / 7;
        const int32_t y = FracSin(angle) / 7;
        EXPECT_NEAR(FixATan2(x, y), std::atan2(double(y), double(x)) * 65536, 0.51) << angle;
    }
}
