#include "platform/renderer/impasto.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/io/movies/movie_commands.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tests/tavolin/failing_memory.h"
#include "tests/tavolin/io/movie_fixture.h"

#include <string>

// What becomes of layers and selections when another frame of a movie comes.

namespace
{

constexpr int frame_count = 4;

struct LayersOverMovies : PaintedMovies {
    LayersOverMovies()
    {
        for (const int frame : {1, 2, 3, 0})
            EXPECT_TRUE(movie_go_to_frame(shown, frame, true));
    }

    // A black title, 20 pixels high and wide.
    layer* AddTitle(int h)
    {
        layer* const title = AddLayer();
        title->opacity = 0xFFFF;
        title->masking_on = true;
        const std::vector<uint32_t> black(20);
        for (int v = 100; v < 120; ++v)
            title->pixels->pb_put(v, h, 20, black.data());
        tell_document_changed(*document);
        return title;
    }
    void Pan(layer* title, int by = 100)
    {
        offset_layer(document, title, by, 0);
        tell_document_changed(*document);
    }
    // It stands a place further on in each frame.
    layer* AddPannedTitle()
    {
        layer* const title = AddTitle(50);
        for (int frame = 1; frame < frame_count; ++frame) {
            EXPECT_TRUE(movie_go_to_frame(shown, frame));
            Pan(title);
        }
        EXPECT_TRUE(movie_go_to_frame(shown, 0));
        return title;
    }
    // Thick paint without colour, 20 pixels high and wide. Its shadow falls on the pixels to the right.
    void Raise(picture& target, int h)
    {
        ASSERT_TRUE(ensure_impasto_map(document) && ensure_impasto_depth_database(&target));
        document->impasto_display = true;
        const std::vector<uint32_t> high(20, 0xF000);
        for (int v = 100; v < 120; ++v)
            target.depth_plane->pb_put(v, h, 20, high.data());
        tell_document_changed(*document);
    }
    void PaintCanvas(const Rect& area, uint32_t colour)
    {
        fill_picture_rect(document, area, colour, true, false);
        tell_document_changed(*document);
    }

    // Which of the places that are 100 pixels apart are dark in each frame as it is stored: "1000 0100 ..."
    std::string StoredPlaces() const
    {
        std::string places;
        std::vector<uint32_t> row(size_t(document->width));
        const auto file = FrameStack::Open(shown->frames->Path());
        for (int frame = 0; frame < file->FrameCount(); ++frame) {
            EXPECT_TRUE(file->LoadFrame(frame));
            file->GetRow(110, row.data());
            places += frame > 0 ? " " : "";
            for (size_t h = 60; h < 460; h += 100)
                places += (row[h] & 0xFF) < 0xA0 ? '1' : '0';
        }
        return places;
    }
    void LookAtAll()
    {
        for (const int frame : {0, 3, 2, 1, 0})
            ASSERT_TRUE(movie_go_to_frame(shown, frame));
    }
};

} // namespace

TEST_F(LayersOverMovies, StayInEachFrameAsTheyWereThere)
{
    AddPannedTitle();
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "1000 0100 0010 0001");
    make_rectangle_selection(document, {10, 10, 50, 50}, SelectionMode::Replace);
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    EXPECT_EQ(StoredPlaces(), "1000 0100 0010 0001") << "to select is no work on a frame";
}

TEST_F(LayersOverMovies, StayAsTheyWereInAFrameWhoseCanvasIsPainted)
{
    layer* const title = AddPannedTitle();
    PaintCanvas({200, 0, 210, 600}, 0xFF0000);
    title->flags |= cruiser_flag::hidden; // for a look below
    title->flags &= ~cruiser_flag::hidden;
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "1000 0100 0010 0001");
    ASSERT_TRUE(movie_go_to_frame(shown, frame_count - 1));
    PaintCanvas({0, 0, 300, 600}, 0xFFFFFF);
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "1000 0100 0010 0001") << "it covers what is painted below";
}

TEST_F(LayersOverMovies, GetIntoAFrameWholeWhenTheyAreNudgedThere)
{
    Pan(AddPannedTitle(), 5); // most of it looks as before
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    EXPECT_EQ(StoredPlaces(), "1001 0100 0010 0001");
}

TEST_F(LayersOverMovies, GetOnlyWhatIsPaintedIntoAFrameThatHasThemOtherwise)
{
    layer* const title = AddTitle(250);
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    Pan(title, -200);
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    select_layer(document, title);
    Use(PlainBrush());
    Stroke({At(155, 110), At(165, 110)});
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "0110 1000 1100 1100");
    PaintCanvas({0, 0, 300, 200}, 0xFFFFFF);
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "0110 1000 1100 1100") << "it covers what is painted below";
}

TEST_F(LayersOverMovies, LeaveNothingInAnEarlierFrameWhereTheyAreErased)
{
    layer* const title = AddTitle(250);
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    Pan(title, -200);
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    const std::vector<uint32_t> rest(20, 0x40000000);
    title->pixels->pb_put(110, 250, 20, rest.data()); // it was moved with its pixels
    tell_document_changed(*document);
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    EXPECT_EQ(StoredPlaces(), "0010 1000 0000 0000");
}

TEST_F(LayersOverMovies, GetIntoAFrameWholeWithAnEffect)
{
    layer* const title = AddTitle(250);
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    Pan(title, -200);
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    DocumentChange change(*document);
    EffectTarget(*document, *title, title->Whole()).PrepareUndo(0);
    const std::vector<uint32_t> red(20, 0xFF0000);
    title->pixels->pb_put(100, 250, 20, red.data()); // most of it looks as before
    change.Finish();
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    EXPECT_EQ(StoredPlaces(), "1010 1000 0000 0000");
}

TEST_F(LayersOverMovies, BringTheirReliefIntoEachFrame)
{
    layer* const title = AddTitle(50);
    title->depth_method = 1;
    Raise(*title, 140);
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "1100 1100 1100 1100");
    Raise(*title, 240);
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "1110 1100 1100 1100");
}

TEST_F(LayersOverMovies, BringNoDarkerPaperWithAWeakLight)
{
    layer* const title = AddTitle(50);
    title->depth_method = 1;
    Raise(*title, 50);
    document->impasto_map->lights[0].brightness = 0.5f;
    document->impasto_map->compute_map();
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "1000 1000 1000 1000");
    std::vector<uint32_t> shown(size_t(document->width));
    composite_row(document, 110, 0, document->width, shown.data());
    EXPECT_EQ(shown[360] & 0xFFFFFF, 0xFFFFFFu);
}

TEST_F(LayersOverMovies, LeaveNoShadowInAFrameThatGetsThickPaint)
{
    layer* const title = AddTitle(50);
    title->depth_method = 1;
    Raise(*title, 140);
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    Pan(title);
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    Raise(*document, 340);
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    EXPECT_EQ(StoredPlaces(), "1101 0110 0000 0000");
}

TEST_F(LayersOverMovies, GetNoDarkerWhereTheyAreNotPaintedOn)
{
    layer* const title = AddTitle(50);
    title->opacity = 0x8000;
    LookAtAll();
    const std::vector<uint32_t> black(20);
    title->pixels->pb_put(200, 50, 20, black.data());
    tell_document_changed(*document);
    LookAtAll();
    EXPECT_NEAR(Pixel(60, 110) & 0xFF, 0x7F, 1);
    EXPECT_NEAR(Pixel(60, 200) & 0xFF, 0x7F, 1);
}

TEST_F(LayersOverMovies, GetNoDarkerInAFrameThatIsWorkedOn)
{
    AddTitle(50)->opacity = 0x8000;
    LookAtAll();
    PaintCanvas({200, 0, 210, 600}, 0xFF0000);
    LookAtAll();
    EXPECT_NEAR(Pixel(60, 110) & 0xFF, 0x7F, 1);
}

TEST_F(LayersOverMovies, LeaveEachFrameItsOwnPaintWhereMemoryRunsOut)
{
    uint32_t painted[] = {0, 0xFFFFFF}, newest = 0; // in the first two frames
    const auto paint = [&] {
        painted[shown->current_frame] = ++newest;
        PaintCanvas({10, 10, 20, 20}, newest);
    };
    AddPannedTitle();
    paint();
    const auto turn = [&] {
        try {
            movie_go_to_frame(shown, 1 - shown->current_frame);
        } catch (const std::bad_alloc&) { // which the command tells
        }
    };
    try_without_memory(turn, [&] {
        uint32_t pixel = 0;
        document->pixels->pb_get(15, 15, 1, &pixel);
        EXPECT_EQ(pixel & 0xFFFFFF, painted[shown->current_frame]);
        EXPECT_EQ(shown->loaded_frame, shown->current_frame) << "what is painted now would get lost";
        paint();
    });
}

TEST_F(LayersOverMovies, StandOverAllThatAFrameHasWhileTheCanvasIsHidden)
{
    PaintCanvas({100, 150, 120, 170}, 0);
    AddTitle(50);
    document->flags |= cruiser_flag::hidden;
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "1100 1000 1000 1000");
}

TEST_F(LayersOverMovies, GetIntoEachFrameThatIsPassedOnce)
{
    AddTitle(50)->flags |= cruiser_flag::hidden;
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    AddTitle(150);
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "0100 0100 0100 0100");
    static_cast<layer*>(document->members.next)->flags &= ~cruiser_flag::hidden;
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "0100 0100 0100 0100") << "they were made without it";
}

TEST_F(LayersOverMovies, ArePartOfOneFrameWhenTheyWereMadeForAStroke)
{
    BrushVariant wash = PlainBrush();
    wash.pen_type = PaintMethod::GrainWetSubtractive;
    wash.wet = true;
    Use(wash);
    ASSERT_TRUE(check_stroke_preconditions(StrokeCaller::Pen));
    Stroke({At(20, 110), At(90, 110)});
    ASSERT_FALSE(list_is_empty(&document->members));
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    EXPECT_TRUE(list_is_empty(&document->members));
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "1000 0000 0000 0000");
}

TEST_F(LayersOverMovies, StayInAGroupThatTakesNoPaint)
{
    select_layer(document, AddTitle(50));
    ASSERT_TRUE(group_selected_layers());
    const AlertSilence silence;
    EXPECT_FALSE(check_stroke_preconditions(StrokeCaller::Pen));
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    EXPECT_FALSE(list_is_empty(&document->members));
}

TEST_F(LayersOverMovies, ArePartOfOneFrameWhenASelectionWasDragged)
{
    const std::vector<uint32_t> black(20);
    for (int v = 100; v < 120; ++v)
        document->pixels->pb_put(v, 50, 20, black.data());
    make_rectangle_selection(document, {90, 40, 130, 80}, SelectionMode::Replace);
    ASSERT_TRUE(float_selection_to_layer(document, document, {.rectangular = true, .switch_tool = true}));
    Pan(static_cast<layer*>(document->current_layer));
    shown->clear_new_frames = false;
    ASSERT_TRUE(movie_go_to_frame(shown, frame_count)); // a copy
    EXPECT_TRUE(list_is_empty(&document->members));
    EXPECT_EQ(Pixel(160, 110), 0u);
    LookAtAll();
    EXPECT_EQ(StoredPlaces(), "0100 0000 0000 0000 0100");
}

TEST_F(LayersOverMovies, AreInTheFirstFrameOnceWhenAScriptMovesThem)
{
    layer* const title = AddTitle(50);
    ASSERT_TRUE(movie_store_current_frame(shown));
    change_movie_frames(*shown, false, [&](int) {
        Pan(title);
        return true;
    });
    EXPECT_EQ(StoredPlaces(), "0100 0010 0001 0000");
}

TEST_F(LayersOverMovies, BringThePaintOfAScriptIntoAllFrames)
{
    layer* const title = AddTitle(50);
    LookAtAll();
    change_movie_frames(*shown, false, [&](int) {
        const std::vector<uint32_t> black(20);
        title->pixels->pb_put(110, 250, 20, black.data());
        tell_document_changed(*document);
        return true;
    });
    EXPECT_EQ(StoredPlaces(), "1010 1010 1010 1010");
}

TEST_F(LayersOverMovies, LeaveARectangleSelectedInAllFrames)
{
    make_rectangle_selection(document, {100, 50, 120, 70}, SelectionMode::Replace);
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    Use(PlainBrush());
    Stroke({At(20, 110), At(190, 110)});
    EXPECT_EQ(Pixel(60, 110), 0u);
    EXPECT_EQ(Pixel(160, 110), 0xFFFFFFu);
    ASSERT_TRUE(movie_go_to_frame(shown, 2));
    EXPECT_FALSE(document->modified);
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(LayersOverMovies, LeaveAnOvalSelectedInItsFrameAlone)
{
    Use(PlainBrush());
    const auto paints = [this](int h) {
        Stroke({At(20, 110), At(390, 110)});
        return Pixel(h, 110) == 0;
    };
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    make_oval_selection(document, {60, 100, 160, 200}, SelectionMode::Replace);
    for (const int frame : {2, 0}) { // of which nothing is selected, and all
        ASSERT_TRUE(movie_go_to_frame(shown, frame));
        EXPECT_TRUE(paints(50)) << frame;
    }
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    EXPECT_TRUE(paints(150));
    EXPECT_EQ(Pixel(50, 110), 0xFFFFFFu);
}

TEST_F(Painter, PaintsBelowTheLayersOfFramesWithFewColours)
{
    const ScratchFolder folder;
    movie* const shown = make_movie(*document, folder.path / "few.frm", FrameKind::Thousands);
    layer* const ground = AddLayer();
    ground->masking_on = true;
    ground->opacity = 0xFFFF;
    for (const int frame : {0, 1, 0}) {
        ASSERT_TRUE(movie_go_to_frame(shown, frame, true));
        fill_picture_rect(ground, {100, int16_t(200 * frame), 120, 300}, 0x123456, true, false);
        tell_document_changed(*document);
    }
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    fill_picture_rect(ground, {200, 0, 210, 10}, 0x123456, true, false); // the first frame has it otherwise
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    fill_picture_rect(document, document->Whole(), 0xFFFFFF, true, false);
    tell_document_changed(*document);
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    ASSERT_TRUE(movie_go_to_frame(shown, 0));
    EXPECT_EQ(Pixel(250, 110), 0x103152u);
}

// Gray levels have no room for a mask.
TEST_F(Painter, SelectsNothingInFramesThatHaveNoMask)
{
    const ScratchFolder folder;
    movie* const shown = make_movie(*document, folder.path / "gray.frm", FrameKind::Grey);
    for (const int frame : {1, 0})
        ASSERT_TRUE(movie_go_to_frame(shown, frame, true));
    forget_selection(document);
    make_oval_selection(document, {100, 50, 150, 100}, SelectionMode::Replace);
    ASSERT_TRUE(movie_go_to_frame(shown, 1));
    EXPECT_FALSE(document->selection_active);
    EXPECT_FALSE(ended_selection_stands(*document));
}
