#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/random_numbers.h"
#include "tavolin/effects/esoterica/growth.h"
#include "tavolin/effects/esoterica/tapered_stroke.h"
#include "tavolin/effects/fractal_pattern.h"
#include "tavolin/undo/undo_commands.h"

namespace
{

struct PatternEffects : DocumentTest {
    PatternEffects() { session_init(); }

    uint32_t ColourAt(int v, int h) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }

    ShownPixels view{*document};
};

const std::string grid_end = " thickness    1.000 units x 1 y 1 thickness 1\n"
                             "grid_paper2 color red 1 green 2 blue 3 background_color red 255 green 255 blue 255\n";
const std::string even_grid = "grid_paper kind 1 offset x    0.000 y    0.000 spacing x   12.000 y   12.000" + grid_end;

} // namespace

TEST_F(PatternEffects, ReadWhatTheyPrint)
{
    for (const std::string& text :
         {even_grid, std::string("express_texture using 1 thresh1  1.10000 thresh2  0.80000 contrast  3.00000\n"),
          std::string(
              "growth figures 1\n  figure h 60.50000 v 40.00000 radius 30.25000 random 77 length  0.75000 width "
              " 0.75000 jitter  0.50000 first_width  0.06250 branches  3.00000 levels  8.00000 spread   57.2958 "
              "spread_factor  1.00000 color red 1 green 2 blue 3 hard_edge tree\nend_growth\n"),
          std::string("make_fractal_texture edge 512 power -1.50000 feature_size  1.00000 softness  0.00000 angle 1143 "
                      "thinness  0.50000\n")})
        EXPECT_EQ(text_of(*script_of(text)), text);
    EXPECT_EQ(text_of(*script_of("make_fractal_texture edge 128 power -1 feature_size 1 softness 0\n")),
              "make_fractal_texture edge 128 power -1.00000 feature_size  1.00000 softness  0.00000 angle 0 thinness "
              " 0.00000\n")
        << "an older line";
    EXPECT_EQ(text_of(*script_of("make_fractal_texture edge 128 power -1 feature_size 1 softness 0 angle 1.5 thinness "
                                 "0.5\n")),
              "make_fractal_texture edge 128 power -1.00000 feature_size  1.00000 softness  0.00000 angle 98304 "
              "thinness  0.50000\n")
        << "in radians";
}

TEST_F(PatternEffects, RuleThePictureFromTheCornerOfTheDocument)
{
    play_text(even_grid);
    EXPECT_EQ(ColourAt(5, 11), 0x010203u);
    EXPECT_EQ(ColourAt(23, 5), 0x010203u);
    EXPECT_EQ(ColourAt(5, 12), 0xFFFFFFu);
    undo_last(false);
    fill(*document, {0, 0, 400, 600}, 0x00FF00);
    play_text("grid_paper kind 2 offset x 0 y 0 spacing x 0 y 0" + grid_end);
    EXPECT_EQ(ColourAt(5, 11), 0xFFFFFFu) << "lines that do not advance";
}

TEST_F(PatternEffects, ExpressTheBrightnessOfThePicture)
{
    fill(*document, {0, 0, 400, 600}, 0x646464);
    play_text("express_texture using 2 thresh1 0 thresh2 0 contrast 1\n");
    EXPECT_EQ(ColourAt(5, 5), 0xE4E4E4u);
    play_text("express_texture using 2 thresh1 0 thresh2 0 contrast 0\n");
    EXPECT_EQ(ColourAt(5, 5), 0x808080u);
    play_text("express_texture using 4 thresh1 4 thresh2 0 contrast 4\n");
    EXPECT_EQ(ColourAt(5, 5), 0x808080u) << "there is no such source";
}

TEST(TaperedStroke, FillsACapsuleWithARimOfOnePixel)
{
    CoverageMap map({0, 0, 40, 60});
    TaperedStroke stroke(map, TaperedStroke::Edge::Hard);
    stroke.LineTo({15, 20}, {15, 20}, 5, 5);
    stroke.LineTo({15, 20}, {45, 20}, 8, 4);
    stroke.End();
    const auto at = [&](int v, int h) { return int(map.Row(v)[size_t(h)]); };
    EXPECT_EQ(at(20, 8), 255);
    EXPECT_EQ(at(13, 15), 255);
    EXPECT_EQ(at(20, 48), 255);
    EXPECT_EQ(at(20, 50), 0);
    EXPECT_EQ(at(13, 45), 0);
    EXPECT_NEAR(at(12, 15), 127, 1);
}

TEST(Growth, ReachesItsRadiusInAStraightLine)
{
    const RepeatableRandomNumbers repeatable;
    GrowthSettings settings;
    settings.spread = settings.jitter = 0;
    const std::vector<Branch> branches = grow_branches(settings, {0, 0}, 100);
    EXPECT_EQ(branches.size(), 3u * 255);
    EXPECT_NEAR(std::hypot(branches[7].to.x, branches[7].to.y), 100, 0.001);
}

TEST(FractalPattern, GoesOnBeyondItsEdges)
{
    const auto always = [](float) { return true; };
    FractalSettings settings = {.edge = 128, .power = -2};
    const std::vector<uint32_t> pixels = make_fractal(settings, always);
    ASSERT_EQ(pixels.size(), 128u * 128);
    EXPECT_EQ(std::ranges::min(pixels), 0u);
    EXPECT_EQ(std::ranges::max(pixels), 0xFFFFFFu);
    const auto grey = [&](int v, int h) { return int(pixels[size_t(v * 128 + h)] & 0xFF); };
    int inside = 0, across_the_edge = 0;
    for (int v = 0; v < 128; ++v) {
        inside += std::abs(grey(v, 64) - grey(v, 63));
        across_the_edge += std::abs(grey(v, 0) - grey(v, 127));
    }
    EXPECT_LT(across_the_edge, 3 * inside);
    settings.edge = 100;
    EXPECT_TRUE(make_fractal(settings, always).empty());
    settings = {.edge = 64, .feature_size = 0.001, .softness = 1, .thinness = 0};
    EXPECT_EQ(std::ranges::max(make_fractal(settings, always)), 0u) << "no waves are left";
}
