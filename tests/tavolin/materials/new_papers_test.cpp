#include "tavolin/materials/new_papers.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <numbers>
#include <set>

TEST(MadePaper, RepeatsAfterTheCellsOfItsScreen)
{
    const auto side_at = [](float spacing, float angle) {
        const std::optional<PaperTexture> texture = make_paper_texture(ScreenShape::Dots, spacing, angle);
        return texture ? texture->width : 0;
    };
    EXPECT_EQ(side_at(10, 0), 10);
    EXPECT_EQ(side_at(10, 0.785398f), 14);
    EXPECT_EQ(side_at(5, 0.5f), 10); // four down, two across
    EXPECT_EQ(make_paper_texture(ScreenShape(9), 10, 0), std::nullopt);
}

TEST(MadePaper, HasAGreyForEachPlace)
{
    for (int shape = 1; shape <= 8; ++shape) {
        const std::optional<PaperTexture> texture = make_paper_texture(ScreenShape(shape), 10, 0);
        ASSERT_TRUE(texture);
        EXPECT_EQ(std::set(texture->pixels.begin(), texture->pixels.end()).size(), 100u) << shape;
    }
}

TEST(MadePaper, IsMadeInTimeAtAnyAngle)
{
    for (const float angle : {0.1f, 0.77f, 1.234f, 2.0f, 3.0f, 3.14159f}) {
        const std::optional<PaperTexture> texture = make_paper_texture(ScreenShape::Waves, 99, angle);
        ASSERT_TRUE(texture);
        EXPECT_LE(texture->width, 2048);
    }
}

TEST(MadePaper, TurnsByEachAngle)
{
    const auto at = [](int degrees) {
        return make_paper_texture(ScreenShape::Lines, 60, float(degrees * std::numbers::pi / 180));
    };
    const std::optional<PaperTexture> straight = at(0);
    for (const int degrees : {10, 12, 16, 19, 100})
        EXPECT_NE(at(degrees), straight) << degrees;
}

using CapturedPaper = DocumentOnScreen;

TEST_F(CapturedPaper, RunsIntoItselfAtItsEdges)
{
    std::vector<uint32_t> row(40);
    for (int h = 0; h < 40; ++h)
        row[size_t(h)] = uint32_t(h * 5) * 0x010101;
    for (int v = 0; v < 30; ++v)
        document->pixels->pb_put(v, 0, 40, row.data());

    const std::optional<PaperTexture> blended = capture_paper_texture(*document, {0, 0, 30, 40}, 16);
    ASSERT_TRUE(blended);
    EXPECT_EQ(blended->width, 25); // half of the shorter side is blended at most
    EXPECT_EQ(blended->height, 15);
    EXPECT_EQ(blended->Grey(3, 0), 25 * 5); // what came behind the last column
    EXPECT_EQ(blended->Grey(3, 24), 24 * 5);

    const std::optional<PaperTexture> plain = capture_paper_texture(*document, {0, 0, 30, 40}, 0);
    ASSERT_TRUE(plain);
    EXPECT_EQ(plain->width, 40);
    EXPECT_EQ(plain->Grey(0, 7), 35);
}
