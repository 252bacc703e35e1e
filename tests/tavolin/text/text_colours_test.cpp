#include <gtest/gtest.h>

#include "tavolin/colour/current_colours.h"
#include "tavolin/text/text_controls.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_object.h"
#include "tests/tavolin/painting/painter.h"
#include "tests/tavolin/scripts/script_texts.h"

namespace
{

struct TextColours : Painter {
    TextColours()
    {
        session_init();
        reset_colors();
        make_text_items(); // they follow the painter
    }
    ~TextColours() override { reset_colors(); }
};

} // namespace

// What a script did to texts stands in records of its own.
TEST_F(TextColours, FollowThePainterAndNoScript)
{
    const text_cruiser* const layer = add_text_layer(*document, {50 << 16, 100 << 16});
    const uint32_t& colour = layer->text->style.fill.colour;
    set_selected_color_rgb(0xFF0000);
    EXPECT_EQ(colour, 0xFF0000u);
    play_text("color red 0 green 0 blue 255\n");
    EXPECT_EQ(current_colors().main.rgb, 0x0000FFu);
    select_main_color(false);
    set_selected_color_rgb(0x00FF00);
    EXPECT_EQ(colour, 0xFF0000u);
    select_main_color(true);
    set_selected_color_rgb(0x0000FF);
    EXPECT_EQ(colour, 0x0000FFu);
}
