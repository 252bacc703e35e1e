#include <gtest/gtest.h>

#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/effects/float_field_filter.h"

#include <bit>
#include <cmath>

namespace
{

struct Field {
    Field(int width, int height) : picture(RIP_instance().CreatePictureDatabase(width, height, 0, tile_data_floats)) {}
    ~Field() { picture->dispose_database(); }
    Field(const Field&) = delete;
    Field& operator=(const Field&) = delete;

    operator IPictureDatabase&() { return *picture; }
    float At(int v, int h) const { return std::bit_cast<float>(picture->GetPixel(v, h)); }
    void Set(int v, int h, float value)
    {
        const auto word = std::bit_cast<uint32_t>(value);
        picture->pb_put(v, h, 1, &word);
    }

    IPictureDatabase* picture;
};

struct FloatFieldFilterTest : testing::Test {
    static constexpr int side = 10;
    static constexpr Rect all = {0, 0, side, side};

    Field field{side, side}, scratch{side, side}, copy{side, side};
};

} // namespace

TEST_F(FloatFieldFilterTest, BlursByWholePassesAndAPartOfOne)
{
    field.Set(5, 5, 1);
    FloatFieldFilter(field, all).Blur(scratch, 1);
    EXPECT_EQ(field.At(5, 5), 1);

    // One pass, then 0.585 of a pass of twice the reach.
    FloatFieldFilter(field, all).Blur(scratch, 3);
    const double amount = std::log2(3.0) - 1;
    EXPECT_FLOAT_EQ(field.At(5, 5), float(0.25 + amount * (0.0625 - 0.25)));
    EXPECT_FLOAT_EQ(field.At(5, 7), float(amount * 0.03125));
}

TEST_F(FloatFieldFilterTest, KeepsEvenFieldsEvenWhateverTheRadius)
{
    for (int v = 0; v < side; ++v)
        for (int h = 0; h < side; ++h)
            field.Set(v, h, 0.5f);
    for (const float radius : {0.0f, 0.5f, 2.0f, 64.0f, 1e30f}) {
        FloatFieldFilter(field, all).Blur(scratch, radius);
        EXPECT_FLOAT_EQ(field.At(0, 0), 0.5f) << radius;
        EXPECT_FLOAT_EQ(field.At(9, 4), 0.5f) << radius;
    }
    const Rect column = {0, 3, side, 4};
    FloatFieldFilter(field, column).Blur(scratch, 8);
    EXPECT_FLOAT_EQ(field.At(4, 3), 0.5f);
}

TEST_F(FloatFieldFilterTest, RaisesContrastEvenWithoutABlur)
{
    field.Set(2, 2, 0.75f);
    FloatFieldFilter(field, all).LocalContrast(scratch, copy, 0.5f, 1);
    EXPECT_FLOAT_EQ(field.At(2, 2), 0.5f);
    EXPECT_FLOAT_EQ(field.At(3, 3), 0.5f);
}

TEST_F(FloatFieldFilterTest, FindsEdgesAndFillsWhatIsSurrounded)
{
    for (int v = 0; v < side; ++v)
        for (int h = 0; h < side; ++h)
            field.Set(v, h, h < 5 ? 0.0f : 0.8f);
    FloatFieldFilter(field, all).FillSurrounded(0.7f, 0.7f);
    EXPECT_FLOAT_EQ(field.At(4, 5), 0.8f);
    EXPECT_EQ(field.At(9, 9), 1);

    FloatFieldFilter(field, all).EdgeLines(1);
    EXPECT_EQ(field.At(4, 1), 1);
    EXPECT_EQ(field.At(4, 4), 0);
    EXPECT_EQ(field.At(4, 5), 1);
}
