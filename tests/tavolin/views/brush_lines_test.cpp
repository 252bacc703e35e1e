#include "tests/tavolin/views/document_window_fixture.h"

#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/ruler_guides.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_history.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/tools/brush_lines.h"
#include "tavolin/views/tools/clone_point_marks.h"
#include "tavolin/views/tools/tool_holder.h"

namespace
{

struct BrushAids : DocumentOnScreen {
    ~BrushAids() override
    {
        set_brush_line_mode(false);
        set_brushes_follow_outlines(false);
    }

    void Click(int16_t h, int16_t v)
    {
        const POINT place = OnScreen(h, v);
        screen.Advance(1000);
        screen.Click(place.x, place.y);
        screen.RunUntilIdle();
    }
};

} // namespace

TEST_F(BrushAids, LinesGoFromClickToClickUntilEnter)
{
    set_brush_line_mode(true);
    Click(100, 100);
    EXPECT_TRUE(document->history.undo.empty()) << "an anchor is no paint";
    Click(300, 100);
    EXPECT_EQ(Pixel(200, 100), 0u);
    Click(300, 200);
    EXPECT_EQ(Pixel(300, 150), 0u);
    EXPECT_EQ(document->history.undo.size(), 2u);

    EXPECT_TRUE(Tools::current_tool().EnterKey());
    Click(500, 250);
    EXPECT_EQ(document->history.undo.size(), 2u) << "a new chain";
    EXPECT_EQ(Pixel(400, 225), 0xFFFFFFu);
    set_brush_line_mode(false);
    EXPECT_EQ(Shown(500, 256), 0xFFFFFFu) << "its mark is gone";
}

TEST_F(BrushAids, AfterUndoALineBeginsWhereTheOneBeforeDid)
{
    set_brush_line_mode(true);
    Click(100, 100);
    Click(300, 100);
    undo_last(false);
    Click(100, 250);
    EXPECT_EQ(Pixel(100, 175), 0u);
    undo_last(false);
    redo_last();
    Click(300, 250);
    EXPECT_EQ(Pixel(200, 250), 0u);
}

TEST_F(BrushAids, LinesBeginAnewInAPictureOfAnotherShape)
{
    set_brush_line_mode(true);
    Click(100, 100);
    Click(100, 250);
    flip_canvas_horizontal();
    Click(300, 200);
    EXPECT_EQ(Pixel(200, 225), 0xFFFFFFu);
    undo_last(false);
    Click(100, 100);
    EXPECT_EQ(Pixel(200, 150), 0xFFFFFFu);
    Click(300, 100);
    EXPECT_EQ(Pixel(200, 100), 0u);
}

TEST_F(BrushAids, LinesKeepTheirAnglesWhenThePointerStandsStill)
{
    set_brush_line_mode(true);
    Click(100, 100);
    screen.PressKey(VK_SHIFT);
    Click(400, 112);
    screen.ReleaseKey(VK_SHIFT);
    EXPECT_EQ(Pixel(390, 100), 0u);
    EXPECT_EQ(Pixel(390, 111), 0xFFFFFFu);
}

TEST_F(BrushAids, LinesSnapToGuidesAlsoUnderThePerspectiveGrid)
{
    document->guides.shown = document->guides.snap = true;
    add_guide(document, 100 << 16, false);
    current_grid() = {};
    show_perspective_grid();
    set_brush_line_mode(true);
    Click(200, 104);
    Click(400, 104);
    toggle_perspective_grid();
    current_grid() = {};
    EXPECT_LT(Pixel(300, 92), 0xFFFFFFu);
}

TEST(BrushLines, SnapToEightDirections)
{
    const std::pair<Point, Point> cases[] = {{{10, 100}, {0, 100}},   {{100, 10}, {100, 0}},
                                             {{60, 100}, {80, 80}},   {{-60, 100}, {-80, 80}},
                                             {{-5, -100}, {0, -100}}, {{-90, -70}, {-80, -80}}};
    for (const auto& [from, to] : cases)
        EXPECT_EQ(Tools::snap_to_eight_directions({0, 0}, from), to) << from.h << ' ' << from.v;
}

TEST_F(BrushAids, StrokesRunAlongAnOutlineAndStopAwayFromIt)
{
    new_shape_from_rect(*document, {100, 100, 200, 400}, ShapeKind::Rectangle);
    const size_t steps = document->history.undo.size();
    set_brushes_follow_outlines(true);
    Drag({84, 150}, {116, 350}, 20);
    EXPECT_GT(document->history.undo.size(), steps);
    EXPECT_EQ(Shown(160, 84), 0xFFFFFFu) << "where the pointer went";
    EXPECT_LT(Shown(160, 97), 0x202020u) << "where the outline is";

    const size_t after = document->history.undo.size();
    Drag({250, 150}, {280, 350});
    EXPECT_EQ(document->history.undo.size(), after);
}

TEST_F(BrushAids, ClonePointsShowAsSoonAsTheyAreSet)
{
    BrushVariant brush = PlainBrush();
    brush.clone_sample = true;
    Use(brush);
    choose_clone_source(*document);
    set_clone_type(4, true, true);
    screen.PressKey(VK_MENU);
    for (const Point corner : {Point{50, 100}, Point{50, 300}, Point{200, 300}, Point{200, 100}}) {
        Click(corner.h, corner.v);
        EXPECT_NE(Shown(corner.h, corner.v), 0xFFFFFFu) << corner.h << ' ' << corner.v;
    }
    screen.ReleaseKey(VK_MENU);
    screen.RunUntilIdle();
    choose_clone_source(*document);
}

TEST_F(BrushAids, ClonePointsAreDraggedWhereTheyShow)
{
    BrushVariant brush = PlainBrush();
    brush.clone_sample = true;
    Use(brush);
    choose_clone_source(*document);
    set_clone_type(2, true, true);
    clone_points().source_index = clone_points().point_count = 2;
    move_clone_point(true, 0, 100 - clone_points().source_points[0][0], 50 - clone_points().source_points[0][1]);
    screen.PressKey(VK_MENU);
    Drag({52, 101}, {120, 300});
    screen.ReleaseKey(VK_MENU);
    screen.RunUntilIdle();
    EXPECT_NEAR(clone_points().source_points[0][0], 300, 2);
    EXPECT_NEAR(clone_points().source_points[0][1], 120, 2);
    choose_clone_source(*document);
}
