#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/fills/paint_bucket.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

namespace
{

constexpr Rect upper_left_quarter = {0, 0, 150, 300}; // of the document

// What is recorded here plays in another size, or on layers that begin elsewhere.
struct PlayedElsewhere : DocumentOnScreen {
    PlayedElsewhere()
    {
        session_init();
        Record();
    }

    void Record()
    {
        recorded = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
        recorded->live = true;
    }

    void StopRecording()
    {
        if (!recorded->live)
            return;
        recorded->live = false;
        session_finish(*recorded);
    }

    void TakeEverythingBack()
    {
        StopRecording();
        while (!document->history.undo.empty())
            undo_last(false);
    }

    void Play() { play_script_now(session_reopen(*recorded), PlaybackMode::Script); }

    // As if it had been recorded in a picture of half the size, with all of it selected.
    void RecordInHalfSize()
    {
        Record();
        record_reference_rectangle(upper_left_quarter);
        record_deselection();
    }
    void PlayTwiceAsLarge()
    {
        TakeEverythingBack();
        make_rectangle_selection(document, document->Whole(), SelectionMode::Replace);
        Play();
    }

    static Rect PaintOf(const layer& painted) // in the document
    {
        return moved_rect(content_area(painted).value_or(Rect{}), painted.origin_h, painted.origin_v);
    }

    std::unique_ptr<ScriptSession> recorded;
};

// Moving a layer and opening its file change where its pixels begin.
TEST_F(PlayedElsewhere, PaintStaysWhereItWasOnLayersThatBeginElsewhere)
{
    layer* const painted = AddLayer();
    const auto begin_at = [painted](int16_t h, int16_t v) {
        painted->origin_h = h;
        painted->origin_v = v;
    };
    recorded_stroke().list.Append(At(0, 0));
    recorded_stroke().list.Append(At(40, 20));
    recorded_stroke().list.Center();
    const auto stroke = [] { Stroke({At(100, 60), At(140, 90)}); };
    const auto recorded_stroke_at_click = [] { play_stroke_at_click(At(120, 70), true); };
    const auto fill = [this] { fill_from_point(document, {70, 110}, Rect{60, 100, 90, 140}); };
    const auto elements = [] {
        play_text("place_elements niterations 100 npoints 53 nlevels 2 radius_fraction 1.0 win_oversizing 2.5 "
                  "ambient_amt 0.7 dot_power 3 display_iterations 0 delay_time 2 cull_interiors 1 size 20\n"
                  "  hex_data  005000783F8000003F8000000000000000000000\n");
    };
    for (const std::function<void()>& work :
         {std::function<void()>(stroke), {recorded_stroke_at_click}, {fill}, {elements}}) {
        begin_at(-30, -20);
        Record();
        work();
        const Rect place = PaintOf(*painted);
        ASSERT_FALSE(is_empty_rect(place));
        TakeEverythingBack();
        begin_at(0, 0);
        Play();
        EXPECT_EQ(PaintOf(*painted), place);

        TakeEverythingBack();
        clear_current_layer(document, false);
        Record();
        work(); // on the canvas
        TakeEverythingBack();
        select_layer(document, painted);
        std::vector<Rect> places;
        for (const Point corner : {Point{0, 0}, Point{-20, -30}}) {
            begin_at(corner.h, corner.v);
            Play();
            places.push_back(PaintOf(*painted));
            TakeEverythingBack();
        }
        EXPECT_EQ(places[0], places[1]);

        begin_at(-30, -20);
        RecordInHalfSize();
        work();
        PlayTwiceAsLarge();
        const Rect larger = PaintOf(*painted);
        for (int16_t Rect::*const side : {&Rect::top, &Rect::left, &Rect::bottom, &Rect::right})
            EXPECT_NEAR(larger.*side, 2 * place.*side, 11) << "the brush keeps its size";
        TakeEverythingBack();
    }
    recorded_stroke() = {};
}

TEST_F(PlayedElsewhere, LayersThatBeginAboveAndLeftOfThePictureAreDistortedWhereTheyLie)
{
    layer* const painted = AddLayer();
    painted->origin_h = -60;
    painted->origin_v = -40;
    fill_picture_rect(painted, {0, 0, 200, 200}, 0x00FF0000, true, false);
    painted->bounds = {-40, -60, 160, 140};
    Record();
    make_rectangle_selection(document, document->Whole(), SelectionMode::Replace);
    play_text("playback_reference_rectangle top 0 left 0 bottom 150 right 300\n"
              "distort top -20 left -30 bottom 80 right 70\n"
              "quad1 p0X -30 p0Y -20 p1X 70 p1Y -20 p2X 70 p2Y 80 p3X -20 p3Y 80\n"
              "quad2 p01X 0 p01Y 0 p12X 0 p12Y 0 p23X 0 p23Y 0 p30X 0 p30Y 0\n");
    StopRecording();
    const std::string done = text_of(*session_reopen(*recorded));
    EXPECT_NE(done.find("top -40 left -60 bottom 160 right 140\nquad1 p0X  -60.000 p0Y  -40.000"), done.npos) << done;
}

// Other pictures keep their size.
TEST_F(PlayedElsewhere, PointsOfCloningGrowWithThePictureThatTheyAreIn)
{
    canvas* const photograph = new_document(100, 100, L"", 0, false);
    for (canvas* const source : {document, photograph}) {
        RecordInHalfSize();
        clone_points() = {.clone_source = source, .point_count = 1, .source_index = 1};
        clone_points().source_points[0][0] = 10;
        clone_points().destination_points[0][0] = 30;
        record_clone_points();
        PlayTwiceAsLarge();
        EXPECT_EQ(clone_points().source_h[0], source == document ? 20 : 10);
        EXPECT_EQ(clone_points().destination_h[0], 60);
    }
    clone_points() = {};
    release_cruiser(photograph);
}

// Whatever a script does on a picture of half the size, with all of it selected.
TEST_F(PlayedElsewhere, ScriptsGrowWithThePicture)
{
    const auto tile = [](const std::string& sizes, int side) {
        std::string text = "lay_tiles tiles 1 length 100\n  mosaic_tile color red 0 green 0 blue 255 " + sizes +
                           " random_cut  0.00 random_width  0.00 random_length  0.00 random_grout  0.00 n_pts 3 "
                           "n_out_pts 3\n";
        const std::string end = std::to_string(side) + ".00", start = std::to_string(side / 2) + ".00";
        for (int i = 0; i < 2; ++i)
            for (const std::string& place :
                 {"x " + start + " y " + start, "x " + end + " y " + start, "x " + start + " y " + end})
                text += "    mosaic_tile_boundary_point " + place + '\n';
        return text + "end_lay_tiles\n";
    };
    const auto transform = [](const std::string& keyword, const std::string& line, const std::string& dest) {
        return keyword + " source_x 0 source_y 0 forwards_xx 1 forwards_xy 0\n" + line +
               "2 forwards_yx 0 forwards_yy 1 backwards_xx 1 backwards_xy 0\n" + line +
               "3 backwards_yx 0 backwards_yy 1 dest_x " + dest;
    };
    const std::string placed = transform("place \"/nowhere/harbour.png\" retain_mask 0 pyramid 0", "place",
                                         "10 dest_y 5 height 60 width 90\n");
    const std::pair<std::string, std::string> cases[] = {
        {"", "playback_reference_rectangle top 0 left 0 bottom 300 right 600\n"},
        {"crop cut_top 10 cut_left 20 cut_bottom 0 cut_right 5",
         "crop cut_top 20 cut_left 40 cut_bottom 0 cut_right 10\n"},
        {"canvas_size add_top 10 add_left -20 add_bottom 0 add_right 5",
         "canvas_size add_top 20 add_left -40 add_bottom 0 add_right 10\n"},
        {"shift_pattern dx 10 dy 5", "shift_pattern dx 20 dy 10 layers 0\n"},
        {"translate_selection dx 10 dy -5", "translate_selection dx 20 dy -10\n"},
        {"zoom_blur amount 0.5 in 0 cen_x 100 cen_y 50", "cen_x 200.0000 cen_y 100.0000\n"},
        {"paste left 10 top 5 height 20 width 30", "paste left 20 top 10 "},
        {placed, "dest_x 20.00000 dest_y 10.00000"},
        {placed + transform("set_transform retain_mask 0 interpolation 0", "settransform", "30 dest_y 15"),
         "dest_x 60.00000 dest_y 30.00000"},
        {placed + "floating_name_and_options \"x\" top 10 left -5 algorithm 0", "top 20 left -10 "},
        {"clone_src_add X 10 Y 20", "clone_src_add X 20 Y 40\n"},
        {"clone_dest_add X 10 Y 20", "clone_dest_add X 20 Y 40\n"},
        {"clone_move is_source 0 index 0 dx 1 dy 2", "dx 2.000000 dy 4.000000\n"},
        {tile("width 10.00 length  8.00 pressure  0.50 grout  2.00", 80),
         tile("width 20.00 length 16.00 pressure  0.50 grout  4.00", 160)},
    };
    for (const auto& [played, expected] : cases) {
        Record();
        make_rectangle_selection(document, document->Whole(), SelectionMode::Replace);
        play_text("playback_reference_rectangle top 0 left 0 bottom 150 right 300\n" + played);
        StopRecording();
        const std::string done = text_of(*session_reopen(*recorded));
        EXPECT_NE(done.find(expected), done.npos) << expected << "in\n" << done;
        TakeEverythingBack();
    }
}

// Played without a selection it has no size to grow to; what is recorded around it still has.
TEST_F(PlayedElsewhere, ScriptsGrowWithThePictureAfterAnotherWasPlayedInThem)
{
    RecordInHalfSize();
    play_text("playback_reference_rectangle top 0 left 0 bottom 50 right 50\n");
    Stroke({At(100, 100), At(200, 100)});
    PlayTwiceAsLarge();
    EXPECT_EQ(Pixel(300, 200), 0u);
    EXPECT_NE(Pixel(150, 100), 0u);
}

// As the arrow keys make them.
TEST_F(PlayedElsewhere, StepsOfOnePixelAddUpInSmallerPictures)
{
    const auto play_steps = [this](const std::string& step) {
        std::string text = "playback_reference_rectangle top 0 left 0 bottom 600 right 1200\n";
        for (int i = 0; i < 10; ++i)
            text += step;
        make_rectangle_selection(document, document->Whole(), SelectionMode::Replace);
        play_text(text);
    };
    layer* const moved = AddLayer();
    fill_picture_rect(moved, {60, 100, 90, 140}, 0x00FF0000, true, false);
    const Rect place = PaintOf(*moved);
    play_steps("float_move_delta x -1 y 1\n");
    EXPECT_EQ(PaintOf(*moved), moved_rect(place, -5, 5));

    play_steps("rectangle_selection top 100 left 200 bottom 300 right 500\n"
               "translate_selection dx -1 dy 1\ntranslate_selection dx -1 dy 1\n");
    EXPECT_EQ(document->mask_bounds, Rect(51, 99, 151, 249));
}

TEST_F(PlayedElsewhere, TheWandFindsWhatItFoundBefore)
{
    layer* const painted = AddLayer();
    const auto paint_at = [painted](Point corner, const Rect& area) {
        fill_picture_rect(painted, painted->Whole(), 0xFFFFFFFF, true, false);
        painted->origin_h = corner.h;
        painted->origin_v = corner.v;
        fill_picture_rect(painted, moved_rect(area, -corner.h, -corner.v), 0x00FF0000, true, false);
    };
    const Rect red = {60, 100, 90, 140}, found = {60, 100, 80, 140};
    const auto select = [this] {
        set_wand_options({.tolerance = 0, .smooth_edges = false});
        magic_wand_begin(document, {70, 110});
        magic_wand_limit(document, Rect{50, 90, 80, 150});
        magic_wand_select(document, SelectionMode::Replace);
        reset_magic_wand();
    };
    paint_at({-20, -30}, red);
    Record();
    select();
    ASSERT_EQ(document->mask_bounds, found);
    TakeEverythingBack();
    paint_at({0, 0}, red);
    Play();
    EXPECT_EQ(document->mask_bounds, found);

    TakeEverythingBack();
    clear_current_layer(document, false);
    fill_picture_rect(document, red, 0x00FF0000, true, false);
    Record();
    select();
    TakeEverythingBack();
    select_layer(document, painted);
    paint_at({-20, -30}, red);
    Play();
    EXPECT_EQ(document->mask_bounds, found);

    paint_at({-20, -30}, red);
    RecordInHalfSize();
    select();
    paint_at({-20, -30}, {120, 200, 180, 280});
    PlayTwiceAsLarge();
    EXPECT_EQ(document->mask_bounds, Rect(120, 200, 160, 280));
}

} // namespace
