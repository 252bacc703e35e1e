#include "riplib/picture_database.h"
#include "riplib/tile_manager.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/lost_pixels.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/selection_change.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/painting/painter.h"
#include "tests/tavolin/scripts/script_texts.h"

#include <algorithm>
#include <csignal>
#include <functional>
#include <new>
#include <sys/resource.h>
#include <utility>

struct UndoSteps : Painter {
    UndoSteps() { session_init(); }
};

TEST_F(UndoSteps, OfAGroupGoTogether)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    begin_undo_group(document, 72);
    Stroke({At(50, 150), At(550, 150)});
    Stroke({At(300, 20), At(300, 280)});
    end_undo_group_keep(document);
    const std::vector<uint32_t> painted = Pixels(*document);

    session->live = true;
    undo_last(false);
    EXPECT_EQ(Pixels(*document), blank);
    redo_last();
    EXPECT_EQ(Pixels(*document), painted);

    // One record for the group, not one for each member.
    const auto reader = session_reopen(*session);
    ScriptRecordHeader header;
    EXPECT_EQ(session_get_header(*reader, header), ScriptRead::Done);
    EXPECT_EQ(header.opcode, 35);
    EXPECT_EQ(session_get_header(*reader, header), ScriptRead::Done);
    EXPECT_EQ(header.opcode, 154);
    EXPECT_EQ(session_get_header(*reader, header), ScriptRead::End);
}

TEST_F(UndoSteps, AreThereInTheLargestPictures)
{
    set_current_document(nullptr);
    release_cruiser(document);
    document = new_document(100, max_picture_side, L"", 0xFFFFFF, false);
    set_current_document(document);
    Stroke({At(16300, 50), At(16370, 50)});
    ASSERT_EQ(Pixel(16340, 50), 0u);
    undo_last(false);
    EXPECT_EQ(Pixel(16340, 50), 0xFFFFFFu);
    layer* const made = new_layer_for_rect(document, document->bounds, 0xFF000000);
    ASSERT_TRUE(made);
    release_cruiser(made);
}

// What came after it may change a layer that goes with it.
TEST_F(UndoSteps, ThatAreThrownAwayTakeLaterOnesAlong)
{
    Stroke({At(50, 150), At(550, 150)});
    Stroke({At(300, 20), At(300, 280)});
    undo_last(false);
    undo_last(true);
    EXPECT_TRUE(document->history.redo.empty());
}

static std::string stroke_text(int v)
{
    const std::string y = std::to_string(v);
    return "stroke_start\npnt x 50 y " + y + " time 0\npnt x 550 y " + y + " time 9\nstroke_end\n";
}

TEST_F(UndoSteps, OfScriptsThatPauseStandApartFromThePainters)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    for (const bool stroke_stays : {false, true}) {
        playback_start(script_of("begin_undo_group 72\n" + stroke_text(50) + stroke_text(90) + stroke_text(130) +
                                 "end_undo_group\n"),
                       PlaybackMode::Script);
        playback_idle_step();
        pause_playback();
        while (is_script_playing())
            playback_idle_step();
        ASSERT_TRUE(is_playback_paused());
        const std::vector<uint32_t> at_pause = Pixels(*document);
        ASSERT_NE(at_pause, blank);
        Stroke({At(300, 20), At(300, 280)});
        undo_last(false);
        EXPECT_EQ(Pixels(*document), at_pause);
        if (stroke_stays)
            redo_last();

        resume_playback();
        while (is_script_playing())
            playback_idle_step();
        EXPECT_EQ(document->history.undo.size(), stroke_stays ? 3u : 1u);
        while (!document->history.undo.empty())
            undo_last(false);
        EXPECT_EQ(Pixels(*document), blank);
    }
}

// It may begin with an Undo of what was painted before.
TEST_F(UndoSteps, OfThePainterStayWhenARecordingIsPlayed)
{
    Stroke({At(50, 150), At(550, 150)});
    Stroke({At(300, 20), At(300, 280)});
    undo_last(false);
    const std::vector<uint32_t> painted = Pixels(*document);
    const std::string taken_back = "undo\n" + stroke_text(50) + "undo\n";
    play_text("start_random 1\nredo\n" + taken_back);
    EXPECT_EQ(Pixels(*document), painted);
    play_text(taken_back); // a script that is no recording is played to change things
    EXPECT_NE(Pixels(*document), painted);
}

TEST_F(UndoSteps, OfThePainterStayWhenARecordingPauses)
{
    for (const bool painter_paints : {false, true}) {
        playback_start(script_of("start_random 1\n" + stroke_text(50) + "undo\n"), PlaybackMode::Script);
        while (document->history.undo.empty())
            playback_idle_step();
        pause_playback();
        while (is_script_playing())
            playback_idle_step();
        if (painter_paints)
            Stroke({At(300, 20), At(300, 280)});
        const std::vector<uint32_t> painted = Pixels(*document);
        resume_playback();
        while (is_script_playing())
            playback_idle_step();
        EXPECT_EQ(Pixels(*document) == painted, painter_paints);
    }
}

// A recording undoes as much on a computer where the painter wants fewer steps.
TEST_F(UndoSteps, AreKeptWhileAScriptPlays)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    const int16_t level = undo_max_level();
    set_undo_max_level(2);
    play_text(stroke_text(50) + stroke_text(90) + stroke_text(130) + "undo\nundo\nundo\n");
    EXPECT_EQ(Pixels(*document), blank);
    for (int i = 0; i < 4; ++i)
        Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(document->history.undo.size(), 2u);
    set_undo_max_level(level);
}

TEST_F(UndoSteps, RollBackToAMarker)
{
    Stroke({At(50, 150), At(550, 150)});
    const std::vector<uint32_t> marked = Pixels(*document);
    const UndoMarker marker = undo_marker(*document);
    EXPECT_FALSE(undo_rollback_to(*document, marker));
    Stroke({At(300, 20), At(300, 280)});
    Stroke({At(100, 20), At(100, 280)});
    EXPECT_TRUE(undo_rollback_to(*document, marker));
    EXPECT_EQ(Pixels(*document), marked);
    EXPECT_TRUE(document->history.redo.empty());

    undo_last(false);
    EXPECT_FALSE(undo_rollback_to(*document, marker)); // the step has gone
}

TEST_F(UndoSteps, TakeBackWhatRanOutOfMemory)
{
    Stroke({At(50, 150), At(550, 150)});
    const std::vector<uint32_t> before = Pixels(*document);
    const size_t steps = document->history.undo.size();
    EXPECT_FALSE(run_within_memory([&] {
        begin_undo_group(document, 72);
        Stroke({At(300, 20), At(300, 280)});
        run_within_memory([] { throw std::bad_alloc(); }); // a part of the same command
        ADD_FAILURE() << "it went on without memory";
    }));
    EXPECT_EQ(Pixels(*document), before);
    EXPECT_EQ(document->history.undo.size(), steps);
    EXPECT_FALSE(document->history.InGroup());
    EXPECT_TRUE(std::exchange(memory_ran_out(), false));
    EXPECT_TRUE(run_within_memory([&] { Stroke({At(300, 20), At(300, 280)}); }));
    EXPECT_FALSE(memory_ran_out());
}

TEST_F(UndoSteps, StayWhenMemoryRunsOutAfterThem)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    const auto paint = [] { Stroke({At(50, 150), At(550, 150)}); };
    const std::function<void()> finished[] = {[&] { run_within_memory(paint); }, redo_last};
    for (const auto& work : finished) {
        EXPECT_FALSE(run_event_within_memory([&] {
            work();
            throw std::bad_alloc(); // as the screen was drawn
        }));
        EXPECT_EQ(document->history.undo.size(), 1u);
        EXPECT_NE(Pixels(*document), blank);
        undo_last(false);
        EXPECT_EQ(Pixels(*document), blank);
    }
    memory_ran_out() = false;
}

TEST_F(UndoSteps, StayWholeWhenNobodyCanBeToldOfThem)
{
    const std::vector<uint32_t> before = Pixels(*document);
    bool memory_lasts = true;
    int value = 1;
    ASSERT_TRUE(prepare_undo_rect(document, document->Whole(), 24));
    undo_entry_remember(value, [&] { memory_lasts ? void() : throw std::bad_alloc(); });
    value = 2;
    const std::vector<uint32_t> row(10, 0x123456);
    document->pixels->pb_put(5, 5, 10, row.data());
    finish_undo_step();
    const std::vector<uint32_t> after = Pixels(*document);
    memory_lasts = false;
    undo_last(false);
    EXPECT_EQ(value, 1);
    EXPECT_EQ(Pixels(*document), before);
    redo_last();
    EXPECT_EQ(value, 2);
    EXPECT_EQ(Pixels(*document), after);
    EXPECT_TRUE(std::exchange(memory_ran_out(), false));
    memory_lasts = true;
}

TEST_F(UndoSteps, LeaveNoLayerCurrentThatGoesWithItsGroup)
{
    cruiser_group* const group = new_cruiser_group();
    layer* const member = new_layer_for_rect(document, {0, 0, 20, 20}, 0xFF000000);
    ASSERT_TRUE(prepare_undo_rect(document, document->Whole(), 24));
    put_layer(*member, top_of(*group));
    put_layer(*group, top_of(*document));
    undo_entry_add_object(group);
    set_current_layer(document, member);
    undo_last(false);
    EXPECT_FALSE(document->current_layer);
}

// Half of a change, or of the copy that takes it back, would be worse than none.
TEST_F(UndoSteps, ChangeAllOrNothingWhenMemoryAndDiskAreFull)
{
    ITileManager& tiles = ITileManager::instance();
    tiles.cleanupTiles(); // with the paging file that earlier tests have grown
    tiles.init_tiles();
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual = {};
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit full = {4 * tile_bytes, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    tiles.SetPhysicalMemory(0x1000000);
    struct Case {
        int side;        // 81 and 196 tiles
        bool is_painted; // blank paper takes no room, and neither does its copy
    };
    for (const auto [side, is_painted] : {Case{2160, true}, {3360, false}}) {
        SCOPED_TRACE(side);
        canvas* const large = new_document(side, side, L"", 0xFFFFFF, false);
        set_current_document(large);
        auto fill = [large, side, row = std::vector<uint32_t>(size_t(side))](uint32_t seed) mutable {
            for (int v = 0; v < side; ++v) {
                std::ranges::generate(row, [&] { return (seed = seed * 1664525 + 1013904223) >> 8; });
                large->pixels->pb_put(v, 0, side, row.data());
            }
        };
        if (is_painted)
            fill(1);
        const std::vector<uint32_t> before = Pixels(*large);
        const bool done = run_within_memory([&] {
            DocumentChange change(*large);
            prepare_undo_rect(large, large->Whole(), 24);
            fill(2);
            change.Finish();
        });
        EXPECT_EQ(done, Pixels(*large) != before);
        if (done)
            undo_last(false);
        EXPECT_TRUE(Pixels(*large) == before);
        EXPECT_FALSE(has_lost_pixels(*large));
        std::exchange(memory_ran_out(), false);
        set_current_document(document);
        release_cruiser(large);
    }
    tiles.SetPhysicalMemory(uint64_t(4) << 30);
    setrlimit(RLIMIT_FSIZE, &usual);
}

TEST_F(UndoSteps, BelongToTheDocumentThatWasChangedAndNotToTheOneInFront)
{
    Stroke({At(300, 20), At(300, 280)});
    canvas* const other = new_document(100, 100, L"", 0xFFFFFF, false);
    int value = 1;
    {
        DocumentChange change(*other);
        prepare_undo_rect(other, other->Whole(), 24);
        undo_entry_remember(value);
        value = 2;
        change.Finish();
    }
    undo_last(false); // the stroke
    EXPECT_EQ(value, 2);
    set_current_document(other);
    undo_last(false);
    EXPECT_EQ(value, 1);
    set_current_document(document);
    release_cruiser(other);
}

TEST_F(UndoSteps, AreKeptUpToALimit)
{
    set_undo_max_level(2);
    for (int x = 100; x < 500; x += 100)
        Stroke({At(x, 20), At(x, 280)});
    EXPECT_EQ(document->history.undo.size(), 2u);
    EXPECT_TRUE(free_memory_for_tiles());
    undo_last(false);
    EXPECT_TRUE(free_memory_for_tiles()); // the undone step
    EXPECT_FALSE(free_memory_for_tiles());
    set_undo_max_level(32);
}

TEST_F(UndoSteps, StayWhenALineOfTextComesAfterThem)
{
    set_undo_max_level(3);
    Stroke({At(100, 20), At(100, 280)});
    add_text_layer(*document, {50 << 16, 100 << 16});
    for (int i = 0; i < 5; ++i)
        text_layer_insert(document, L'a');
    undo_last(false);
    undo_last(false);
    set_undo_max_level(3); // as preferences do that are closed
    EXPECT_EQ(document->history.undo.size(), 5u);
    EXPECT_EQ(document->history.redo.size(), 2u);
    set_undo_max_level(2);
    EXPECT_EQ(document->history.undo.size(), 4u) << "the stroke";
    set_undo_max_level(32);
}

TEST_F(UndoSteps, StayWhenALayerIsMovedByKeysAfterThem)
{
    constexpr int moves = 25; // ten count as one
    AddLayer();
    document->history.undo.clear();
    Stroke({At(100, 20), At(100, 280)});
    for (int i = 0; i < moves; ++i)
        move_selected_layers(*document, 1, 0);
    set_undo_max_level(4);
    EXPECT_EQ(document->history.undo.size(), size_t(moves + 1));
    set_undo_max_level(3);
    EXPECT_EQ(document->history.undo.size(), size_t(moves)) << "the stroke";
    set_undo_max_level(32);
}

TEST_F(UndoSteps, BringBackADeletedLayer)
{
    layer* const first = AddLayer();
    layer* const second = AddLayer();
    ASSERT_TRUE(prepare_undo_layers(78, document));
    undo_entry_add_removed_layer(first);
    finish_undo_step();
    EXPECT_EQ(document->members.next, second);
    undo_last(false);
    EXPECT_EQ(document->members.next, first);
    EXPECT_EQ(document->current_layer, second);
    redo_last(); // the step owns the layer again and releases it
}

// Layers get other tiles around them whenever they are moved or the canvas changes.
TEST_F(UndoSteps, BringBackLayersWhoseTilesLieElsewhereByNow)
{
    const ShownPixels view(*document);
    ASSERT_TRUE(set_canvas_area(document, {0, 0, 800, 1000}));
    layer* const painted = new_layer_for_rect(document, document->Whole(), clear_pixel);
    put_layer(*painted, top_of(*document));
    ASSERT_TRUE(set_current_layer(document, painted));
    Stroke({At(100, 700), At(900, 700)});
    const auto stroke = [&] {
        std::vector<uint32_t> opacities;
        for (int v = 0; v < 800; ++v)
            for (int h = 100; h < 1000; h += 100)
                opacities.push_back(painted->pixels->GetPixel(v - painted->origin_v, h - painted->origin_h) >> 24);
        return opacities;
    };
    const std::vector<uint32_t> before = stroke();
    const std::function<void()> changes[][2] = {
        {[&] {
             set_canvas_area(document, {300, 0, 800, 1000});
         },
         [&] { move_selected_layers(*document, 0, 10); }},
        {clear_selection_contents,
         [&] {
             set_canvas_area(document, {-100, -100, 1100, 1300});
         }},
    };
    for (const auto& [first, second] : changes) {
        make_rectangle_selection(document, {650, 100, 750, 250}, SelectionMode::Replace);
        const size_t steps = document->history.undo.size();
        first();
        const std::vector<uint32_t> between = stroke();
        second();
        ASSERT_EQ(document->history.undo.size(), steps + 2);
        for (int times = 0; times < 2; ++times) {
            undo_last(false);
            EXPECT_EQ(stroke(), between);
            undo_last(false);
            EXPECT_EQ(stroke(), before);
            redo_last();
            EXPECT_EQ(stroke(), between);
            redo_last();
        }
        undo_last(false);
        undo_last(false);
    }
}

TEST_F(UndoSteps, FitAlsoTheGroupAroundALayer)
{
    layer* const painted = AddLayer();
    cruiser_group* const group = new_cruiser_group();
    put_layer(*group, bottom_of(*document));
    put_layer(*painted, bottom_of(*group));
    Stroke({At(50, 50), At(80, 50)});
    layer_content_bounds(painted, false);
    const Rect before = get_layer_bounds(*group);
    Stroke({At(300, 50), At(300, 250)});
    ASSERT_NE(get_layer_bounds(*group), before);
    undo_last(false);
    EXPECT_EQ(group->bounds, before);
}

// A recording knows nothing of what was given up, and effects work within these bounds.
TEST_F(UndoSteps, ThatAreGivenUpLeaveLayersTheirBounds)
{
    layer* const painted = AddLayer();
    Stroke({At(50, 150), At(550, 150)});
    const Rect bounds = painted->bounds;
    ASSERT_NE(bounds, fitted_bounds(*painted, *document));
    {
        const DocumentChange given_up(*document);
        ASSERT_TRUE(prepare_undo_layer(document, painted, false, 24));
    }
    EXPECT_EQ(painted->bounds, bounds);
}

TEST_F(UndoSteps, AreNotMadeWhileUndoIsOff)
{
    document->undo_suspended = true;
    EXPECT_FALSE(prepare_undo(document, false, 1));
    Stroke({At(50, 150), At(550, 150)});
    EXPECT_EQ(Pixel(300, 150), 0u);
    EXPECT_TRUE(document->history.undo.empty());
}

TEST_F(UndoSteps, TakeReliefAwayThatCameAfterTheCanvasGrew)
{
    ASSERT_TRUE(prepare_undo_kind(document, UndoKind::CanvasSize, 55, false));
    undo_entry_save_geometry(document);
    finish_undo_step();
    ASSERT_TRUE(ensure_impasto_depth_database(document));
    undo_last(false);
    EXPECT_FALSE(database_ref_is_valid(document->depth_plane)); // it would have the wrong size
    redo_last();
    EXPECT_TRUE(database_ref_is_valid(document->depth_plane));
}

TEST_F(UndoSteps, BringBackASelectionAndItsMask)
{
    const std::vector<uint32_t> blank = Pixels(*document);
    select_all();
    EXPECT_TRUE(picture_has_selection(document));
    undo_last(false);
    EXPECT_FALSE(picture_has_selection(document));
    EXPECT_EQ(Pixels(*document), blank);
    redo_last();
    EXPECT_TRUE(picture_has_selection(document));
    deselect();
    undo_last(false);
    EXPECT_TRUE(picture_has_selection(document));
}

// A step goes on without the mask where memory runs out, and may be done again later.
TEST_F(UndoSteps, PassOverAMaskThatStayedAsItWas)
{
    const auto change = make_mask_change(*document);
    Rect changed = {};
    make_rectangle_selection(document, {10, 10, 50, 50}, SelectionMode::Replace);
    const std::vector<uint32_t> selected = Pixels(*document);
    change->Swap(false, changed); // after an undo that left it out
    EXPECT_EQ(Pixels(*document), selected);
    change->Swap(true, changed);
    EXPECT_NE(Pixels(*document), selected);
    change->Swap(false, changed);
    EXPECT_EQ(Pixels(*document), selected);
}

TEST_F(UndoSteps, GoWithAChangeThatFails)
{
    Stroke({At(50, 150), At(550, 150)});
    const std::vector<uint32_t> before = Pixels(*document);
    const auto change = [&](bool succeeds) {
        DocumentChange made(*document);
        for (int x = 100; x < 500; x += 100)
            Stroke({At(x, 20), At(x, 280)});
        if (succeeds)
            made.Finish();
    };
    change(false);
    EXPECT_EQ(Pixels(*document), before);
    EXPECT_EQ(document->history.undo.size(), 1u);
    {
        const DocumentChange nothing(*document);
    }
    EXPECT_EQ(document->history.undo.size(), 1u);
    change(true);
    EXPECT_NE(Pixels(*document), before);
}
