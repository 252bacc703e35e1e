#include "tavolin/effects/surface/woodcut.h"

#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "riplib/picture_database.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/effects/effect_target.h"

namespace
{

struct WoodcutPrint : DocumentTest {
    WoodcutPrint() { session_init(); }

    uint32_t ColourAt(int v, int h) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }

    ShownPixels view{*document};
};

std::string woodcut_line(int black, int colour, int count)
{
    return "woodcut black_edge 40.00000 erosion_time 4 erosion_edge  2.00000 heaviness  0.50000 color_source 2 "
           "n_colors " +
           std::to_string(count) + " color_edge  3.00000 output_black " + std::to_string(black) + " output_color " +
           std::to_string(colour) + "\n";
}

constexpr const char* two_colours = "  match_color red 250 green 0 blue 0\n  match_color red 0 green 0 blue 250\n"
                                    "  fill_color red 255 green 255 blue 0\n  fill_color red 0 green 128 blue 0\n"
                                    "end_woodcut\n";

} // namespace

TEST_F(WoodcutPrint, ReadsWhatItPrints)
{
    const std::string text = woodcut_line(1, 0, 2) + two_colours;
    EXPECT_EQ(text_of(*script_of(text)), text);
}

TEST_F(WoodcutPrint, ReplacesColoursByTheirNeighbours)
{
    fill(*document, {0, 0, 400, 600}, 0xFF0000);
    fill(*document, {0, 300, 400, 600}, 0x0000FF);
    play_text(woodcut_line(0, 0, 2) + two_colours);
    EXPECT_EQ(ColourAt(200, 100), 0xFF0000u) << "nothing is printed";
    play_text(woodcut_line(0, 1, 2) + two_colours);
    EXPECT_EQ(ColourAt(200, 100), 0xFFFF00u);
    EXPECT_EQ(ColourAt(200, 500), 0x008000u);
}

TEST_F(WoodcutPrint, CutsDarkShapes)
{
    fill(*document, {180, 280, 220, 320}, 0x202020);
    play_text(woodcut_line(1, 0, 2) + two_colours);
    EXPECT_EQ(ColourAt(200, 300), 0u);
    EXPECT_EQ(ColourAt(150, 300), 0xFFFFFFu);
}

TEST_F(WoodcutPrint, FindsItsColours)
{
    fill(*document, {0, 0, 400, 600}, 0xF80000);
    fill(*document, {0, 300, 400, 600}, 0x0000F8);
    const auto target = EffectTarget::Find();
    ASSERT_TRUE(target);
    Woodcut woodcut;
    ASSERT_TRUE(find_woodcut_colours(woodcut, *target));
    ASSERT_EQ(woodcut.matched.size(), 2u);
    EXPECT_NE(nearest_colour(woodcut.matched, 0xFF0000), nearest_colour(woodcut.matched, 0x0000FF));
    use_color_set({});
    woodcut.colour_source = int16_t(WoodcutColours::ColourSet);
    EXPECT_FALSE(find_woodcut_colours(woodcut, *target));
}

TEST_F(WoodcutPrint, TakesClearPartsOfLayersForPaper)
{
    layer* const above = add_layer({0, 0, 400, 600}, 0xFF000000);
    fill(*above, {180, 280, 220, 320}, 0x202020);
    set_current_layer(document.get(), above);
    play_text(woodcut_line(1, 0, 2) + two_colours);
    const auto at = [&](int v, int h) { return above->pixels->GetPixel(v - above->origin_v, h - above->origin_h); };
    EXPECT_EQ(at(200, 300), 0u);
    EXPECT_EQ(at(20, 30), 0xFFFFFFu);
}

TEST_F(WoodcutPrint, GoesToTheEdgesOfLayersThatFillThePicture)
{
    layer* const above = add_layer({0, 0, 400, 600}, 0x0000F8);
    set_current_layer(document.get(), above);
    play_text(woodcut_line(0, 1, 2) + two_colours);
    for (const Point place : {Point{0, 0}, Point{200, 0}, Point{399, 599}})
        EXPECT_EQ(above->pixels->GetPixel(place.v - above->origin_v, place.h - above->origin_h), 0x008000u);
}
