#include "tests/tavolin/views/document_window_fixture.h"

#include "tavolin/colour/current_colours.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/pen_memory.h"

struct PensOverDocument : DocumentOnScreen {
    void Bring(uint32_t device, bool eraser, bool near = true)
    {
        const POINT place = OnScreen(100, 100);
        PenSample sample;
        sample.device = PenDevice::Pen;
        sample.pen = device;
        sample.eraser = eraser;
        sample.near = near;
        sample.x = place.x;
        sample.y = place.y;
        screen.Pen(sample);
        screen.RunUntilIdle();
        follow_pens(); // the event loop's idle step
    }
};

TEST_F(PensOverDocument, TurningAPenOverErasesAndBackGoesOnAsBefore)
{
    constexpr uint32_t tip = 71, end = 72;
    new_tool(ToolKind::Lasso);
    set_selected_color_rgb(0x123456);
    Bring(tip, false);
    EXPECT_EQ(current_tool_kind(), ToolKind::Lasso) << "a new pen changes nothing";

    Bring(end, true);
    EXPECT_EQ(current_tool_kind(), ToolKind::Eraser);
    set_selected_color_rgb(0xFF0000);
    new_tool(ToolKind::Hand);

    Bring(tip, false, false);
    Bring(tip, false);
    EXPECT_EQ(current_tool_kind(), ToolKind::Lasso);
    EXPECT_EQ(current_colors().selected->rgb, 0x123456u);

    Bring(end, true);
    EXPECT_EQ(current_tool_kind(), ToolKind::Hand) << "what this end was last used for";
    Bring(end, true, false);
    new_tool(ToolKind::Brush);
}
