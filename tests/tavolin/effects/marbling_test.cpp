#include "tavolin/effects/esoterica/marbling.h"

#include "tavolin/effects/esoterica/marbling_dialog.h"
#include "tests/tavolin/dialogs/dialog_fixture.h"
#include "tests/tavolin/document/document_fixture.h"

#include <cmath>

TEST(Marbling, PullsMostAtTheTeeth)
{
    Rake rake;
    rake.spacing = 0.25f;
    rake.pull = 0.1f;
    rake.waviness = 0;
    for (const bool horizontal : {true, false}) {
        rake.horizontal = horizontal;
        const DraggedRake dragged(rake);
        const auto pulled = [&](double across) {
            const PlanePoint from = dragged.SourceOf(horizontal ? PlanePoint{0.5, across} : PlanePoint{across, 0.5});
            EXPECT_DOUBLE_EQ(horizontal ? from.y : from.x, across);
            return 0.5 - (horizontal ? from.x : from.y);
        };
        EXPECT_GT(pulled(0.5), 0.1);
        EXPECT_NEAR(pulled(0.625), 0, 1e-5);
        EXPECT_GT(pulled(0.55), pulled(0.6));
    }
}

TEST(Marbling, StaysWithinThePicture)
{
    for (const float pull : {-10.0f, 0.0f, 10.0f})
        for (const float wavelength : {0.0f, 0.3f}) {
            Rake rake;
            rake.pull = pull;
            rake.wavelength = wavelength;
            rake.waviness = 10;
            const DraggedRake dragged(rake);
            for (const double along : {-0.01, 0.0, 0.5, 1.0})
                for (double across = 0; across <= 1; across += 0.01) {
                    const PlanePoint from = dragged.SourceOf({along, across});
                    EXPECT_TRUE(from.x >= 0 && from.x <= 1 && from.y >= 0 && from.y <= 1);
                }
        }
}

// In large pictures, steps between the entries of a table would be seen.
TEST(Marbling, BendsSmoothly)
{
    Rake rake;
    rake.spacing = rake.pull = 1;
    rake.waviness = 0.5f;
    const DraggedRake dragged(rake);
    constexpr int pixels = 6000;
    const auto source = [&](int across) { return dragged.SourceOf({0.5, double(across) / pixels}).x * pixels; };
    for (int across = pixels / 4; across < pixels / 2; ++across)
        EXPECT_LT(std::abs(source(across + 1) - 2 * source(across) + source(across - 1)), 0.1) << across;
}

struct MarblingDialogs : DocumentTest {
    ShippedDialogs shipped;
    ShownPixels view{*document};
};

TEST_F(MarblingDialogs, WhatIsShownComesOut)
{
    constexpr int16_t downwards = 5, previous = 17, next = 18;
    Rake first, second;
    first.spacing = 0.123456f; // between the steps of the slider
    second.horizontal = false;
    const auto accept_after = [&](const std::vector<int16_t>& items) {
        MarblingRecipe recipe{{first, second}, 2};
        shipped.screen.Advance(1000); // no double click
        shipped.Answer(items, VK_RETURN);
        EXPECT_TRUE(marbling_dialog(recipe));
        return recipe.rakes;
    };
    EXPECT_EQ(accept_after({next, previous}), (std::vector<Rake>{first, second})) << "only looked at";
    for (const std::vector<int16_t>& items : {std::vector{downwards}, {downwards, next}}) {
        const std::vector<Rake> rakes = accept_after(items);
        EXPECT_FALSE(rakes[0].horizontal);
        EXPECT_EQ(rakes[1], second);
    }
}

TEST(Marbling, KeepsRecipesAsRecords)
{
    MarblingRecipe recipe;
    recipe.quality = 3;
    recipe.rakes = {Rake(), Rake()};
    recipe.rakes[1].horizontal = false;
    recipe.rakes[1].pull = -2.5f;
    std::vector<uint8_t> record = marbling_record(recipe);
    ASSERT_EQ(record.size(), 4 + 2 * 42u);
    MarblingRecipe read = read_marbling_record(record);
    EXPECT_EQ(read.quality, 3);
    ASSERT_EQ(read.rakes.size(), 2u);
    EXPECT_TRUE(read.rakes[0].horizontal);
    EXPECT_FALSE(read.rakes[1].horizontal);
    EXPECT_EQ(read.rakes[1].pull, -2.5f);
    record.resize(70);
    EXPECT_EQ(read_marbling_record(record).rakes.size(), 1u) << "only whole rakes";
    recipe.rakes[0].spacing = 0;
    EXPECT_EQ(read_marbling_record(marbling_record(recipe)).rakes.size(), 1u) << "teeth without a distance";
}
