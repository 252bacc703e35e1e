#include "tavolin/interface/number_scale.h"

#include <gtest/gtest.h>

TEST(NumberScale, ReadsWhatPaintersType)
{
    const struct {
        const wchar_t* text;
        NumberForm form;
        std::optional<float> number;
    } cases[] = {{L"37", NumberForm::Number, 37},     {L" 37,5 px", NumberForm::Number, 37.5f},
                 {L"50%", NumberForm::Percent, 0.5f}, {L"180", NumberForm::Degrees, 3.14159265f},
                 {L"wide", NumberForm::Number, {}},   {L"", NumberForm::Whole, {}},
                 {L"nan", NumberForm::Percent, {}},   {L"-3", NumberForm::Whole, -3}};
    for (const auto& typed : cases) {
        const std::optional<float> number = typed_number(typed.text, typed.form);
        ASSERT_EQ(number.has_value(), typed.number.has_value()) << typed.text;
        if (number) {
            EXPECT_FLOAT_EQ(*number, *typed.number) << typed.text;
        }
    }
}

TEST(NumberScale, PositionsLeadBackToTheirNumbers)
{
    using enum NumberScale::Way;
    const NumberScale scales[] = {{0, 1, NumberForm::Percent, Even},
                                  {1, 1000, NumberForm::Number, ByFactors},
                                  {0, 50, NumberForm::Number, Squared, 0.1f}};
    for (const NumberScale& scale : scales) {
        EXPECT_FLOAT_EQ(scale.ValueAt(0), scale.least);
        EXPECT_FLOAT_EQ(scale.ValueAt(1), scale.greatest);
        for (const float part : {0.2f, 0.5f, 0.77f}) {
            const float number = scale.ValueAt(part);
            EXPECT_FLOAT_EQ(scale.ValueAt(scale.PositionOf(number)), number);
        }
        EXPECT_EQ(scale.PositionOf(scale.greatest * 10), 1);
    }
}
