#include "tavolin/colour/colours_palette.h"

#include "tavolin/colour/current_colours.h"
#include "tests/tavolin/views/document_window_fixture.h"

// Their brushes are told to vary colours that they don't lay.
TEST_F(DocumentOnScreen, ShowsTheMainColourWhileToolsWorkWithoutIt)
{
    ColoursPalette palette;
    palette.SetBounds({700, 0, 940, 400});
    palette.Show(true);
    set_selected_color_rgb(0x3366CC);
    constexpr POINT square = {715, 250}; // below the wheel
    for (const ToolKind tool : {ToolKind::Eraser, ToolKind::Dodge, ToolKind::Burn, ToolKind::Brush}) {
        new_tool(tool);
        const POINT from = OnScreen(100, 100);
        screen.MoveMouse(from.x, from.y);
        screen.PressButton(VK_LBUTTON);
        screen.MoveMouse(from.x + 50, from.y);
        screen.RunUntilIdle();
        swap_colors();
        swap_colors(); // as it was, but drawn anew
        screen.RunUntilIdle();
        for (int32_t x = square.x; x < square.x + 35; ++x)
            ASSERT_EQ(screen.Pixel(x, square.y) & 0xFFFFFF, 0x3366CCu) << int(tool) << ' ' << x;
        screen.ReleaseButton(VK_LBUTTON);
        screen.RunUntilIdle();
    }
}
