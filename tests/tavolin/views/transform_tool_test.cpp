#include "tests/tavolin/scripts/script_texts.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include "bristlon/host/canvas_reach.h"
#include "platform/screen/answers.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/painting/sample_painting.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_history.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/ui_conditions.h"
#include "tavolin/views/tools/transform_tool.h"
#include "tests/tavolin/failing_memory.h"

#include <numbers>
#include <sstream>

using Tools::dragged_quad;
using Tools::TransformDrag;
using Tools::TransformMode;

namespace
{

constexpr uint32_t red = 0x00FF0000, white = 0x00FFFFFF;

struct TransformTool : DocumentOnScreen {
    TransformTool()
    {
        session_init();
        layer* const object = new_layer_in_rect(document, {100, 100, 150, 200}, {.with_undo = false});
        fill_picture_rect(object,
                          {int16_t(100 - object->origin_v), int16_t(100 - object->origin_h),
                           int16_t(150 - object->origin_v), int16_t(200 - object->origin_h)},
                          red, true, false);
        new_tool(ToolKind::Transform);
        screen.RunUntilIdle();
    }
    ~TransformTool() override { new_tool(ToolKind::Brush); }

    const Rect& Bounds() const { return document->current_layer->bounds; }
    static Tools::CTransformTool& Tool() { return *Tools::current_transform_tool(); }
};

} // namespace

TEST_F(TransformTool, MovesAndScalesUntilThePainterAgreesOrNot)
{
    const size_t steps = document->history.undo.size();
    Drag({110, 110}, {210, 310});
    EXPECT_EQ(Shown(120, 110) & 0xFFFFFF, white);
    EXPECT_EQ(Shown(320, 215) & 0xFFFFFF, red);
    EXPECT_EQ(document->history.undo.size(), steps);
    Tool().EscapeKey();
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(120, 110) & 0xFFFFFF, red);
    EXPECT_EQ(Shown(320, 215) & 0xFFFFFF, white);

    Drag({150, 200}, {200, 300}); // by a corner
    EXPECT_EQ(Tool().Mode(), TransformMode::Move);
    Tool().EnterKey();
    EXPECT_EQ(current_tool_kind(), ToolKind::LayerAdjuster);
    EXPECT_EQ(document->history.undo.size(), steps + 1);
    EXPECT_NEAR(Bounds().right, 300, 1);
    EXPECT_NEAR(Bounds().bottom, 200, 1);
    undo_last(false);
    EXPECT_EQ(Bounds().right, 200);
}

TEST_F(TransformTool, MovesNothingWithAClickThatSlips)
{
    const size_t steps = document->history.undo.size();
    Drag({110, 110}, {113, 114});
    Tool().EnterKey();
    EXPECT_EQ(document->history.undo.size(), steps);
}

TEST_F(TransformTool, LeavesANewLayerRoomAllOverThePicture)
{
    new_tool(ToolKind::Brush);
    layer* const object = new_layer_in_rect(document, document->bounds, {.with_undo = false});
    fill_picture_rect(object, moved_rect({100, 100, 150, 200}, -object->origin_h, -object->origin_v), red, true, false);
    new_tool(ToolKind::Transform);
    screen.RunUntilIdle();
    Drag({150, 200}, {200, 300});
    Tool().EnterKey();
    EXPECT_NE(document->current_layer, object);
    EXPECT_EQ(Bounds(), document->bounds);
}

TEST_F(TransformTool, TurnsWithAKeyThatIsPressedOverACorner)
{
    const POINT corner = OnScreen(200, 150);
    screen.MoveMouse(corner.x, corner.y);
    screen.PressKey(VK_CONTROL);
    screen.RunUntilIdle();
    EXPECT_EQ(Tool().Mode(), TransformMode::Rotate);
    screen.ReleaseKey(VK_CONTROL);
    screen.RunUntilIdle();
    EXPECT_EQ(Tool().Mode(), TransformMode::Move);

    screen.PressKey(VK_CONTROL);
    screen.MoveMouse(1, 1);
    screen.ReleaseKey(VK_CONTROL); // beside the document
    screen.RunUntilIdle();
    Drag({110, 110}, {110, 210});
    EXPECT_EQ(Tool().Mode(), TransformMode::Move);
    EXPECT_EQ(Shown(220, 110) & 0xFFFFFF, red);
}

TEST_F(TransformTool, SaysThatItsLayerIsHidden)
{
    new_tool(ToolKind::Brush);
    document->current_layer->flags |= cruiser_flag::hidden;
    set_alerts_silenced(false);
    queue_answer(Question::Alert, {1, {}});
    new_tool(ToolKind::Transform);
    set_alerts_silenced(true);
    EXPECT_FALSE(has_queued_answer(Question::Alert)) << "said nothing";
    clear_queued_answers();
}

TEST_F(TransformTool, CanBeSavedBeforeItIsApplied)
{
    mark_document_modified(document, false);
    EXPECT_FALSE(is_command_key_enabled("MenuFile|Save"));
    Drag({110, 110}, {110, 210});
    EXPECT_TRUE(is_command_key_enabled("MenuFile|Save"));
    Tool().EscapeKey();
    EXPECT_FALSE(is_command_key_enabled("MenuFile|Save"));
}

TEST_F(TransformTool, AsksBeforeItIsPutAway)
{
    Drag({110, 110}, {110, 210});
    new_tool(ToolKind::Brush); // silenced questions answer yes
    EXPECT_EQ(current_tool_kind(), ToolKind::Brush);
    EXPECT_EQ(Bounds().left, 200);
}

TEST_F(TransformTool, IsAskedBeforeAnythingIsUndoneOrDoneAgain)
{
    new_tool(ToolKind::Brush);
    set_selected_layers_opacity(*document, 0x8000);
    for (const bool redo : {false, true}) {
        new_tool(ToolKind::Transform);
        Drag({110, 110}, {110, 210});
        redo ? redo_last() : undo_last(false);
        EXPECT_NE(current_tool_kind(), ToolKind::Transform);
        EXPECT_EQ(Bounds().left, redo ? 200 : 100);
        EXPECT_EQ(document->history.undo.size(), redo ? 2u : 1u);
        EXPECT_EQ(document->history.redo.size(), redo ? 0u : 1u);
    }
}

TEST_F(TransformTool, StaysWhenAnUnderpaintingBelowItIsReset)
{
    new_tool(ToolKind::Brush);
    Underpainting& underpainting = get_underpainting();
    underpainting.values.brightness = 80;
    underpainting.Refresh();
    ASSERT_TRUE(underpainting.IsPending());
    new_tool(ToolKind::Transform);
    Drag({110, 110}, {110, 210});
    underpainting.Revert();
    EXPECT_EQ(Bounds().left, 200);
    EXPECT_EQ(document->history.undo.size(), 2u);
    EXPECT_FALSE(underpainting.IsPending());
}

TEST_F(TransformTool, LetsGoOfADocumentThatCloses)
{
    Drag({110, 110}, {110, 210});
    close_all_documents(false);
    const Tools::CTransformTool* const left = Tools::current_transform_tool();
    EXPECT_TRUE(!left || !left->CanTransform());
}

TEST_F(TransformTool, StaysOutOfSamplesOfBrushes)
{
    Drag({110, 110}, {110, 210});
    const cruiser* const moved = document->current_layer;
    {
        const SamplePainting sample(current_variant(), 60, 40, white, white, 0);
        canvas* const paper = current_document();
        set_current_layer(paper, new_layer_in_rect(paper, {0, 0, 20, 20}, {.with_undo = false}));
    }
    EXPECT_EQ(document->current_layer, moved);
    EXPECT_EQ(query_ui_condition(kTransformPending), 1);
    Tool().EscapeKey();
    EXPECT_EQ(Bounds().left, 100);
}

TEST_F(TransformTool, LeavesALayerWholeWhenMemoryRunsOut)
{
    const size_t steps = document->history.undo.size();
    Drag({110, 110}, {110, 210});
    try_without_memory([&] { run_event_within_memory([&] { Tool().EnterKey(); }); },
                       [&] {
                           const bool is_done = document->history.undo.size() > steps;
                           ASSERT_EQ(list_count(&document->members), 1);
                           EXPECT_EQ(Bounds().left, is_done ? 200 : 100);
                           if (is_done)
                               undo_last(false);
                           new_tool(ToolKind::Transform);
                           Drag({110, 110}, {110, 210});
                       });
    memory_ran_out() = false;
}

// What ran out of memory may have left half of a change in the layer that the tool holds.
TEST_F(TransformTool, AsksNothingWhenMemoryRunsOut)
{
    Drag({110, 110}, {110, 210});
    set_alerts_silenced(false);
    queue_answer(Question::Alert, {});
    run_event_within_memory([] { throw std::bad_alloc(); });
    set_alerts_silenced(true);
    EXPECT_TRUE(has_queued_answer(Question::Alert));
    clear_queued_answers();
    EXPECT_EQ(current_tool_kind(), ToolKind::LayerAdjuster);
    EXPECT_EQ(Bounds().left, 100);
    EXPECT_TRUE(std::exchange(memory_ran_out(), false));
}

TEST_F(TransformTool, RecordsWhatItDidForScripts)
{
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    session->live = true;
    Drag({110, 110}, {110, 210});
    commit_transform();
    session->live = false;
    undo_last(false);
    EXPECT_EQ(Bounds().left, 100);

    new_tool(ToolKind::Transform);
    const auto played = session_reopen(*session);
    std::string printed;
    set_script_text_sink([&](std::string_view text) { printed += text; });
    ScriptRecordHeader header;
    while (session_get_header(*played, header) == ScriptRead::Done && header.opcode != 346)
        session_skip_record(*played, header);
    ASSERT_EQ(header.opcode, 346);
    const ScriptPosition place = session_tell(*played);
    EXPECT_TRUE(script_opcode(346).proc({.mode = ScriptMode::PrintText, .session = played.get(), .header = header}));
    set_script_text_sink(nullptr);
    EXPECT_TRUE(printed.starts_with("transform center x  250.000 y  125.000 p0x  200.000 p0y  100.000 ")) << printed;

    ASSERT_TRUE(session_seek(*played, place));
    EXPECT_TRUE(script_opcode(346).proc({.mode = ScriptMode::PlayBack, .session = played.get(), .header = header}));
    EXPECT_EQ(Bounds().left, 200);
}

TEST_F(TransformTool, BringsInWhatItPullsOverTheEdgeOfAPattern)
{
    document->wrap_on = true;
    const size_t steps = document->history.undo.size();
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    session->live = true;
    Drag({110, 110}, {110, 560}); // from 550 to 650
    commit_transform();
    session->live = false;
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(30, 120) & 0xFFFFFF, red);
    EXPECT_EQ(Shown(570, 120) & 0xFFFFFF, red);
    EXPECT_EQ(document->history.undo.size(), steps + 1);
    undo_last(false);
    EXPECT_EQ(Bounds().left, 100);

    new_tool(ToolKind::Transform);
    play_script_now(session_reopen(*session), PlaybackMode::Script);
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(30, 120) & 0xFFFFFF, red);
    EXPECT_EQ(document->history.undo.size(), steps + 1);
}

// Strokes near an edge of a pattern go on beyond the other one, as far as their layer reaches.
TEST_F(TransformTool, PullsOnlyWhatTheTileOfAPatternShows)
{
    document->wrap_on = true;
    layer* const object = new_layer_in_rect(document, {100, 500, 150, 580}, {.with_undo = false});
    for (const Rect& painted : {Rect{100, 500, 150, 580}, Rect{100, -50, 150, -20}})
        fill_picture_rect(object, moved_rect(painted, -object->origin_h, -object->origin_v), red, true, false);
    const auto expect_all_of_it = [this] { // from 570 to 650
        screen.RunUntilIdle();
        for (const int h : {575, 595, 5, 45})
            EXPECT_EQ(Shown(h, 120) & 0xFFFFFF, red) << h;
        for (const int h : {565, 55})
            EXPECT_EQ(Shown(h, 120) & 0xFFFFFF, white) << h;
    };
    new_tool(ToolKind::Brush);
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    session->live = true;
    new_tool(ToolKind::Transform);
    EXPECT_EQ(Tool().Quad().start, Rect(100, 500, 150, 580));
    Drag({110, 510}, {110, 580});
    commit_transform();
    session->live = false;
    expect_all_of_it();
    undo_last(false);
    play_script_now(session_reopen(*session), PlaybackMode::Script);
    expect_all_of_it();
}

// Also where there is other paint, so that all of it together is wider than the tile.
TEST_F(TransformTool, BringsInASelectionThatItPullsOverTheEdgesOfAPattern)
{
    document->wrap_on = true;
    document->wrap_shift = 200;
    const Rect leaf = {180, 500, 210, 580};
    layer* const object = static_cast<layer*>(document->current_layer);
    const auto expect_all_of_it = [&](const char* where) { // from 570, 290 to 650, 320
        screen.RunUntilIdle();
        for (const int h : {565, 575, 595, 605, 645, 655})
            for (const int v : {285, 295, 305, 315, 325}) {
                const Point seen = bristlon::place_in_pattern(*document, h, v);
                const bool is_leaf = h > 570 && h < 650 && v > 290 && v < 320;
                EXPECT_EQ(Shown(seen.h, seen.v) & 0xFFFFFF, is_leaf ? red : white) << where << h << ", " << v;
                EXPECT_EQ(point_in_selection(document, seen), is_leaf) << where << h << ", " << v;
            }
    };
    for (const WrapKind kind : {WrapKind::Plain, WrapKind::ShiftedRows, WrapKind::ShiftedColumns})
        for (const bool on_layer : {true, false}) {
            document->wrap_kind = kind;
            picture& target = on_layer ? static_cast<picture&>(*object) : *document;
            set_current_layer(document, on_layer ? object : nullptr);
            fill_picture_rect(&target, moved_rect(leaf, -target.origin_h, -target.origin_v), red, true, false);
            make_rectangle_selection(document, leaf, SelectionMode::Replace);
            new_tool(ToolKind::Brush);
            const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
            session->live = true;
            new_tool(ToolKind::Transform);
            Drag({190, 510}, {300, 580});
            commit_transform();
            session->live = false;
            expect_all_of_it(on_layer ? "layer, " : "canvas, ");
            undo_last(false);
            play_script_now(session_reopen(*session), PlaybackMode::Script);
            expect_all_of_it("played, ");
            undo_last(false);
            end_selection(*document);
        }
}

TEST_F(TransformTool, BringsInWhatIsWiderThanThePattern)
{
    document->wrap_on = true;
    layer* const object = static_cast<layer*>(document->current_layer);
    for (const Rect& half : {Rect{100, 0, 150, 30}, Rect{100, 540, 150, 600}}) // of a stroke over the edge
        fill_picture_rect(object, moved_rect(half, -object->origin_h, -object->origin_v), red, true, false);
    include_layer_content(*object);
    new_tool(ToolKind::Brush);
    new_tool(ToolKind::Transform);
    transform_quad wider = Tool().Quad();
    ASSERT_EQ(wider.start, Rect(100, 0, 150, 600));
    wider.corners[1].x = wider.corners[2].x = 900;
    Tool().ShowQuad(wider);
    commit_transform();
    screen.RunUntilIdle();
    for (const int h : {10, 40, 160, 290, 215, 295}) // 0 to 45, 150 to 300, and 810 to 900
        EXPECT_EQ(Shown(h, 120) & 0xFFFFFF, red) << h;
    for (const int h : {50, 145, 305, 590})
        EXPECT_EQ(Shown(h, 120) & 0xFFFFFF, white) << h;
}

TEST_F(TransformTool, LeavesNoGapWhereSidesOfASkewedPatternMeet)
{
    document->wrap_on = true;
    layer* const object = new_layer_in_rect(document, document->Whole(), {.with_undo = false});
    for (const bool on_layer : {true, false}) {
        set_current_layer(document, on_layer ? object : nullptr);
        picture& target = on_layer ? static_cast<picture&>(*object) : *document;
        fill_picture_rect(&target, moved_rect(document->Whole(), -target.origin_h, -target.origin_v), red, true, false);
        new_tool(ToolKind::Brush);
        new_tool(ToolKind::Transform);
        transform_quad skewed = Tool().Quad();
        skewed.corners[0].x = 70;
        skewed.corners[1].x += 70;
        Tool().ShowQuad(skewed);
        commit_transform();
        screen.RunUntilIdle();
        for (int h = 0; h < document->width; ++h)
            ASSERT_EQ(Shown(h, 120) & 0xFFFFFF, red) << h << (on_layer ? ", layer" : ", canvas");
        object->flags |= cruiser_flag::hidden;
    }
}

TEST_F(TransformTool, MakesPixelsInScriptsOnlyOfWhatTheyTransform)
{
    new_tool(ToolKind::Brush);
    play_text("make_shape type 102 top 20 left 20 bottom 60 right 90 flags 0");
    play_text("new_tool 3");
    EXPECT_EQ(document->current_layer->type, CruiserType::Shape); // the painter may have refused
    play_text("transform center x 55 y 100 p0x 20 p0y 80 p1x 90 p1y 80 p2x 90 p2y 120 p3x 20 p3y 120");
    EXPECT_EQ(document->current_layer->type, CruiserType::Image);
    EXPECT_NEAR(Bounds().top, 80, 1);
}

TEST_F(TransformTool, PullsFurtherInScriptsThatArePlayedLarger)
{
    new_tool(ToolKind::LayerAdjuster);
    make_rectangle_selection(document, document->Whole(), SelectionMode::Replace);
    play_text("script_version_number version 1\n"
              "playback_reference_rectangle top 0 left 0 bottom 150 right 300\n"
              "sel_none\n"
              "new_tool 3\n"
              "transform center x 55 y 100 p0x 20 p0y 80 p1x 90 p1y 80 p2x 90 p2y 120 p3x 20 p3y 120");
    EXPECT_NEAR(Bounds().top, 160, 1);
    EXPECT_NEAR(Bounds().right, 180, 1);
}

TEST_F(TransformTool, EndsItsWorkBeforeScriptsChangeThePicture)
{
    const size_t steps = document->history.undo.size();
    Drag({110, 110}, {110, 210});
    play_text("flip_canvas_horizontal"); // silenced questions answer yes
    EXPECT_NE(current_tool_kind(), ToolKind::Transform);
    EXPECT_EQ(document->history.undo.size(), steps + 2);
    EXPECT_EQ(Bounds().left, 600 - 300);

    new_tool(ToolKind::Transform);
    play_text("delete_floating_selection");
    play_text("transform center x 55 y 100 p0x 20 p0y 80 p1x 90 p1y 80 p2x 90 p2y 120 p3x 20 p3y 120");
    EXPECT_EQ(document->history.undo.size(), steps + 3) << "the tool has gone before its layer";
}

// Taking up the tool dries wet paint and makes pixels of the layer, and recordings tell that behind the tool.
TEST_F(TransformTool, StaysInScriptsWhileItsLayerIsPrepared)
{
    for (const char* const preparation : {"dry", "commit_dynamic_layer"}) { // has pixels already
        new_tool(ToolKind::Transform);
        play_text(preparation);
        play_text("transform center x 55 y 100 p0x 20 p0y 80 p1x 90 p1y 80 p2x 90 p2y 120 p3x 20 p3y 120");
        EXPECT_NEAR(Bounds().top, 80, 1) << preparation;
        undo_last(false);
    }
}

TEST_F(TransformTool, RecordsThatItPulledACopy)
{
    new_tool(ToolKind::LayerAdjuster);
    const auto session = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    transform_copy();
    session->live = true;
    Drag({110, 110}, {110, 260});
    commit_transform();
    session->live = false;
    EXPECT_EQ(Shown(120, 120) & 0xFFFFFF, red);
    undo_last(false);

    new_tool(ToolKind::Transform);
    const auto played = session_reopen(*session);
    ScriptRecordHeader header;
    while (session_get_header(*played, header) == ScriptRead::Done && header.opcode != 346)
        session_skip_record(*played, header);
    ASSERT_EQ(header.opcode, 346);
    EXPECT_TRUE(script_opcode(346).proc({.mode = ScriptMode::PlayBack, .session = played.get(), .header = header}));
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(120, 120) & 0xFFFFFF, red) << "where it was";
    EXPECT_EQ(Shown(270, 120) & 0xFFFFFF, red) << "and beside it";
}

TEST(TransformDragging, DoesWhatItsModeSays)
{
    using Grip = TransformDrag::Grip;
    const transform_quad before = quad_init_from_rect({100, 100, 200, 300});
    struct Case {
        const char* what;
        TransformMode mode;
        TransformDrag drag;
        std::array<quad_point, 4> corners;
    };
    const quad_point left_top = {100, 100}, right_top = {300, 100}, right_bottom = {300, 200}, left_bottom = {100, 200};
    const Case cases[] = {
        {"a corner",
         TransformMode::Scale,
         {Grip::Corner, 2, right_bottom, {400, 250}},
         {{left_top, {400, 100}, {400, 250}, {100, 250}}}},
        {"a corner with Shift",
         TransformMode::Scale,
         {Grip::Corner, 2, right_bottom, {500, 300}, true},
         {{left_top, {500, 100}, {500, 300}, {100, 300}}}},
        {"a corner with Option",
         TransformMode::Scale,
         {Grip::Corner, 2, right_bottom, {350, 200}, false, true},
         {{{50, 100}, {350, 100}, {350, 200}, {50, 200}}}},
        {"a side",
         TransformMode::Scale,
         {Grip::Side, 1, {300, 150}, {320, 170}},
         {{left_top, {320, 100}, {320, 200}, left_bottom}}},
        {"a slanted side with Option",
         TransformMode::Skew,
         {Grip::Side, 0, {200, 100}, {230, 100}, false, true},
         {{{130, 100}, {330, 100}, right_bottom, left_bottom}}},
        {"a slanted side",
         TransformMode::Skew,
         {Grip::Side, 0, {200, 100}, {230, 100}},
         {{{130, 100}, {330, 100}, {270, 200}, {70, 200}}}},
        {"one corner",
         TransformMode::Distort,
         {Grip::Corner, 0, left_top, {90, 70}},
         {{{90, 70}, right_top, right_bottom, left_bottom}}},
        {"two corners",
         TransformMode::Perspective,
         {Grip::Corner, 0, left_top, {100, 120}},
         {{{100, 120}, right_top, right_bottom, {100, 180}}}},
        {"a quarter turn in steps",
         TransformMode::Rotate,
         {Grip::Corner, 1, {300, 150}, {203, 260}, true},
         {{{250, 50}, {250, 250}, {150, 250}, {150, 50}}}},
        {"level moves",
         TransformMode::Move,
         {Grip::Inside, 0, {150, 150}, {180, 153}, true},
         {{{130, 100}, {330, 100}, {330, 200}, {130, 200}}}},
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.what);
        const std::optional<transform_quad> after = dragged_quad(before, one.mode, one.drag);
        ASSERT_TRUE(after);
        for (size_t i = 0; i < 4; ++i) {
            EXPECT_NEAR(after->corners[i].x, one.corners[i].x, 0.5) << i;
            EXPECT_NEAR(after->corners[i].y, one.corners[i].y, 0.5) << i;
        }
    }
    EXPECT_FALSE(dragged_quad(before, TransformMode::Skew, {Grip::Corner, 0, left_top, {0, 0}}));
    EXPECT_FALSE(dragged_quad(before, TransformMode::Rotate, {Grip::Side, 0, {200, 100}, {0, 0}}));
    const std::optional<transform_quad> centred =
        dragged_quad(before, TransformMode::Move, {Grip::Centre, 0, {200, 150}, {103, 98}});
    ASSERT_TRUE(centred);
    EXPECT_EQ(centred->centre, left_top) << "it snaps to corners";
}
