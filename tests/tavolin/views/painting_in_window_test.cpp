#include "platform/screen/answers.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "platform/windows/menu_bar.h"
#include "platform/windows/messages.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/selection/feathering.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/brush_ghost.h"
#include "tavolin/views/document_input.h"
#include "tavolin/views/tools/stroke_path.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <algorithm>
#include <filesystem>
#include <numbers>
#include <unistd.h>

using PaintingInWindow = DocumentOnScreen;

TEST_F(PaintingInWindow, ShowsTheStrokeWhereTheMouseWent)
{
    Drag({150, 100}, {150, 500});
    EXPECT_EQ(Pixel(300, 150), 0u);
    EXPECT_EQ(Pixel(300, 200), 0xFFFFFFu);
    EXPECT_EQ(Shown(300, 150), 0u);
    EXPECT_EQ(Shown(300, 200), 0xFFFFFFu);
}

TEST_F(PaintingInWindow, EndsTheStrokeBeforeACommandRuns)
{
    const POINT from = OnScreen(100, 150), to = OnScreen(500, 150);
    screen.MoveMouse(from.x, from.y);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse(to.x, to.y);
    screen.RunUntilIdle();
    EXPECT_EQ(Pixel(300, 150), 0u);

    EXPECT_TRUE(ExecuteCommandByKey("MenuEdit|Undo"));
    screen.MoveMouse(from.x, from.y + 50);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_EQ(Pixel(300, 150), 0xFFFFFFu);
    EXPECT_EQ(Pixel(300, 175), 0xFFFFFFu);
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(PaintingInWindow, KeysWaitUntilTheHandIsDone)
{
    make_rectangle_selection(document, {0, 0, 300, 600}, SelectionMode::Replace);
    ASSERT_TRUE(document->path_mode);
    const POINT from = OnScreen(100, 150), to = OnScreen(500, 150);
    screen.MoveMouse(from.x, from.y);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse((from.x + to.x) / 2, from.y);
    screen.RunUntilIdle();
    EventRecord paint_anywhere = {};
    paint_anywhere.what = keyDown;
    paint_anywhere.message = 18 << 8 | '!'; // Shift and 1
    paint_anywhere.modifiers = shiftKey;
    MainDispatcher::Instance().DispatchEvent(paint_anywhere, nullptr);
    EXPECT_TRUE(document->path_mode);

    screen.MoveMouse(to.x, to.y);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_EQ(Pixel(480, 150), 0u);
    EventRecord kept = {};
    ASSERT_TRUE(GetNextEvent(keyDownMask, &kept)) << "before the next stroke begins";
    MainDispatcher::Instance().DispatchEvent(kept, nullptr);
    EXPECT_FALSE(document->path_mode);
}

TEST_F(PaintingInWindow, ExplainsAStrokeBesideTheSelectionWhateverMadeThat)
{
    const std::filesystem::path file = std::filesystem::temp_directory_path() / ("alert_" + std::to_string(getpid()));
    CreateResFileW(file.wstring());
    const int16_t resources = OpenResFileW(file.wstring(), kChangeResources);
    const uint8_t no_name[1] = {0};
    AddResource(NewHandle(16), 'ALRT', 29, no_name);
    set_alerts_silenced(false);
    for (const bool is_soft : {false, true}) {
        make_rectangle_selection(document, {20, 20, 80, 80}, SelectionMode::Replace);
        if (is_soft)
            feather_selection(document, 4 << 16);
        queue_answer(Question::Alert, {1, {}});
        Drag({50, 50}, {60, 60});
        EXPECT_TRUE(has_queued_answer(Question::Alert)) << "within it";
        Drag({200, 300}, {200, 400});
        EXPECT_FALSE(has_queued_answer(Question::Alert)) << is_soft;
    }
    make_rectangle_selection(document, document->Whole(), SelectionMode::Replace);
    make_rectangle_selection(document, {20, 20, 120, 120}, SelectionMode::Subtract);
    queue_answer(Question::Alert, {1, {}});
    Drag({60, 60}, {70, 70});
    EXPECT_FALSE(has_queued_answer(Question::Alert)) << "in a hole";
    set_alerts_silenced(true);
    CloseResFile(resources);
    std::filesystem::remove(file);
}

// Alt and a letter: the menu takes the release.
TEST_F(PaintingInWindow, EndsTheStrokeBeforeAMenuOpens)
{
    struct Bar : MenuBar {
        int Height(int) override { return 20; }
        void Draw(HDC, const RECT&) override {}
        void Press(POINT) override {}
        bool OpenByKey(wchar_t) override { return false; }
    } bar;
    WindowClass frames;
    frames.name = L"frame with menus";
    frames.procedure = DefWindowProc;
    RegisterClass(frames);
    const HWND frame = CreateWindowExW(0, frames.name.c_str(), L"", WS_POPUP | WS_VISIBLE, 0, 700, 400, 60, nullptr, 0,
                                       nullptr, nullptr);
    set_menu_bar(frame, &bar);
    const POINT from = OnScreen(100, 150), to = OnScreen(300, 150);
    screen.MoveMouse(from.x, from.y);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse(to.x, to.y);
    screen.RunUntilIdle();
    ASSERT_TRUE(is_document_busy());

    queue_answer(Question::PopUpMenu, {});
    EventRecord press = {};
    press.what = mouseDown;
    press.where = {710, 10};
    MainDispatcher::Instance().DispatchEvent(press, nullptr);
    EXPECT_FALSE(has_queued_answer(Question::PopUpMenu));
    EXPECT_FALSE(is_document_busy());
    screen.MoveMouse(to.x, to.y + 100);
    screen.RunUntilIdle();
    EXPECT_EQ(Pixel(200, 150), 0u);
    EXPECT_EQ(Pixel(300, 200), 0xFFFFFFu);
    DestroyWindow(frame);
}

TEST_F(PaintingInWindow, WaitsWhileADialogHasTheProgram)
{
    {
        const ModalMenuBar dialog;
        Drag({150, 100}, {150, 500});
    }
    EXPECT_EQ(Pixel(300, 150), 0xFFFFFFu);
    Drag({150, 100}, {150, 500});
    EXPECT_EQ(Pixel(300, 150), 0u);
}

TEST_F(PaintingInWindow, ShowsABrushThatChangesBelowARestingMouse)
{
    brush_ghost_enabled() = true;
    const POINT place = OnScreen(300, 150);
    screen.MoveMouse(place.x, place.y);
    screen.RunUntilIdle();
    const auto outline_is_shown = [&] {
        for (int x = 1; x < 100; ++x)
            if ((screen.Pixel(place.x + x, place.y) & 0xFFFFFF) != 0xFFFFFF)
                return true;
        return false;
    };
    ASSERT_TRUE(outline_is_shown());
    invalidate_brush_ghost();
    screen.RunUntilIdle();
    EXPECT_FALSE(outline_is_shown());
    screen.Advance(1);
    screen.RunUntilIdle();
    EXPECT_TRUE(outline_is_shown());
}

TEST_F(PaintingInWindow, ShowsFixedAnglesAndRakesAsATurnedViewShowsTheirPaint)
{
    Feature::Instance().Remove("DisableBrushGhost"); // which the small edition has
    brush_ghost_enabled() = true;
    set_main_and_additional_colors(0xFFFFFF, 0xFFFFFF);
    const POINT place = OnScreen(300, 150);
    const auto reach = [&](int across, int down) { // of the outline, from the pointer
        int last = 0;
        for (int i = 1; i < 80; ++i)
            if ((screen.Pixel(place.x + i * across, place.y + i * down) & 0xFFFFFF) != 0xFFFFFF)
                last = i;
        return last;
    };
    BrushVariant nib = PlainBrush();
    nib.radius = 30;
    nib.thinness = 0.2f;
    nib.profile = DabProfile::Trapezoid;
    Use(nib);
    screen.MoveMouse(place.x, place.y);
    for (const bool enhanced : {true, false}) {
        enhanced_brush_ghost() = enhanced;
        for (const bool upright : {false, true}) {
            set_view_rotation(Area(), upright ? std::numbers::pi / 2 : 0);
            screen.RunUntilIdle();
            screen.Advance(1000);
            screen.RunUntilIdle();
            EXPECT_NEAR(reach(1, 0), upright ? 6 : 30, 4) << enhanced;
            EXPECT_NEAR(reach(0, 1), upright ? 30 : 6, 4) << enhanced;
        }
    }
    enhanced_brush_ghost() = true;

    BrushVariant rake = PlainBrush();
    rake.radius = 4;
    rake.stroke_type = StrokeType::Rake;
    rake.njitter = 8;
    rake.bristle_scale = 6;
    rake.contact_angle = 2;
    Use(rake);
    screen.MoveMouse(place.x - 100, place.y);
    screen.PressButton(VK_LBUTTON);
    for (int i = 9; i >= 0; --i)
        screen.MoveMouse(place.x - 10 * i, place.y);
    screen.RunUntilIdle();
    EXPECT_GT(reach(0, 1), 2 * reach(1, 0)) << "across its way";
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
}

TEST_F(PaintingInWindow, WetWashesDryWhereTheyWouldHideAStroke)
{
    const auto use = [&](PaintMethod method, uint32_t colour, float radius = PlainBrush().radius) {
        BrushVariant brush = PlainBrush();
        brush.pen_type = method;
        brush.radius = radius;
        Use(brush);
        set_main_and_additional_colors(colour, 0xFFFFFF);
    };
    use(PaintMethod::GrainDigitalWetSubtractive, 0x2040A0);
    Drag({150, 200}, {150, 400});
    const uint32_t wash = Shown(300, 150);
    use(PaintMethod::Opacity, 0x101010);
    Drag({100, 220}, {200, 220}); // shows anyway
    use(PaintMethod::Opacity, 0xFFFFFF);
    Drag({50, 300}, {50, 400}); // beside it
    ASSERT_TRUE(has_wet_paint(*document));

    make_rectangle_selection(document, {0, 0, 600, 100}, SelectionMode::Replace);
    Drag({50, 300}, {250, 300}); // paints only left of the wash
    EXPECT_EQ(Shown(300, 150), wash);
    EXPECT_TRUE(has_wet_paint(*document));
    clear_selection(document);

    Drag({50, 300}, {250, 300}); // begins on dry ground
    EXPECT_EQ(Shown(300, 150), 0xFFFFFFu);
    EXPECT_FALSE(has_wet_paint(*document));
    undo_last(false);
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(300, 150), wash);
    EXPECT_TRUE(has_wet_paint(*document));

    Drag({150, 300}, {150, 300}); // one dab
    EXPECT_EQ(Shown(300, 150), 0xFFFFFFu);
    undo_last(false);
    EXPECT_TRUE(has_wet_paint(*document));
    redo_last();
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(300, 150), 0xFFFFFFu);
    EXPECT_FALSE(has_wet_paint(*document));

    use(PaintMethod::GrainDigitalWetSubtractive, 0x2040A0, 2); // a line, and a quick hand with a wide brush
    Drag({120, 500}, {240, 500});
    ASSERT_TRUE(has_wet_paint(*document));
    use(PaintMethod::Opacity, 0xFFFFFF, 40);
    Drag({180, 430}, {180, 630}, 2);
    EXPECT_EQ(Shown(500, 180), 0xFFFFFFu);
}

// A question that the press brings up takes the release.
TEST_F(PaintingInWindow, EndsAStrokeWhoseReleaseWasTaken)
{
    const Point place = document->PictureToWindowPoint({150, 300});
    SendMessage(document->window->native, WM_LBUTTONDOWN, MK_LBUTTON, LPARAM(place.v << 16 | place.h));
    EXPECT_FALSE(is_document_busy());
    EXPECT_NE(Pixel(300, 150), 0xFFFFFFu);
}

// A stroke without a way is a single dab, and what builds up needs many.
TEST_F(PaintingInWindow, ErasesAsMuchByATapAsByALine)
{
    fill_picture_rect(document, document->Whole(), 0x000000, true, false);
    BrushVariant eraser = PlainEraser();
    eraser.profile = DabProfile::Trapezoid;
    eraser.opacity = 0.1f;
    eraser.opacity_animator = ExpressionSource::Pressure;
    Use(eraser);
    const auto draw = [this](int16_t v, int length) { // a pen that comes down lightly
        const POINT place = OnScreen(200, v);
        PenSample sample = {.y = double(place.y), .values = PEN_PRESSURE, .pen = 93, .device = PenDevice::Pen};
        sample.near = true;
        for (int i = 0; i <= 20; ++i) {
            sample.time += 8;
            sample.x = place.x + length * i / 20.0;
            sample.pressure = i == 0 ? 0.05f : 1;
            sample.down = i < 20;
            screen.Pen(sample);
        }
        screen.RunUntilIdle();
    };
    draw(50, 200);
    draw(120, 0);
    draw(190, int(eraser.radius)); // and not twice as much by a short one
    // Where a line does as much as on the mean.
    const int line = int(Pixel(300, int16_t(50 + 0.6 * eraser.radius)) & 0xFF);
    EXPECT_GT(line, 0x40);
    EXPECT_GT(int(Pixel(200, 120) & 0xFF), line - 0x10);
    EXPECT_NEAR(int(Pixel(int(200 + eraser.radius / 2), 190) & 0xFF), line, 0x10);
    for (int from_place = 0; from_place < 2 * eraser.radius; ++from_place)
        EXPECT_NEAR(int(Pixel(200 + from_place, 120) & 0xFF), int(Pixel(200 - from_place, 120) & 0xFF), 0x10)
            << from_place;
}

TEST_F(PaintingInWindow, EndsATapFarBesideATinyView)
{
    BrushVariant pencil = PlainBrush();
    pencil.pen_type = PaintMethod::GrainPenSubtractive;
    ASSERT_TRUE(paints_with_dry_stick(pencil));
    Use(pencil);
    set_view_scale(smallest_zoom, Area());
    const POINT picture = OnScreen(0, 0);
    for (const int32_t h : {0, 1000}) { // where 16 bits don't count that many pixels
        ASSERT_GT(std::abs(h - picture.x), 400);
        screen.Click(h, picture.y);
        screen.RunUntilIdle();
    }
    EXPECT_FALSE(stroke_goes_on());
}

TEST_F(PaintingInWindow, DrawsALineHeldByShiftToItsEnd)
{
    current_variant().damping = 0;
    const auto sample = [](int h, int v) { return BrushSavePnt{.x = h << 16, .y = v << 16}; };
    Tools::StrokePath path;
    const BrushSavePnt first = path.Begin(*document, sample(100, 100), true);
    path.Add(*document, sample(103, 102), [](const BrushSavePnt&) { FAIL() << "it has no direction yet"; });
    EXPECT_FALSE(path.Last(*document));
    path.Add(*document, sample(200, 110), [](const BrushSavePnt&) {});
    const std::optional<BrushSavePnt> last = path.Last(*document);
    ASSERT_TRUE(last);
    EXPECT_NEAR(last->y, first.y, 1);
    EXPECT_NEAR(last->x - first.x, 100 << 16, 0x1000);
}

TEST_F(PaintingInWindow, EndsWhereThePenIsLiftedHoweverItIsDamped)
{
    constexpr int start = 100, end = 580, samples = 6;
    for (const float damping : {0.0f, 0.2f, 0.8f, 1.0f})
        for (const int curve_points : {0, 3}) {
            current_variant().damping = damping;
            current_variant().ncubicintermediates = curve_points;
            Tools::StrokePath path;
            path.Begin(*document, {.x = start << 16, .y = 50 << 16}, false);
            const Fixed origin = path.Last(*document)->x;
            std::vector<Fixed> places = {origin};
            const auto take = [&](const BrushSavePnt& point) { places.push_back(point.x); };
            for (int i = 1; i <= samples; ++i)
                path.Add(*document, {.x = (start + (end - start) * i / samples) << 16, .y = 50 << 16, .time = i}, take);
            path.CatchUp(*document, take);
            take(*path.Last(*document));
            EXPECT_NEAR(places.back() - origin, (end - start) << 16, 2) << damping;
            EXPECT_TRUE(std::ranges::is_sorted(places)) << damping << ' ' << curve_points;
            EXPECT_LT(places.size(), 250u);
        }
}

// They stay behind a second time.
TEST_F(PaintingInWindow, DampedHairsComeToWhereThePenIsLifted)
{
    BrushVariant brush = PlainBrush();
    brush.radius = 10;
    brush.oil_load = 1;
    int16_t v = 50;
    for (const auto& [type, boost] : {std::pair(DabType::CamelHair, 0.0f), {DabType::BlendCamelHair, 0.6f}})
        for (const float damping : {0.2f, 0.8f, 0.95f}) {
            brush.dab_type = type;
            brush.boost = boost;
            brush.damping = damping;
            Use(brush);
            Drag({v, 100}, {v, 500});
            int last = 0;
            for (int h = 0; h < 600; ++h)
                if (Pixel(h, v) != 0xFFFFFF)
                    last = h;
            EXPECT_NEAR(last, 510, 5) << boost << ' ' << damping;
            v += 40;
        }
}

TEST_F(PaintingInWindow, KeepsTheFirmMiddleOfAFlickThatIsRoundedIntoACurve)
{
    current_variant().ncubicintermediates = 3;
    const auto sample = [](int place, Fixed pressure) {
        return BrushSavePnt{.x = (100 + place) << 16, .y = 100 << 16, .pressure = pressure};
    };
    Tools::StrokePath path;
    path.Begin(*document, sample(0, 0x1000), false);
    Fixed firmest = 0;
    for (const auto& [place, pressure] : {std::pair(20, 0xF000), std::pair(40, 0x1000)})
        path.Add(*document, sample(place, pressure),
                 [&](const BrushSavePnt& point) { firmest = std::max(firmest, point.pressure); });
    EXPECT_GT(firmest, 0xA000);
}
