#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "riplib/picture_database.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/undo/undo_commands.h"

namespace
{

struct EffectScripts : DocumentTest {
    EffectScripts() { session_init(); }

    uint32_t ColourAt(int v, int h) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }

    ShownPixels view{*document};
};

std::string tone_lines(int first, int step)
{
    std::string lines;
    for (int line = 0; line < 8; ++line) {
        lines += "  hex_data  ";
        for (int i = 0; i < 32; ++i) {
            char digits[3];
            std::snprintf(digits, sizeof digits, "%02X", first + step * (line * 32 + i));
            lines += digits;
        }
        lines += '\n';
    }
    return lines;
}

} // namespace

TEST_F(EffectScripts, ReadWhatTheyPrint)
{
    const std::string same = tone_lines(0, 1), opposite = tone_lines(255, -1);
    for (const std::string& text :
         {std::string("negative\n"), std::string("fade 30\n"),
          std::string("brightness_contrast brightness 3.00000 contrast 0.50000\n"),
          std::string("adjust_colors using 3 h    0.25000 s    0.50000 v    1.00000\n"),
          std::string("adjust_selected_colors using 1 h 0.250 s 0.000 v 0.000 hf 0.200 he 0.100 sf 1.000 se 0.500 "
                      "vf 1.000 ve 0.500 red 1 green 2 blue 3\n"),
          std::string("color_overlay opacity  0.50000 using 2 model 1\n"),
          std::string("adjust_dye_concentration maximum  8.00000 minimum  0.25000 using 9\n"),
          std::string(
              "spot_color edge  1.00000 threshold  0.28000 dist_weighting  1.00000 hue_weighting  0.00000 "
              "sat_weighting  0.50000 lum_weighting  0.00000 red1 1 green1 2 blue1 3 red2 4 green2 5 blue2 6\n"),
          std::string("equalize black_point 10 white_point 200 gamma 89 gamma_width 178 entire_image\n"),
          "correct_colors\n" + same + opposite + same + same})
        EXPECT_EQ(text_of(*script_of(text)), text);
}

TEST_F(EffectScripts, ChangeThePictureWhenPlayed)
{
    struct Case {
        std::string text;
        uint32_t before, after;
    };
    current_colors().main.rgb = 0xFF0000;
    const std::string same = tone_lines(0, 1), opposite = tone_lines(255, -1);
    for (const auto& [text, before, after] :
         {Case{"correct_colors\n" + same + opposite + same + same, 0x102030, 0x10DF30},
          Case{"equalize black_point 16 white_point 48 gamma 89 gamma_width 178\n", 0x102030, 0x0080FF},
          Case{"color_overlay opacity 1 using 1 model 1\n", 0x102030, 0xFF0000},
          Case{"color_overlay opacity 1 using 99 model 1\n", 0x102030, 0x102030}, // there is no such channel
          Case{"match_palette color 1 color_variation 0 brightness 1 brightness_variation 0 amount 1 brightness_mean "
               "128 "
               "brightness_deviation 0 blue_mean 128 blue_deviation 0 red_mean 128 red_deviation 0\n",
               0x102030, 0x828282},
          Case{"adjust_dye_concentration maximum 2 minimum 0 using 1\n", 0x80FF00, 0x40FF00},
          Case{"adjust_dye_concentration maximum 1 minimum 0 using 3\n", 0xFFFFFF, 0xFFFFFF},
          Case{"adjust_dye_concentration maximum 1 minimum 0 using 3\n", 0x000000, 0xFFFFFF},
          Case{"adjust_dye_concentration maximum -3 minimum 99 using 3\n", 0x010203, 0x000000},
          Case{"adjust_dye_concentration maximum 0 minimum 0 using 99\n", 0x102030, 0x102030},
          Case{"adjust_dye_concentration maximum 0 minimum 0 using 4\n", 0x102030, 0xFFFFFF},
          Case{"adjust_colors using 4 h 0.5 s 0 v 0\n", 0xFF0000, 0x00FFFF}, // nor a clone source
          Case{"adjust_selected_colors using 1 h 0.5 s 0 v 0 hf 0.2 he 0 sf 2 se 0 vf 2 ve 0 red 255 green 0 blue 0\n",
               0x0000FF, 0x0000FF}}) {
        fill(*document, {0, 0, 400, 600}, before);
        play_text(text);
        EXPECT_EQ(ColourAt(200, 300), after) << text;
    }
}

TEST_F(EffectScripts, LayInkOnPaintAloneNotOnTheColourOfClearPixels)
{
    layer* const strokes = add_layer({50, 50, 350, 350}, 0xFFFFFFFF);
    fill(*strokes, {100, 100, 200, 200}, 0x00FFFFFF);
    set_current_layer(document.get(), strokes);
    play_text("spot_color edge 0 threshold 0.28 dist_weighting 1 hue_weighting 0 sat_weighting 0 lum_weighting 0 "
              "red1 255 green1 255 blue1 255 red2 0 green2 0 blue2 255\n");
    const auto& ink = dynamic_cast<const layer&>(*static_cast<const cruiser*>(document->members.prev));
    const auto at = [&](int v, int h) { return ink.pixels->GetPixel(v - ink.origin_v, h - ink.origin_h) >> 24; };
    ASSERT_NE(&ink, strokes);
    EXPECT_EQ(at(150, 150), 0u);
    EXPECT_EQ(at(300, 300), 255u);
}

TEST_F(EffectScripts, TakeOneColourOutAsALayerOfInk)
{
    fill(*document, {0, 0, 400, 600}, 0x00FF00);
    fill(*document, {100, 100, 200, 200}, 0xFF0000);
    play_text("spot_color edge 0 threshold 0.28 dist_weighting 1 hue_weighting 0 sat_weighting 0 lum_weighting 0 "
              "red1 250 green1 0 blue1 0 red2 0 green2 0 blue2 255\n");
    ASSERT_FALSE(list_is_empty(&document->members));
    const auto& ink = dynamic_cast<const layer&>(*static_cast<const cruiser*>(document->members.next));
    const auto at = [&](int v, int h) { return ink.pixels->GetPixel(v - ink.origin_v, h - ink.origin_h); };
    EXPECT_EQ(at(150, 150), 0x000000FFu);
    EXPECT_EQ(at(50, 50), 0xFF0000FFu);
    EXPECT_FALSE(ink.auto_method) << "the first stroke would change its look";
    undo_last(false);
    EXPECT_TRUE(list_is_empty(&document->members)) << "one step";
}
