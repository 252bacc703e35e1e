#include "tests/tavolin/app/scratch_folder.h"
#include "tests/tavolin/painting/washes.h"
#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include "tavolin/cloning/clone_documents.h"
#include "tavolin/colour/told_profiles.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/inverting_pen.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/tonal/negative.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/interface/typing_field.h"
#include "tavolin/layers/wet/water_color_commands.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/command_request.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_mouse_event.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/window_procedures.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

#include "bristlon/shared/random.h"
#include "platform/drawing/graphics.h"
#include "platform/windows/messages.h"
#include "riplib/picture_database.h"

#include <numbers>

struct DocumentInWindow : DocumentOnScreen {
    std::vector<uint32_t> Screen()
    {
        std::vector<uint32_t> pixels;
        for (int32_t y = 0; y < 768; ++y)
            for (int32_t x = 0; x < 1024; ++x)
                pixels.push_back(screen.Pixel(x, y));
        return pixels;
    }

    // What was drawn piece by piece looks like what is drawn at once.
    void ExpectCleanPicture(const char* after)
    {
        screen.RunUntilIdle();
        const std::vector<uint32_t> pieces = Screen();
        Area().Invalidate();
        screen.RunUntilIdle();
        EXPECT_TRUE(pieces == Screen()) << after;
    }
};

TEST_F(DocumentInWindow, ShowsTheSameWhetherDrawnWholeOrInPieces)
{
    Drag({50, 50}, {250, 550});
    ExpectCleanPicture("painting");
    set_view_scale(3 * 0x10000, Area());
    ExpectCleanPicture("enlarging");
    scroll_view(Area(), 37, -21);
    scroll_view(Area(), -90, 14);
    ExpectCleanPicture("scrolling");
    Drag({120, 250}, {170, 330});
    ExpectCleanPicture("painting enlarged");
    set_view_rotation(Area(), 0.5);
    scroll_view(Area(), -15, 33);
    Drag({100, 250}, {170, 330});
    ExpectCleanPicture("painting turned");
    set_view_scale(0x10000 / 3, Area());
    Drag({50, 550}, {250, 50});
    ExpectCleanPicture("painting reduced");
}

// A hand that moves a slider is not kept waiting for all pixels of a large picture; who looks at it sees them.
TEST_F(DocumentInWindow, LargePicturesAreShownInHasteAndThenAsTheyAre)
{
    canvas* const large = new_document(2500, 3300, "", 0xFFFFFF, false);
    ASSERT_TRUE(open_document_window(large));
    std::vector<uint32_t> row(3300);
    for (int v = 0; v < 2500; ++v) {
        for (size_t h = 0; h < row.size(); ++h)
            row[h] = uint32_t(v * 40503 + int(h) * 7919) * 2654435761u >> 8;
        large->pixels->pb_put(v, 0, 3300, row.data());
    }
    layer* const clear = new_layer_for_rect(large, large->bounds, 0xFFFFFFFF);
    clear->masking_on = true;
    put_layer(*clear, top_of(*large));
    for (const double turned : {0.0, 0.4}) {
        set_view_rotation(Area(), turned);
        set_view_scale(0x4000, Area());
        screen.RunUntilIdle();
        canvas_render_rect(large, nullptr);
        const std::vector<uint32_t> hasty = Screen();
        screen.Advance(300);
        screen.RunUntilIdle();
        const std::vector<uint32_t> rested = Screen();
        refine_view(Area(), large->Whole());
        EXPECT_TRUE(rested == Screen()) << turned;
        EXPECT_FALSE(rested == hasty) << turned;
    }
}

// Else letters and outlines are softer there than in files.
TEST_F(DocumentInWindow, PicturesBeginWithAWholePixelInUprightViews)
{
    const Rect content = View().content_rect;
    for (const int16_t smaller : {0, 1})
        for (const double turned : {0.0, std::numbers::pi / 2})
            for (const Fixed zoom : {0x8000, 0xC000, 0x10000, 0x30000}) {
                set_view_rotation(Area(), turned);
                set_view_scale(zoom, Area());
                Area().SetContentRect({content.top, content.left, int16_t(content.bottom - smaller), content.right});
                const TNxPoint corner = view_picture_point_to_window_fixed(View().mapping, {0, 0});
                for (const int32_t place : {corner.x, corner.y})
                    EXPECT_LE(std::abs(int16_t(place)), 2) << smaller << " " << turned << " " << zoom;
            }
}

TEST_F(DocumentInWindow, PointersMeetThePixelThatIsSeen)
{
    const uint32_t mark = 0x00204060;
    document->pixels->pb_put(100, 200, 1, &mark);
    for (const int quarters : {0, 1, 2, 3}) {
        set_view_rotation(Area(), quarters * std::numbers::pi / 2);
        Area().Invalidate();
        screen.RunUntilIdle();
        const POINT near = OnScreen(200, 100);
        int found = 0;
        for (int y = near.y - 2; y <= near.y + 2; ++y)
            for (int x = near.x - 2; x <= near.x + 2; ++x) {
                if ((screen.Pixel(x, y) & 0xFFFFFF) != mark)
                    continue;
                DocMouseEvent event;
                event.SetWindow(document->window);
                event.SetGlobalPoint({x, y});
                EXPECT_EQ(event.PicturePoint(), (Point{100, 200})) << quarters;
                ++found;
            }
        EXPECT_EQ(found, 1) << quarters;
    }
}

TEST_F(DocumentInWindow, ZoomsByANinthWithTheWheel)
{
    for (const Fixed zoom : {72817, 80907, 89896}) {
        wheel_on_current_document(0, 1);
        EXPECT_EQ(View().zoom, zoom);
    }
    wheel_on_current_document(0, 1000);
    EXPECT_EQ(View().zoom, largest_zoom);
    wheel_on_current_document(0, -1000);
    EXPECT_EQ(View().zoom, smallest_zoom);
}

TEST_F(DocumentInWindow, FindsTheNextZoomStep)
{
    struct Case {
        int from, larger, smaller; // percent
    };
    for (const Case& example :
         {Case{100, 150, 75}, Case{1600, 1600, 1200}, Case{5, 10, 5}, Case{3, 5, 3}, Case{1, 5, 1}}) {
        View().zoom = Fixed((int64_t(example.from) * 0x10000 + 50) / 100);
        const auto percent = [](Fixed zoom) { return int(int64_t(zoom + 327) * 100 >> 16); };
        EXPECT_EQ(percent(Area().NextZoomStep(true)), example.larger) << example.from;
        EXPECT_EQ(percent(Area().NextZoomStep(false)), example.smaller) << example.from;
    }
}

TEST_F(DocumentInWindow, KeepsThePointUnderThePointerWhenClickedLarger)
{
    new_tool(ToolKind::Magnifier);
    const POINT place = OnScreen(400, 100);
    screen.Click(place.x, place.y);
    screen.RunUntilIdle();
    EXPECT_EQ(View().zoom, 0x18000);
    EXPECT_NEAR(OnScreen(400, 100).x, place.x, 1);
    EXPECT_NEAR(OnScreen(400, 100).y, place.y, 1);
    new_tool(ToolKind::Brush);
}

TEST_F(DocumentInWindow, FollowsTheHand)
{
    set_view_scale(4 * 0x10000, Area());
    new_tool(ToolKind::Hand);
    const POINT before = OnScreen(300, 150);
    screen.Drag(before, {before.x + 60, before.y - 40}, 5);
    screen.RunUntilIdle();
    EXPECT_EQ(OnScreen(300, 150).x, before.x + 60);
    EXPECT_EQ(OnScreen(300, 150).y, before.y - 40);
    new_tool(ToolKind::Brush);
}

TEST_F(DocumentInWindow, WhatIsSelectedCountsAgainAfterUndoOfDeselect)
{
    ASSERT_TRUE(select_shape(document, Path().Ellipse({20, 10, 100, 50}), SelectionMode::Replace));
    const Rect bounds = document->mask_bounds;
    deselect();
    undo_last(false);
    EXPECT_TRUE(picture_has_selection(document));
    EXPECT_EQ(document->mask_bounds, bounds);
}

TEST_F(DocumentInWindow, ScrollBarsReachTheEndOfTheLargestPicture)
{
    open_document_window(new_document(100, 16000, "", 0xFFFFFF, false));
    set_view_scale(16 * 0x10000, Area());
    const DocumentViewState& view = current_document()->view_state;
    for (const int direction : {-1, 1}) {
        Area().ScrollBySteps(direction * 32767, 0);
        EXPECT_EQ(direction < 0 ? view.scroll_rect.right : view.scroll_rect.left,
                  direction < 0 ? view.scroll_range.right : 0);
    }
}

TEST_F(DocumentInWindow, MarksFarLongerThanTheWindowStayStraight)
{
    set_view_scale(largest_zoom, Area());
    set_view_rotation(Area(), 0.5);
    screen.RunUntilIdle();
    const std::vector<uint32_t> before = Screen();
    const canvas& picture = *Area().GetPicture();
    const TNxPoint middle = picture.WindowToPictureFixed({400, 500});
    const auto along = [&](int steps) { // the ends lie beyond what a point of the window can say
        return TNxPoint{middle.x + steps * 3 * 0x10000, middle.y + steps * 0x10000};
    };
    InvertingPen(picture).Line(along(-100), along(3000));
    screen.RunUntilIdle();
    const Point in_window = picture.PictureFixedToWindowPoint(along(3));
    POINT place = {in_window.h, in_window.v};
    ClientToScreen(document->window->native, &place);
    const std::vector<uint32_t> marked = Screen();
    const size_t pixel = size_t(place.y) * 1024 + size_t(place.x);
    EXPECT_TRUE(marked[pixel] != before[pixel] || marked[pixel - 1024] != before[pixel - 1024] ||
                marked[pixel + 1024] != before[pixel + 1024]);
    InvertingPen(picture).Line(along(-100), along(3000));
    screen.RunUntilIdle();
    EXPECT_TRUE(Screen() == before);
}

TEST_F(DocumentInWindow, MarksOfManyShortLinesAreAsVisibleAsThoseOfOne)
{
    const canvas& picture = *document;
    std::vector<TNxPoint> places;
    for (int16_t h = 400; h < 440; ++h)
        places.push_back(picture.WindowToPictureFixed({300, h}));
    screen.RunUntilIdle();
    const std::vector<uint32_t> before = Screen();
    InvertingPen(picture).Lines(places);
    screen.RunUntilIdle();
    EXPECT_FALSE(Screen() == before);
    InvertingPen(picture).Line(places.front(), places.back());
    screen.RunUntilIdle();
    EXPECT_TRUE(Screen() == before);
}

TEST(ViewRotation, SettlesNearUprightAndOnQuarters)
{
    constexpr double degree = std::numbers::pi / 180;
    struct Case {
        double angle, free, quarters;
    };
    for (const Case& example : {Case{5, 0, 0}, Case{-5, 0, 0}, Case{6, 6, 0}, Case{100, 100, 90}, Case{136, 136, 180},
                                Case{-90, 270, 270}, Case{350, 350, 0}}) {
        EXPECT_NEAR(settled_rotation(example.angle * degree, false), example.free * degree, 1e-9) << example.angle;
        EXPECT_NEAR(settled_rotation(example.angle * degree, true), example.quarters * degree, 1e-9) << example.angle;
    }
}

TEST(ZoomSteps, StopAJumpThatWouldPassThem)
{
    constexpr Fixed one = 0x10000;
    EXPECT_EQ(zoom_up_to_step(one, one * 7 / 2), 2 * one);
    EXPECT_EQ(zoom_up_to_step(one, one * 6 / 5), one * 6 / 5);
    EXPECT_EQ(zoom_up_to_step(one, one * 2 / 5), one / 2);
}

TEST_F(DocumentInWindow, FilesWaitUntilADialogIsAnswered)
{
    const ScratchFolder folder;
    canvas* const other = create_document_picture({.width = 40, .height = 30, .name = {}}, L"Other");
    other->SetFilePath(folder.Write("Other.rif", ""));
    ASSERT_TRUE(open_document_window(other));
    set_current_picture(document);
    {
        const ModalMenuBar asking;
        handle_dropped_files(new DroppedFiles{{folder.Write("Other.rif", "")}, {}});
        EXPECT_TRUE(dropped_files_wait()) << "the program would end without them";
        open_dropped_files();
        EXPECT_EQ(current_document(), document);
    }
    open_dropped_files();
    EXPECT_EQ(current_document(), other);
}

static void open_field_over(const canvas& document, std::function<void(const std::wstring&)> accept)
{
    open_typing_field({.window = document.window->native,
                       .place = {0, 0, 50, 20},
                       .text = L"1",
                       .accept = std::move(accept),
                       .step = {}});
}

TEST_F(DocumentInWindow, TypedValuesBelongToTheDocumentBelowThem)
{
    ASSERT_TRUE(open_document_window(create_document_picture({.width = 40, .height = 30, .name = {}}, L"Other")));
    canvas* const typed_for = current_document();
    const canvas* taken_by = nullptr;
    open_field_over(*typed_for, [&](const std::wstring&) { taken_by = current_document(); });
    screen.TypeText(L"2");
    screen.RunUntilIdle();
    set_current_picture(document);
    screen.RunUntilIdle();
    EXPECT_EQ(taken_by, typed_for);
}

TEST_F(DocumentInWindow, CommandsEndTypingAndRun)
{
    std::wstring taken;
    open_field_over(*document, [&](const std::wstring& text) { taken = text; });
    screen.TypeText(L"77");
    screen.PressKey(VK_CONTROL);
    screen.TypeKey('A');
    screen.RunUntilIdle();
    EXPECT_EQ(taken, L"") << "it selects all";
    screen.TypeKey('S');
    screen.ReleaseKey(VK_CONTROL);
    screen.RunUntilIdle();
    EXPECT_EQ(taken, L"77");
    EventRecord event;
    ASSERT_TRUE(GetNextEvent(keyDownMask, &event));
    EXPECT_EQ(event.message & 0xFF, 's');
}

TEST_F(DocumentInWindow, UndoIsForTheFieldOnlyAfterTyping)
{
    open_field_over(*document, [](const std::wstring&) { FAIL(); });
    const HWND field = GetFocus();
    screen.TypeText(L"77");
    screen.PressKey(VK_CONTROL);
    screen.TypeKey('Z');
    screen.RunUntilIdle();
    EXPECT_EQ(GetFocus(), field);
    EXPECT_EQ(GetWindowText(field), L"1");
    screen.TypeKey('Z');
    screen.ReleaseKey(VK_CONTROL);
    screen.RunUntilIdle();
    EXPECT_NE(GetFocus(), field);
    EventRecord event;
    ASSERT_TRUE(GetNextEvent(keyDownMask, &event));
    EXPECT_EQ(event.message & 0xFF, 'z');
}

TEST_F(DocumentInWindow, RedoBringsBackWhatWasTyped)
{
    std::wstring taken;
    open_field_over(*document, [&](const std::wstring& text) { taken = text; });
    const HWND field = GetFocus();
    screen.TypeText(L"77");
    screen.PressKey(VK_CONTROL);
    screen.TypeKey('Z');
    screen.TypeKey('Y');
    screen.RunUntilIdle();
    EXPECT_EQ(GetFocus(), field);
    EXPECT_EQ(GetWindowText(field), L"77");
    screen.TypeKey('Y');
    screen.ReleaseKey(VK_CONTROL);
    screen.RunUntilIdle();
    EXPECT_EQ(taken, L"77");
    EventRecord event;
    ASSERT_TRUE(GetNextEvent(keyDownMask, &event));
    EXPECT_EQ(event.message & 0xFF, 'y');
}

// Keys open menus and run commands while the field is open.
TEST_F(DocumentInWindow, MenusAndCommandsComeAfterWhatWasTyped)
{
    bool was_selected = true;
    const auto type = [&] {
        was_selected = true;
        open_field_over(*document, [&](const std::wstring&) { was_selected = picture_has_selection(document); });
        screen.TypeText(L"50");
        screen.RunUntilIdle();
    };
    type();
    MainWindowProc(nullptr, WM_INITMENU, 0, 0);
    EXPECT_FALSE(was_selected);
    type();
    ASSERT_TRUE(ExecuteCommandByKey("MenuSelect|All"));
    EXPECT_FALSE(was_selected);
}

TEST_F(DocumentInWindow, ScriptsFindTheirPictureByItsName)
{
    session_init();
    canvas* const small = create_document_picture({.width = 40, .height = 30, .name = {}}, L"harbour");
    ASSERT_TRUE(open_document_window(small));
    document->file_name = "Harbour";
    play_text("change_file \"Harbour\"");
    EXPECT_EQ(current_document(), document);
    play_text("change_file \"harbour\"");
    EXPECT_EQ(current_document(), small);
    document->file_name = "Lake";
    play_text("change_file \"LAKE\"");
    EXPECT_EQ(current_document(), document);
}

// What is recorded on "Portrait", with "Study" beside it, is played on another picture.
struct PlayedBesideOthers : DocumentInWindow {
    PlayedBesideOthers()
    {
        session_init();
        document->file_name = "Portrait";
        study = Open(L"Study");
        set_current_picture(document);
        recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
        recorded->save_without_name = true; // it brings nothing that is missing
        recorded->storage->carried_size = INT32_MAX;
        record_picture_name();
    }

    static canvas* Open(const wchar_t* name)
    {
        canvas* const opened = create_document_picture({.width = 40, .height = 30, .name = {}}, name);
        return open_document_window(opened) ? opened : nullptr;
    }

    void Stop()
    {
        recorded->live = false;
        session_finish(*recorded);
    }

    canvas* PlayOnAnother()
    {
        Stop();
        canvas* const another = Open(L"Another");
        play_script_now(session_reopen(*recorded), PlaybackMode::Script);
        return another;
    }

    canvas* study;
    std::unique_ptr<ScriptSession> recorded;
};

TEST_F(PlayedBesideOthers, RecordingsComeBackToThePictureThatTheyBeganOn)
{
    set_current_picture(study);
    set_current_picture(document);
    canvas* const played_on = PlayOnAnother();
    EXPECT_EQ(current_document(), played_on);
}

TEST_F(PlayedBesideOthers, RecordingsComeBackFromClones)
{
    document->file_name = "Portrait, later";
    do_clone();
    set_current_picture(document);
    canvas* const played_on = PlayOnAnother();
    EXPECT_EQ(current_document(), played_on);
}

TEST_F(PlayedBesideOthers, RecordingsCloneFromThePictureThatTheyBeganOn)
{
    choose_clone_source(*document);
    canvas* const played_on = PlayOnAnother();
    EXPECT_EQ(clone_points().clone_source, played_on);
}

TEST_F(PlayedBesideOthers, RecordingsPaintNothingThatWasMeantForAMissingPicture)
{
    set_current_picture(study);
    run_negative();
    set_current_picture(document);
    set_current_picture(study); // which leaving it told by name
    run_negative();
    assign_told_profile(*study, colours_of(*study).Profile());
    set_current_picture(document);
    ASSERT_TRUE(close_document(study, false));
    EXPECT_TRUE(PlayOnAnother()->history.undo.empty());
}

TEST_F(PlayedBesideOthers, UndoTakesWashesBackThatFlowOnAfterWorkOnAnotherPicture)
{
    Use(far_flowing_wash(PlainBrush()));
    ASSERT_TRUE(create_water_color_layer(false));
    const picture& target = static_cast<const picture&>(*document->current_layer);
    const std::vector<uint32_t> blank = Pixels(target);
    Stroke({At(227, 60), At(227, 100), At(227, 200)}); // close to the edge of a tile
    set_current_picture(study);
    run_negative();
    set_current_picture(document);
    for (int i = 0; i < 20; ++i)
        play_text("diffuse_water_color_layer");
    undo_last(false);
    EXPECT_EQ(Pixels(target), blank);
}

// Where the other picture is missing, the paper that was chosen for it lies on the one in front.
TEST_F(PlayedBesideOthers, RecordingsTellThePaperOfThePictureThatTheyComeBackTo)
{
    ASSERT_TRUE(select_paper({2, 2, false, {50, 50, 50, 50}}));
    set_current_picture(study);
    set_current_picture(document);
    Stop();
    const std::string told = text_of(*session_reopen(*recorded));
    EXPECT_NE(told.find("texture", told.rfind("change_file")), told.npos);
}

// Tools may change a picture as soon as they are taken up.
TEST_F(PlayedBesideOthers, RecordingsKeepWhatIsSelectedWhileTheyCropAMissingPicture)
{
    set_current_picture(study);
    new_tool(ToolKind::Crop);
    new_tool(ToolKind::Brush);
    set_current_picture(document);
    ASSERT_TRUE(close_document(study, false));
    Stop();
    select_all();
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    EXPECT_TRUE(picture_has_selection(document));
}

TEST_F(PlayedBesideOthers, RecordingsTellPicturesApartThatAreCalledTheSame)
{
    do_clone();
    set_current_picture(document);
    do_clone(); // has the name of the first
    set_current_picture(document);
    set_current_picture(open_documents()[2]);
    run_negative();
    set_current_picture(document);
    const size_t open = open_documents().size();
    PlayOnAnother();
    ASSERT_EQ(open_documents().size(), open + 3);
    EXPECT_EQ(open_documents()[open + 1]->history.undo.size(), 1u);
    EXPECT_EQ(open_documents()[open + 2]->history.undo.size(), 0u);
}

// Names that the program gives are the same everywhere.
TEST_F(PlayedBesideOthers, RecordingsTakeNoPictureForAMissingOneOfItsName)
{
    study->file_name = "Another";
    set_current_picture(study);
    run_negative();
    set_current_picture(document);
    ASSERT_TRUE(close_document(study, false));
    EXPECT_TRUE(PlayOnAnother()->history.undo.empty());
}

// Another day, "Untitled 2" is another painting. One that was saved is known by its name.
TEST_F(PlayedBesideOthers, RecordingsPaintOnNoNewPictureThatIsCalledLikeOneOfAnEarlierSession)
{
    constexpr uint16_t start_time = 11;
    constexpr int16_t time[] = {2020, 2, 29, 12, 0, 0, 7};
    session_put_header(*recorded, {start_time, 0, 8 + sizeof time});
    session_put_bytes(*recorded, time, sizeof time, ScriptValueType::Shorts);
    record_picture_name();
    set_current_picture(study);
    run_negative();
    set_current_picture(document);
    canvas* const played_on = PlayOnAnother();
    EXPECT_EQ(study->history.undo.size(), 1u) << "as it was recorded";
    study->from_file = true;
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    EXPECT_EQ(study->history.undo.size(), 2u);
    EXPECT_TRUE(played_on->history.undo.empty());
}

TEST_F(PlayedBesideOthers, RecordingsScatterPaintAlikeWithoutAMissingPicture)
{
    set_current_picture(study);
    random_seed(26); // as after strokes
    set_current_picture(document);
    ASSERT_TRUE(close_document(study, false));
    const int32_t painted_on_with = random_state();
    random_seed(1);
    PlayOnAnother();
    EXPECT_EQ(random_state(), painted_on_with);
}

TEST_F(PlayedBesideOthers, RecordingsCloneNoOtherPictureInPlaceOfAMissingOne)
{
    set_current_picture(study);
    quick_clone({.clear_image = 0, .tracing_paper = 0});
    canvas* const clone = current_document();
    const TNxStringUTF8 name = clone->file_name;
    set_current_picture(document);
    set_current_picture(clone);
    run_negative();
    set_current_picture(document);
    ASSERT_TRUE(close_document(study, false) && close_document(clone, false));
    canvas* const painters = Open(L"");
    painters->file_name = name; // as after playing this before
    const size_t open = open_documents().size();
    EXPECT_TRUE(PlayOnAnother()->history.undo.empty());
    EXPECT_EQ(open_documents().size(), open + 1);
    EXPECT_TRUE(painters->history.undo.empty());
}

TEST_F(PlayedBesideOthers, RecordingsGoOnWithoutAMissingPictureWhenNoOtherIsOpen)
{
    set_current_picture(study);
    run_negative();
    play_text("new_3 \"Fresh\" width 40 height 30 resolution 72 width_unit 1 height_unit 1 resolution_unit 1 "
              "paper_color red 255 green 255 blue 255 movie 0 frames 0");
    run_negative();
    Stop();
    ASSERT_TRUE(close_all_documents(false));
    play_script_now(session_reopen(*recorded), PlaybackMode::Script);
    ASSERT_EQ(open_documents().size(), 1u);
    EXPECT_EQ(current_document()->history.undo.size(), 1u);
}

TEST_F(PlayedBesideOthers, RecordingsPaintOnNoOtherPictureInPlaceOfOneThatCouldNotBeMade)
{
    get_clipboard_contents().Clear();
    record_script_opcode(40); // to paste into a new picture
    run_negative();
    EXPECT_TRUE(PlayOnAnother()->history.undo.empty());
}

TEST_F(PlayedBesideOthers, RecordingsPasteNothingElseThanWhatTheyCopied)
{
    set_current_picture(study);
    select_all();
    ASSERT_TRUE(copy_selection());
    set_current_picture(document);
    ASSERT_TRUE(paste_at(10, 5));
    undo_last(false);
    ASSERT_TRUE(paste_at(10, 5));
    ASSERT_TRUE(close_document(study, false));
    canvas& another = *PlayOnAnother();
    auto* const pasted = static_cast<layer*>(another.current_layer);
    ASSERT_TRUE(pasted);
    EXPECT_EQ(pasted->bounds, (Rect{5, 10, 35, 50}));
    EXPECT_EQ(pasted->pixels->GetPixel(10 - pasted->origin_v, 20 - pasted->origin_h) >> 24, 0xFFu);
    EXPECT_EQ(another.history.undo.size(), 1u);
}

TEST_F(PlayedBesideOthers, RecordingsCloseNoOtherPictureInPlaceOfAMissingOne)
{
    close_document(study, false);
    const size_t open = open_documents().size();
    canvas* const played_on = PlayOnAnother();
    EXPECT_EQ(current_document(), played_on);
    EXPECT_EQ(open_documents().size(), open + 1);
}
