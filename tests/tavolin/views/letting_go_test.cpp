#include "tests/tavolin/views/document_window_fixture.h"

#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/selection.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/document_input.h"
#include "tavolin/views/navigator.h"
#include "tavolin/views/space_bar.h"

namespace
{

// Something comes between while the button is down.
struct LettingGo : DocumentOnScreen {
    LettingGo() : below(new_document(300, 600, "", 0xFFFFFFFF, false))
    {
        EXPECT_TRUE(open_document_window(below));
        set_current_picture(document);
        screen.RunUntilIdle();
    }
    ~LettingGo() override
    {
        new_tool(ToolKind::Brush);
        if (grid_is_shown())
            toggle_grid();
    }

    void PressAndMove()
    {
        const POINT from = OnScreen(100, 100), to = OnScreen(200, 180);
        screen.MoveMouse(from.x, from.y);
        screen.PressButton(VK_LBUTTON);
        screen.MoveMouse((from.x + to.x) / 2, (from.y + to.y) / 2);
        screen.MoveMouse(to.x, to.y);
        screen.RunUntilIdle();
    }

    void MoveOnAndRelease()
    {
        screen.MoveMouse(400, 300);
        screen.RunUntilIdle();
        screen.MoveMouse(500, 350);
        screen.ReleaseButton(VK_LBUTTON);
        screen.MoveMouse(450, 300);
        screen.RunUntilIdle();
    }

    canvas* const below;
};

} // namespace

TEST_F(LettingGo, AnyToolSurvivesItsDocumentAndUndo)
{
    using enum ToolKind;
    for (const ToolKind kind : {Brush,
                                Hand,
                                Magnifier,
                                RotatePage,
                                MagicWand,
                                PaintBucket,
                                RectangularSelection,
                                Lasso,
                                PolygonSelection,
                                PathAdjuster,
                                ShapePen,
                                QuickCurve,
                                ShapeRectangle,
                                ShapeOval,
                                ShapeSelection,
                                ConvertPoint,
                                Text,
                                Crop,
                                PerspectiveGrid,
                                Eraser,
                                RubberStamp}) {
        SCOPED_TRACE(int(kind));
        canvas* const closing = new_document(300, 600, "", 0xFFFFFFFF, false);
        ASSERT_TRUE(open_document_window(closing));
        screen.RunUntilIdle();
        new_tool(kind);
        ASSERT_EQ(current_tool_kind(), kind);

        PressAndMove();
        ExecuteCommandByKey("MenuEdit|Undo");
        MoveOnAndRelease();

        PressAndMove();
        ASSERT_TRUE(close_document(closing, false));
        MoveOnAndRelease();
        EXPECT_NE(current_document(), closing);
    }
    EXPECT_EQ(Pixel(300, 150), 0xFFFFFFu) << "nothing went on in another document";
}

TEST_F(LettingGo, WhoComesBackToADocumentFindsItsSelectionAndLayer)
{
    AddLayer();
    const cruiser* const chosen = document->current_layer;
    make_rectangle_selection(document, {20, 20, 60, 60}, SelectionMode::Replace);
    for (const ToolKind kind : {ToolKind::MagicWand, ToolKind::Crop}) {
        set_current_picture(below);
        new_tool(kind);
        set_current_picture(document);
        EXPECT_TRUE(document->selection_active) << int(kind);
        EXPECT_EQ(document->current_layer, chosen) << int(kind);
    }
}

TEST_F(LettingGo, AnEmptyTextGoesWhenAnotherDocumentCameBetween)
{
    new_tool(ToolKind::Text);
    ASSERT_TRUE(add_text_layer(*document, {100 << 16, 100 << 16}));
    set_current_picture(below);
    new_tool(ToolKind::Brush);
    set_current_picture(document);
    EXPECT_EQ(document->current_layer, nullptr);
    EXPECT_TRUE(list_is_empty(&document->members));
}

TEST_F(LettingGo, APolygonStaysWhileThePageIsPushed)
{
    ShowWindow(below->window->native, SW_HIDE); // it would take the clicks
    new_tool(ToolKind::PolygonSelection);
    const auto click = [this](int16_t h, int16_t v) {
        const POINT place = OnScreen(h, v);
        screen.Advance(1000);
        screen.Click(place.x, place.y);
        screen.RunUntilIdle();
    };
    click(100, 100);
    click(300, 100);
    screen.PressKey(VK_SPACE);
    screen.RunUntilIdle();
    follow_space_bar();
    EXPECT_EQ(current_tool_kind(), ToolKind::Hand);
    screen.MoveMouse(1, 1); // beside the picture
    screen.ReleaseKey(VK_SPACE);
    screen.RunUntilIdle();
    end_hand_of_space_bar();
    EXPECT_EQ(current_tool_kind(), ToolKind::PolygonSelection);
    click(300, 200);
    click(100, 100);
    EXPECT_TRUE(point_in_selection(document, {120, 250}));
}

TEST_F(LettingGo, AStrokeEndsWhereAnotherProgramTakesTheMouse)
{
    PressAndMove();
    ASSERT_TRUE(is_document_busy());
    screen.Activate(false);
    screen.RunUntilIdle();
    EXPECT_FALSE(is_document_busy());
    EXPECT_NE(Pixel(190, 172), 0xFFFFFFu);
    screen.MoveMouse(1, 1);
    screen.ReleaseButton(VK_LBUTTON);
    screen.Activate(true);
    MoveOnAndRelease();
    EXPECT_EQ(document->history.undo.size(), 1u);
    undo_last(true);
    EXPECT_EQ(Pixel(190, 172), 0xFFFFFFu);
}

TEST_F(LettingGo, ADropperFollowsNoPointerWithoutAButton)
{
    new_tool(ToolKind::Dropper);
    PressAndMove();
    ASSERT_TRUE(is_document_busy());
    ExecuteCommandByKey("Toolbox|Brush");
    screen.MoveMouse(1, 1); // beside the picture
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_FALSE(is_document_busy());
}

TEST_F(LettingGo, TheNavigatorClosesWithoutTheMouse)
{
    const auto escape = [] {
        EventRecord key = {};
        key.what = keyDown;
        key.message = kEscapeCharacter;
        document_key_down(key);
    };
    const auto other_program = [this] {
        screen.Activate(false);
        screen.Activate(true);
        screen.RunUntilIdle();
    };
    const auto question = [] {
        const ModalMenuBar menus;
        ReleaseCapture();
    };
    for (const std::function<void()>& comes :
         {std::function<void()>(escape), std::function<void()>(other_program), std::function<void()>(question)}) {
        show_navigator();
        ASSERT_TRUE(menu_bar_is_modal());
        comes();
        EXPECT_FALSE(menu_bar_is_modal());
        EXPECT_FALSE(close_navigator());
    }
}
