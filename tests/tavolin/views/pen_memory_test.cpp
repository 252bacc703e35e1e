#include "tests/tavolin/views/document_window_fixture.h"

#include "platform/screen/back_end.h"
#include "platform/screen/clock.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/document/layer.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/document_input.h"
#include "tavolin/views/pen_memory.h"
#include "tavolin/views/tools/tool_holder.h"

struct PensOverDocument : DocumentOnScreen {
    enum class Follow { NotYet, Now };
    void Bring(uint32_t device, bool eraser, bool near = true, Follow follow = Follow::Now)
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
        if (follow == Follow::Now)
            follow_pens(); // the event loop's idle step
    }
};

TEST_F(PensOverDocument, TurningAPenOverErasesAndBackGoesOnAsBefore)
{
    static uint32_t unknown = 70; // pens are remembered as long as the program runs
    const uint32_t tip = ++unknown, end = tip + 1000;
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

TEST_F(PensOverDocument, WhatIsChosenWithoutAPenIsForTheTip)
{
    constexpr uint32_t tip = 91, end = 92;
    new_tool(ToolKind::Lasso);
    Bring(end, true); // the first pen ever
    EXPECT_EQ(current_tool_kind(), ToolKind::Eraser);
    Bring(tip, false);
    EXPECT_EQ(current_tool_kind(), ToolKind::Lasso) << "no tip takes over what erases";

    const auto erase = [this] {
        Bring(end, true);
        EXPECT_EQ(current_tool_kind(), ToolKind::Eraser);
        Bring(end, true, false);
    };
    erase();
    new_tool(ToolKind::Brush);
    Bring(tip, false);
    EXPECT_EQ(current_tool_kind(), ToolKind::Brush);
    erase();
    set_selected_color_rgb(0x0000FF);
    erase();
    Bring(tip, false);
    EXPECT_EQ(current_tool_kind(), ToolKind::Brush);
    EXPECT_EQ(current_colors().selected->rgb, 0x0000FFu);
}

// Quiet moments, in which the program looks for pens, are rare.
TEST_F(PensOverDocument, AToolThatIsChosenWhenTheEraserEndHasJustLeftIsForTheTip)
{
    constexpr uint32_t tip = 97, end = 98;
    ASSERT_TRUE(ReloadCommandTables());
    Bring(tip, false);
    new_tool(ToolKind::Brush);
    Bring(end, true);
    Bring(end, true, false, Follow::NotYet);
    EventRecord key = {};
    key.what = keyDown;
    key.message = 'k';
    document_key_down(key);
    Bring(tip, false);
    EXPECT_EQ(current_tool_kind(), ToolKind::PaintBucket);
    Bring(end, true);
    EXPECT_EQ(current_tool_kind(), ToolKind::Eraser);
    Bring(end, true, false);
    new_tool(ToolKind::Brush);
}

TEST_F(PensOverDocument, ErasingBringsBackNoFormerColour)
{
    constexpr uint32_t tip = 95, end = 96;
    for (const uint32_t colour : {0x123456u, 0xFF0000u}) {
        Bring(tip, false);
        new_tool(ToolKind::Brush);
        set_selected_color_rgb(colour);
        Bring(end, true);
        EXPECT_EQ(current_tool_kind(), ToolKind::Eraser);
        EXPECT_EQ(current_colors().selected->rgb, colour);
        Bring(end, true, false);
        EXPECT_EQ(current_colors().selected->rgb, colour);
    }
    new_tool(ToolKind::Brush);
}

TEST_F(PensOverDocument, EachStrokeHasTheToolOfItsPenThoughTheProgramWasBusy)
{
    constexpr uint32_t tip = 81, end = 82;
    Bring(tip, false);
    new_tool(ToolKind::Brush);
    Bring(end, true);
    Bring(tip, false);
    uint32_t time = uint32_t(clock_milliseconds());
    const auto stroke = [&](uint32_t pen, int16_t v) {
        for (int i = 0; i <= 10; ++i) {
            const POINT place = OnScreen(int16_t(100 + 20 * i), v);
            PenSample sample;
            sample.device = PenDevice::Pen;
            sample.pen = pen;
            sample.eraser = pen == end;
            sample.near = true;
            sample.down = i < 10;
            sample.buttons = sample.down;
            sample.x = place.x;
            sample.y = place.y;
            sample.time = time += 5;
            screen.Pen(sample);
        }
    };
    stroke(end, 100);
    stroke(tip, 150);
    while (latest_pen_sample().time != time) // all of it has come before the program looks
        fetch_screen_input();
    screen.RunUntilIdle();
    EXPECT_EQ(Pixel(200, 100), 0xFFFFFFu) << "erased";
    EXPECT_NE(Pixel(200, 150), 0xFFFFFFu) << "painted";
    EXPECT_EQ(current_tool_kind(), ToolKind::Brush);
}

// The press itself changes the tool, and the one before goes while the pen erases.
TEST_F(PensOverDocument, TheFirstRubTakesLiquidInkAway)
{
    constexpr uint32_t tip = 101, end = 102;
    Bring(tip, false);
    new_tool(ToolKind::Brush);
    BrushVariant ink = PlainBrush();
    ink.dab_type = DabType::LiquidInkAirbrush;
    ink.liquid_ink_type = LiquidInkType::InkPlusColor;
    Use(ink);
    Drag({150, 100}, {150, 400});
    ASSERT_EQ(document->current_layer->type, CruiserType::LiquidInk);

    PenSample rub;
    const POINT place = OnScreen(200, 100);
    rub.device = PenDevice::Pen;
    rub.pen = end;
    rub.eraser = rub.near = rub.down = true;
    rub.buttons = 1;
    rub.x = place.x;
    rub.y = place.y;
    rub.time = uint32_t(clock_milliseconds());
    screen.Pen(rub);
    screen.RunUntilIdle();
    EXPECT_EQ(current_tool_kind(), ToolKind::Eraser);
    Tools::ToolHolder::Instance().FreeRetiredTools(); // as the event loop does
    EXPECT_EQ(current_variant().dab_type, DabType::LiquidInkCamelHair);
    rub.down = false;
    rub.buttons = 0;
    screen.Pen(rub);
    screen.RunUntilIdle();
    EXPECT_EQ(current_variant().dab_type, DabType::LiquidInkAirbrush) << "the painter's own";
    Bring(end, true, false);
    new_tool(ToolKind::Brush);
}
