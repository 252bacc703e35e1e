#include "tavolin/effects/float_field.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{

constexpr int16_t side = 10;
constexpr Rect all = {20, 30, 20 + side, 30 + side};

float at(const FloatField& field, int v, int h)
{
    return field.Row(all.top + v)[size_t(h)];
}

void set(FloatField& field, int v, int h, float value)
{
    field.Row(all.top + v)[size_t(h)] = value;
}

template <class Value>
FloatField field_of(const Value& value)
{
    FloatField field(all);
    for (int v = 0; v < side; ++v)
        for (int h = 0; h < side; ++h)
            set(field, v, h, value(h));
    return field;
}

} // namespace

TEST(FloatField, BlursByWholePassesAndAPartOfOne)
{
    FloatField field(all);
    set(field, 5, 5, 1);
    field.Blur(1);
    EXPECT_EQ(at(field, 5, 5), 1);

    // One pass, then 0.585 of a pass of twice the reach.
    field.Blur(3);
    const double amount = std::log2(3.0) - 1;
    EXPECT_FLOAT_EQ(at(field, 5, 5), float(0.25 + amount * (0.0625 - 0.25)));
    EXPECT_FLOAT_EQ(at(field, 5, 7), float(amount * 0.03125));
}

TEST(FloatField, StaysEvenWhateverTheRadius)
{
    for (const float radius : {0.0f, 0.5f, 2.0f, 64.0f, 1e30f}) {
        FloatField field(all, 0.5f);
        field.Blur(radius);
        EXPECT_FLOAT_EQ(at(field, 0, 0), 0.5f) << radius;
        EXPECT_FLOAT_EQ(at(field, 9, 4), 0.5f) << radius;
    }
    FloatField column({0, 3, side, 4}, 0.5f);
    column.Blur(8);
    EXPECT_FLOAT_EQ(column.Row(4)[0], 0.5f);
    FloatField({0, 0, 0, 0}).Blur(8);
}

TEST(FloatField, RaisesContrastEvenWithoutABlur)
{
    FloatField field(all);
    set(field, 2, 2, 0.75f);
    field.RaiseLocalContrast(0.5f, 1);
    EXPECT_FLOAT_EQ(at(field, 2, 2), 0.5f);
    EXPECT_FLOAT_EQ(at(field, 3, 3), 0.5f);
}

TEST(FloatField, FindsEdgesAndFillsWhatIsSurrounded)
{
    FloatField field = field_of([](int h) { return h < 5 ? 0.0f : 0.8f; });
    field.FillSurrounded(0.7f, 0.7f);
    EXPECT_FLOAT_EQ(at(field, 4, 5), 0.8f);
    EXPECT_EQ(at(field, 9, 9), 1);

    field.FindEdges(1);
    EXPECT_EQ(at(field, 4, 1), 1);
    EXPECT_EQ(at(field, 4, 4), 0);
    EXPECT_EQ(at(field, 4, 5), 1);
}

TEST(FloatField, StretchesFlatRangesToo)
{
    FloatField field = field_of([](int h) { return float(h) / 10; });
    FloatField flat = field;
    field.Stretch(0.2f, 0.6f);
    EXPECT_EQ(at(field, 0, 1), 0);
    EXPECT_NEAR(at(field, 0, 4), 0.5f, 1e-6f);
    EXPECT_EQ(at(field, 0, 8), 1);
    flat.Stretch(0.5f, 0.5f);
    EXPECT_EQ(at(flat, 0, 5), 0);
    EXPECT_EQ(at(flat, 0, 6), 1);
}

TEST(FloatField, CoversPixelsAsFarAsTheyLieAboveTheThreshold)
{
    struct Case {
        float (*field)(int h);
        float threshold;
        int column, coverage;
    };
    constexpr auto ramp = [](int h) { return float(h); };
    constexpr auto peak = [](int h) { return h == 5 ? 1.0f : 0.0f; };
    constexpr auto pit = [](int h) { return h == 5 ? 0.0f : 1.0f; };
    for (const auto& [value, threshold, column, coverage] :
         {Case{ramp, 3.5f, 3, 128}, Case{ramp, 3.25f, 3, 191}, Case{ramp, 3.5f, 2, 0}, Case{ramp, 3.5f, 9, 255},
          Case{ramp, 9, 9, 0}, Case{peak, 0.5f, 4, 128}, Case{peak, 0.25f, 5, 191}, Case{pit, 0.25f, 5, 191}}) {
        uint8_t row[side];
        field_of(value).ReadCoverage(all.top, all.left, threshold, row);
        EXPECT_EQ(row[column], coverage) << threshold << ' ' << column;
    }
    // Only one corner of a cell is outside.
    FloatField corner(all, 1);
    set(corner, 5, 5, -1);
    uint8_t row[side];
    corner.ReadCoverage(all.top + 5, all.left, 0, row);
    EXPECT_EQ(row[5], std::lround(255 * 0.875));
    corner.ReadCoverage(all.top + 4, all.left, 0, row);
    EXPECT_EQ(row[4], std::lround(255 * 0.875));
}
