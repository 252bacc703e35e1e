#include "tests/tavolin/views/document_window_fixture.h"

#include "platform/screen/answers.h"
#include "platform/windows/messages.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/materials/tracing_paper.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/document_buttons.h"
#include "tavolin/views/window_placing.h"

struct DocumentControls : DocumentOnScreen {
    // The window's own child there, from its right or lower edge when it is below 0.
    POINT InWindow(int x, int y)
    {
        RECT client;
        GetClientRect(document->window->native, &client);
        POINT point = {x < 0 ? client.right + x : x, y < 0 ? client.bottom + y : y};
        ClientToScreen(document->window->native, &point);
        return point;
    }

    canvas* OpenSmallWindowInFront()
    {
        canvas* const front = create_document_picture({.width = 40, .height = 30, .name = {}}, L"Front");
        EXPECT_TRUE(open_document_window(front));
        ShowWindow(front->window->native, SW_RESTORE);
        MoveWindow(front->window->native, 700, 500, 200, 150, true);
        screen.RunUntilIdle();
        return front;
    }
};

TEST_F(DocumentControls, APressThatStaysOpensTheMenuOfAButton)
{
    const DataBinding::DataSource<int16_t> opacity("tracing-paper-opacity", 0);
    const POINT tracing_paper = InWindow(-7, 7);
    set_tracing_paper_opacity(0.5f);
    queue_answer(Question::PopUpMenu, {3, {}});
    screen.MoveMouse(tracing_paper.x, tracing_paper.y);
    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_FLOAT_EQ(get_tracing_paper_opacity(), 0.5f);
    screen.Advance(GetDoubleClickTime());
    screen.RunUntilIdle();
    EXPECT_FLOAT_EQ(get_tracing_paper_opacity(), 0.7f);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
}

TEST_F(DocumentControls, APlaceBelongsToTheUppermostWindowThere)
{
    canvas* const covered[] = {OpenSmallWindowInFront(), OpenSmallWindowInFront()};
    canvas* const beside = OpenSmallWindowInFront();
    MoveWindow(beside->window->native, 100, 100, 200, 150, true);
    for (canvas* const upper : covered) {
        SelectWindow(upper->window);
        SelectWindow(beside->window);
        EXPECT_EQ(document_at_point({600, 800}), upper);
    }
}

TEST_F(DocumentControls, TracingPaperLooksOnOnlyOverAPictureThatHasASource)
{
    const DocumentButton& tracing_paper = buttons_beside_picture().front();
    tracing_paper_on() = true; // of another picture
    EXPECT_EQ(tracing_paper.state(*document), 0);
    tracing_paper.click();
    EXPECT_TRUE(std::exchange(tracing_paper_on(), false));
}

TEST_F(DocumentControls, TellWhatTheyAreForWhileThePointerRests)
{
    constexpr uint32_t rest = 200;
    const POINT tracing_paper = InWindow(-7, 7), picture = OnScreen(100, 100);
    const auto rest_at = [&](POINT place) {
        screen.MoveMouse(place.x, place.y);
        screen.RunUntilIdle();
        screen.Advance(rest);
        screen.RunUntilIdle();
        return transient_popup();
    };
    const WindowPtr tip = rest_at(tracing_paper);
    ASSERT_TRUE(tip);
    EXPECT_EQ(rest_at(tracing_paper), tip);
    EXPECT_FALSE(rest_at(picture));

    set_popup_option(false);
    EXPECT_FALSE(rest_at(tracing_paper));
    set_popup_option(true);
}

TEST_F(DocumentControls, ATypedZoomCountsWhenThePainterGoesOn)
{
    const POINT percentage = InWindow(200, -7);
    screen.Click(percentage.x, percentage.y);
    screen.TypeText(L"200");
    const POINT picture = OnScreen(300, 150);
    screen.Click(picture.x, picture.y);
    screen.RunUntilIdle();
    EXPECT_EQ(View().zoom, 2 * 0x10000);

    screen.Click(percentage.x, percentage.y);
    screen.TypeText(L"66,7");
    screen.TypeKey(VK_RETURN);
    screen.RunUntilIdle();
    EXPECT_EQ(View().zoom, Fixed(0.667 * 0x10000 + 0.5));
    EXPECT_EQ(GetFocus(), document->window->native) << "keys work for the picture again";
}

TEST_F(DocumentControls, AnOpenedPaintingHasNoChanges)
{
    canvas* const opened = create_document_picture({.width = 40, .height = 30, .name = {}}, L"Opened");
    set_current_layer(opened, nullptr); // as readers do at the end
    ASSERT_TRUE(opened->modified);
    ASSERT_TRUE(open_document_window(opened));
    screen.RunUntilIdle();
    EXPECT_FALSE(opened->modified);
}

TEST(DocumentWindowBounds, HoldThePictureOrAPartThatFits)
{
    constexpr Rect room = {50, 20, 850, 1120};
    struct Case {
        int width, height, shown_width, shown_height;
    };
    const int bar = scroll_bar_width();
    for (const Case& example : {Case{600, 400, 600 + bar, 400 + bar}, Case{4000, 3000, 1000 + bar, 750 + bar},
                                Case{10, 10, 100, 100}, Case{16382, 16382, 696 + bar, 696 + bar}}) {
        const Rect bounds = window_bounds_for_picture(example.width, example.height, room);
        EXPECT_EQ(bounds.right - bounds.left, example.shown_width) << example.width;
        EXPECT_EQ(bounds.bottom - bounds.top, example.shown_height) << example.width;
        EXPECT_EQ(bounds.left, room.left);
    }
}

TEST_F(DocumentControls, AColourIsPickedFromADocumentThatStaysInTheBack)
{
    new_tool(ToolKind::Brush);
    canvas* const front = OpenSmallWindowInFront();
    ASSERT_EQ(current_document(), front);

    const POINT place = OnScreen(100, 100);
    screen.PressKey(VK_MENU);
    screen.Click(place.x, place.y);
    screen.ReleaseKey(VK_MENU);
    screen.RunUntilIdle();
    EXPECT_EQ(current_document(), front);
    EXPECT_EQ(current_colors().main.rgb, 0xFFFFFFu);
}

TEST_F(DocumentControls, TheDropperPicksAColourAlsoAfterCloning)
{
    Feature::Instance().Remove("Single-Color-Picker");
    BrushVariant cloner = PlainBrush();
    cloner.pen_type = PaintMethod::CloneOpacity;
    Use(cloner);
    fill_picture_rect(document, document->Whole(), 0x3060C0, true, false);
    new_tool(ToolKind::Dropper);
    const POINT place = OnScreen(100, 100);
    screen.Click(place.x, place.y);
    screen.RunUntilIdle();
    EXPECT_EQ(current_colors().main.rgb, 0x3060C0u);
}

// At every stroke, until it is closed.
TEST_F(DocumentControls, SeveralColoursComeFromTheDocumentThatTheyArePickedIn)
{
    Feature::Instance().Remove("Single-Color-Picker");
    new_tool(ToolKind::Brush);
    fill_picture_rect(document, document->Whole(), 0xFF0000, true, false);
    canvas* const front = OpenSmallWindowInFront();
    BrushVariant brush = PlainBrush();
    brush.behavior_flags |= BehaviorFlags::TwoDimensionalWell | BehaviorFlags::MultiColorBrush;
    brush.resat = 0;
    Use(brush);

    const POINT place = OnScreen(100, 100);
    screen.PressKey(VK_MENU);
    screen.Click(place.x, place.y);
    screen.ReleaseKey(VK_MENU);
    screen.RunUntilIdle();
    ASSERT_EQ(current_document(), front);
    const auto painted = [front] {
        fill_picture_rect(front, front->Whole(), 0x0000FF, true, false);
        EXPECT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
        Stroke({At(10, 15), At(30, 15)});
        return Pixels(*front)[15 * 40 + 20];
    };
    EXPECT_EQ(painted(), 0xFF0000u);
    ASSERT_TRUE(close_document(document, false));
    EXPECT_EQ(painted(), 0x0000FFu);
}

TEST_F(DocumentControls, BringTheirDocumentToTheFrontAlsoWhileColoursArePicked)
{
    OpenSmallWindowInFront();
    new_tool(ToolKind::Dropper);
    const auto answer_at = [&](POINT place) {
        screen.MoveMouse(place.x, place.y);
        screen.RunUntilIdle();
        return SendMessage(WindowFromPoint(place), WM_MOUSEACTIVATE, 0, LPARAM(pack_words(HTCLIENT, WM_LBUTTONDOWN)));
    };
    EXPECT_EQ(answer_at(InWindow(-7, 7)), MA_ACTIVATE);
    EXPECT_EQ(answer_at(OnScreen(100, 100)), MA_NOACTIVATEANDEAT);
}

TEST_F(DocumentControls, TheCloseButtonOfAWindowClosesItsDocument)
{
    canvas* const front = OpenSmallWindowInFront();
    RECT frame;
    GetWindowRect(front->window->native, &frame);
    screen.Click(frame.right - 12, frame.top + 12);
    screen.RunUntilIdle();
    EXPECT_EQ(open_documents(), std::vector{document});
}
