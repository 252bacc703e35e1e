#include "tests/tavolin/views/document_window_fixture.h"

#include "tavolin/base/binding/data_source.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/selection/magic_wand.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/layer_marks.h"
#include "tavolin/upcalls/tracing_paper.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"

struct ToolsInWindow : DocumentOnScreen {
    ~ToolsInWindow() override { new_tool(ToolKind::Brush); }

    void Click(Point place)
    {
        const POINT point = OnScreen(place.h, place.v);
        screen.Click(point.x, point.y);
        screen.RunUntilIdle();
    }

    bool IsSelected(int16_t h, int16_t v) { return point_in_selection(document, {v, h}); }
};

TEST_F(ToolsInWindow, SelectWhatTheyAreDrawnAround)
{
    new_tool(ToolKind::RectangularSelection);
    Drag({50, 100}, {150, 300});
    EXPECT_TRUE(IsSelected(100, 50) && IsSelected(299, 149));
    EXPECT_FALSE(IsSelected(99, 50) || IsSelected(300, 149) || IsSelected(200, 150));

    new_tool(ToolKind::OvalSelection);
    screen.PressKey(VK_SHIFT);
    Drag({100, 300}, {200, 400});
    screen.ReleaseKey(VK_SHIFT);
    EXPECT_TRUE(IsSelected(200, 100) && IsSelected(350, 150)) << "both";
    EXPECT_FALSE(IsSelected(395, 105)) << "a corner of the oval";

    new_tool(ToolKind::PolygonSelection);
    for (const Point corner : {Point{20, 20}, Point{20, 80}, Point{80, 20}, Point{20, 20}}) {
        screen.Advance(1000);
        Click(corner);
    }
    EXPECT_TRUE(IsSelected(40, 40));
    EXPECT_FALSE(IsSelected(70, 70) || IsSelected(200, 100));

    new_tool(ToolKind::Brush);
    Drag({40, 10}, {40, 200});
    EXPECT_EQ(Pixel(40, 40), 0u);
    EXPECT_EQ(Pixel(120, 40), 0xFFFFFFu) << "paint stays inside";
}

TEST_F(ToolsInWindow, GoOnWithStraightLinesWhileAltIsDown)
{
    new_tool(ToolKind::Lasso);
    const POINT from = OnScreen(100, 100), to = OnScreen(120, 100);
    screen.MoveMouse(from.x, from.y);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse(to.x, to.y);
    screen.RunUntilIdle();
    screen.PressKey(VK_MENU);
    screen.ReleaseButton(VK_LBUTTON); // where the key was pressed
    screen.RunUntilIdle();
    for (const Point corner : {Point{100, 300}, Point{250, 300}}) {
        screen.Advance(1000);
        Click(corner);
    }
    screen.ReleaseKey(VK_MENU);
    screen.RunUntilIdle();
    EXPECT_TRUE(IsSelected(290, 110) && IsSelected(290, 200));
    EXPECT_FALSE(IsSelected(110, 200));
}

TEST_F(ToolsInWindow, AddRectanglesOfAnyShapeAndDrawThemFromTheMiddle)
{
    new_tool(ToolKind::RectangularSelection);
    Drag({10, 10}, {30, 30});
    screen.PressKey(VK_SHIFT);
    Drag({100, 100}, {150, 300});
    screen.ReleaseKey(VK_SHIFT);
    EXPECT_TRUE(IsSelected(20, 20) && IsSelected(290, 140));
    EXPECT_FALSE(IsSelected(290, 160)) << "Shift adds; it does not make a square, too";

    const POINT middle = OnScreen(400, 150), corner = OnScreen(420, 200);
    screen.MoveMouse(middle.x, middle.y);
    screen.PressButton(VK_LBUTTON);
    screen.PressKey(VK_MENU);
    screen.MoveMouse(corner.x, corner.y);
    screen.ReleaseButton(VK_LBUTTON);
    screen.ReleaseKey(VK_MENU);
    screen.RunUntilIdle();
    EXPECT_TRUE(IsSelected(381, 101) && IsSelected(419, 199));
    EXPECT_FALSE(IsSelected(20, 20) || IsSelected(379, 150));
}

TEST_F(ToolsInWindow, DrawNoShapeWhenTheDragGoesBackToItsStart)
{
    new_tool(ToolKind::ShapeRectangle);
    const POINT start = OnScreen(100, 100), away = OnScreen(160, 140);
    screen.MoveMouse(start.x, start.y);
    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle();
    for (const POINT place : {away, start}) {
        screen.MoveMouse(place.x, place.y);
        screen.RunUntilIdle();
    }
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_TRUE(list_is_empty(&document->members));
    Drag({100, 100}, {140, 160});
    EXPECT_EQ(list_count(&document->members), 1);
}

TEST_F(ToolsInWindow, FillWhatIsSelected)
{
    Drag({100, 200}, {250, 200});
    new_tool(ToolKind::RectangularSelection);
    Drag({120, 100}, {220, 300});
    set_selected_color_rgb(0xFF0000);
    new_tool(ToolKind::PaintBucket);
    Click({150, 150});
    EXPECT_EQ(Pixel(150, 200), 0xFF0000u);
    EXPECT_EQ(Pixel(250, 200), 0xFF0000u) << "behind the line, too";
    EXPECT_EQ(Pixel(90, 150), 0xFFFFFFu) << "outside of the selection";
    EXPECT_EQ(Shown(150, 200), 0xFF0000u);
    undo_last(false);
    EXPECT_EQ(Pixel(150, 200), 0xFFFFFFu);
}

TEST_F(ToolsInWindow, SelectWhatIsOfLikeColour)
{
    Drag({100, 100}, {100, 500});
    new_tool(ToolKind::MagicWand);
    Click({100, 300});
    EXPECT_TRUE(IsSelected(300, 100) && IsSelected(450, 100));
    EXPECT_FALSE(IsSelected(300, 150));
}

TEST_F(ToolsInWindow, SelectAnewWithAClickInsideTheSelection)
{
    fill_picture_rect(document, {0, 200, 300, 400}, 0xE0E0E0, true, false);
    new_tool(ToolKind::MagicWand);
    WandOptions options = {.tolerance = 0};
    set_wand_options(options);
    Click({100, 100});
    ASSERT_FALSE(IsSelected(300, 100));
    options.tolerance = 100;
    set_wand_options(options);
    const size_t steps = document->history.undo.size();
    Click({100, 100});
    EXPECT_TRUE(IsSelected(300, 100));
    EXPECT_EQ(document->history.undo.size(), steps + 1);

    undo_last(false);
    Drag({100, 100}, {100, 150});
    EXPECT_TRUE(IsSelected(220, 100)) << "a drag moves it";
    EXPECT_FALSE(IsSelected(20, 100));
}

TEST_F(ToolsInWindow, SelectAllColoursThatTheWandIsDraggedAcrossAlsoInAHurry)
{
    fill_picture_rect(document, {0, 200, 300, 300}, 0xE08040, true, false);
    fill_picture_rect(document, {0, 300, 300, 400}, 0x4080E0, true, false);
    new_tool(ToolKind::MagicWand);
    const POINT from = OnScreen(100, 100), to = OnScreen(350, 100);
    screen.SetPace(10);
    screen.Drag(from, to, 5);
    screen.LetWait();
    screen.RunUntilIdle();
    EXPECT_TRUE(IsSelected(100, 100) && IsSelected(250, 100) && IsSelected(350, 100));
}

TEST_F(ToolsInWindow, EraseWithABrushOfTheirOwn)
{
    BrushVariant spray = PlainBrush();
    spray.dab_type = DabType::BristleSpray;
    spray.opacity = 1;
    Use(spray);
    Drag({150, 100}, {150, 500});
    new_tool(ToolKind::Eraser);
    Drag({250, 100}, {250, 500});
    EXPECT_EQ(Pixel(300, 250), 0xFFFFFFu);
    for (int i = 0; i < 8; ++i)
        Drag({100, 300}, {200, 300});
    EXPECT_GT(Pixel(300, 150) & 0xFF, 0xC0u);
    new_tool(ToolKind::Brush);
    Drag({50, 100}, {50, 500});
    EXPECT_EQ(Pixel(300, 50), 0u) << "the painter's brush is back";
}

TEST_F(ToolsInWindow, SizeTheBrushAsFarAsTheyAreDragged)
{
    screen.PressKey(VK_CONTROL);
    screen.PressKey(VK_MENU);
    Drag({150, 100}, {190, 130});
    EXPECT_NEAR(brush_radius(), 50, 0.01);
    Drag({150, 100}, {150, 100});
    EXPECT_NEAR(brush_radius(), 50, 0.01) << "a click changes nothing";
    screen.ReleaseKey(VK_MENU);
    screen.ReleaseKey(VK_CONTROL);
    EXPECT_EQ(Pixel(100, 150), 0xFFFFFFu);
}

TEST_F(ToolsInWindow, EraseHardWithAlt)
{
    Drag({150, 100}, {150, 500});
    new_tool(ToolKind::Eraser);
    screen.PressKey(VK_MENU);
    Drag({100, 300}, {200, 300});
    screen.ReleaseKey(VK_MENU);
    EXPECT_EQ(Pixel(300, 150), 0xFFFFFFu) << "at once";
}

TEST_F(ToolsInWindow, KeepWhatWasChangedAboutTheirOwnBrushes)
{
    contents_start_check(false);
    ASSERT_TRUE(open_main_contents());
    for (const ToolKind kind : {ToolKind::Eraser, ToolKind::Dodge, ToolKind::RubberStamp}) {
        new_tool(kind);
        const float radius = brush_radius();
        set_brush_radius(radius + 7);
        new_tool(ToolKind::Brush);
        new_tool(kind);
        EXPECT_NEAR(brush_radius(), radius + 7, 0.01);
        reset_current_tool();
        EXPECT_NEAR(brush_radius(), radius, 0.01);
        new_tool(ToolKind::Brush);
    }
    GetContentsManager().CloseAll();
}

TEST_F(ToolsInWindow, MoveLayersAsWithoutKeysWhileAllThreeAreDown)
{
    layer* const object = new_layer_in_rect(document, {100, 100, 150, 200});
    ASSERT_TRUE(object);
    fill_picture_rect(object, moved_rect({100, 100, 150, 200}, -object->origin_h, -object->origin_v), 0x0000FF, true,
                      false);
    new_tool(ToolKind::LayerAdjuster);
    screen.Advance(1000); // no double click with another test's last press
    for (const int key : {VK_CONTROL, VK_SHIFT, VK_MENU})
        screen.PressKey(key);
    Drag({120, 140}, {160, 240});
    for (const int key : {VK_CONTROL, VK_SHIFT, VK_MENU})
        screen.ReleaseKey(key);
    EXPECT_EQ(document->members.next, document->members.prev) << "no copy";
    EXPECT_NEAR(get_layer_bounds(*object).left, 200, 2);
}

TEST_F(ToolsInWindow, LeaveNoLineWhereAFrameWasBeforeARedraw)
{
    new_tool(ToolKind::Magnifier);
    const POINT from = OnScreen(100, 100), to = OnScreen(200, 200), on = OnScreen(300, 250);
    screen.MoveMouse(from.x, from.y);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse(to.x, to.y);
    screen.RunUntilIdle();
    EXPECT_NE(Shown(199, 150), 0xFFFFFFu);
    document->UpdateView();
    screen.RunUntilIdle();
    screen.MoveMouse(on.x, on.y);
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(199, 150), 0xFFFFFFu);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
}

// What floats then takes another tool, in the middle of the press.
TEST_F(ToolsInWindow, MoveWhatIsSelectedWithControl)
{
    make_rectangle_selection(document, {50, 200, 150, 300}, SelectionMode::Replace);
    new_tool(ToolKind::Magnifier);
    screen.PressKey(VK_CONTROL);
    Drag({100, 250}, {150, 350});
    screen.ReleaseKey(VK_CONTROL);
    screen.RunUntilIdle();
    EXPECT_EQ(list_count(&document->members), 1);
}

TEST_F(ToolsInWindow, ChangeNothingBeforeTheyAreUsed)
{
    make_rectangle_selection(document, {50, 200, 150, 300}, SelectionMode::Replace);
    document->modified = false;
    const DataBinding::DataSource<int32_t> presses("painting-focus-count", 0);
    for (const ToolKind kind : {ToolKind::MagicWand, ToolKind::DivineProportion, ToolKind::LayoutGrid, ToolKind::Hand})
        new_tool(kind);
    EXPECT_FALSE(document->modified);
    EXPECT_TRUE(document->selection_active);
    Click({100, 100});
    EXPECT_EQ(presses.GetValue(), 1);
}

TEST_F(ToolsInWindow, LeaveNoPointSelectedForToolsThatDoNotShowIt)
{
    new_tool(ToolKind::ShapeSelection);
    new_shape_from_rect(*document, {100, 100, 200, 400}, ShapeKind::Rectangle);
    layer_select_all_points(*document, *document);
    new_tool(ToolKind::Scissors);
    EXPECT_EQ(selected_points(*document).size(), 4u);
    new_tool(ToolKind::Brush);
    EXPECT_TRUE(selected_points(*document).empty());
}

// A dialog that lies over the picture closes with the press, and the release comes to the tool.
TEST_F(ToolsInWindow, SelectNothingByAReleaseAlone)
{
    new_tool(ToolKind::ShapePen);
    shape& drawn = new_shape_from_rect(*document, {100, 100, 200, 400}, ShapeKind::Rectangle);
    ASSERT_TRUE(group_selected_layers());
    auto& group = *static_cast<cruiser*>(document->members.next);
    ASSERT_EQ(group.type, CruiserType::Group);
    deselect_all_points(*document);
    drawn.points.front().flags |= point_flag::selected;
    const POINT place = OnScreen(50, 50);
    screen.MoveMouse(place.x, place.y);
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
    EXPECT_FALSE(group.open);
    EXPECT_TRUE(group.selected);
}

TEST_F(ToolsInWindow, DragTheCornersAndLinesOfThePerspectiveGrid)
{
    current_grid() = {};
    new_tool(ToolKind::PerspectiveGrid);
    EXPECT_TRUE(perspective_grid_is_shown());
    const PerspectiveGrid& grid = current_grid().perspective_grid;
    const POINT beside = OnScreen(300, 75 + 6);
    screen.Click(beside.x, beside.y);
    screen.RunUntilIdle();
    EXPECT_EQ(grid.vanishing_v, 75) << "a click moves nothing";
    Drag({75, 150}, {150, 350}); // the vanishing point
    EXPECT_NEAR(grid.vanishing_v, 150, 1);
    EXPECT_NEAR(grid.vanishing_h, 350, 1);
    Drag({150, 200}, {120, 260}); // the horizon goes up and down only
    EXPECT_NEAR(grid.vanishing_v, 120, 1);
    EXPECT_NEAR(grid.vanishing_h, 350, 1);
    set_view_scale(0x2000, Area());
    Drag({120 - 8 * 8, 40}, {160, 40}); // 8 pixels of the window above it
    EXPECT_NEAR(grid.vanishing_v, 160, 8);
    toggle_perspective_grid();
    EXPECT_FALSE(perspective_grid_is_shown());

    const int horizon = grid.vanishing_v;
    toggle_perspective_grid();
    EXPECT_EQ(grid.vanishing_v, horizon) << "it stays as it was placed";
    PerspectiveGrid beyond = grid;
    beyond.vanishing_h = -200;
    set_perspective_grid(beyond);
    toggle_perspective_grid();
    toggle_perspective_grid();
    EXPECT_EQ(grid.vanishing_h, -200) << "outside the picture, too";
    toggle_perspective_grid();
    canvas* const page = new_document(3000, 2000, L"Page", 0xFFFFFF, false);
    ASSERT_TRUE(open_document_window(page));
    toggle_perspective_grid();
    EXPECT_EQ(grid.vanishing_v, 750);
    EXPECT_EQ(grid.corner_h, 1500);
    EXPECT_EQ(grid.size, 150);
    toggle_perspective_grid();
    current_grid() = {};
}

TEST_F(ToolsInWindow, DrawNoStraightLinesWhereNobodyCanEndThem)
{
    for (const ToolKind kind : {ToolKind::Dodge, ToolKind::Burn, ToolKind::RubberStamp}) {
        new_tool(ToolKind::Brush);
        set_brush_line_mode(true);
        choose_tool(kind);
        EXPECT_FALSE(is_brush_line_mode()) << int(kind);
    }
}

TEST_F(ToolsInWindow, LeaveTheGridToTracingPaperAsItIs)
{
    current_grid() = {};
    canvas* const photograph = new_document(300, 600, L"Photograph", 0x208040, false);
    ASSERT_TRUE(open_document_window(photograph));
    set_current_picture(document);
    choose_clone_source(*photograph);
    toggle_perspective_grid();
    toggle_tracing_paper(true);
    EXPECT_TRUE(tracing_paper_on());
    EXPECT_FALSE(grid_is_shown());
    toggle_tracing_paper(false);
    current_grid() = {};
}

TEST_F(ToolsInWindow, MarkLayersInTheCurrentDocumentAlone)
{
    new_layer_in_rect(document, {100, 100, 150, 200}, {.fill = 0x0000FF});
    new_tool(ToolKind::LayerAdjuster);
    const DbryEditArea& area = Area();
    redraw_layer_marks(*document);
    EXPECT_EQ(area.MarkedLayers().size(), 1u);
    ASSERT_TRUE(open_document_window(new_document(200, 300, "", 0xFFFFFFFF, false)));
    EXPECT_TRUE(area.MarkedLayers().empty());
}

// Marks are inverted: two of them in one place would be none.
TEST_F(ToolsInWindow, MarkThePlaceOfTwoLayersOnce)
{
    new_tool(ToolKind::LayerAdjuster);
    layer* const lower = new_layer_in_rect(document, {100, 100, 150, 200});
    new_layer_in_rect(document, {100, 100, 150, 200});
    lower->selected = true;
    redraw_layer_marks(*document);
    ASSERT_EQ(count_selected_layers(*document), 2);
    EXPECT_EQ(Area().MarkedLayers().size(), 1u);
}

TEST_F(ToolsInWindow, FrameWhatTheyFillAlsoWhereTheViewIsTurned)
{
    set_view_rotation(Area(), 30);
    screen.RunUntilIdle();
    new_tool(ToolKind::PaintBucket);
    const POINT from = OnScreen(300, 150), to = OnScreen(400, 200);
    screen.MoveMouse(from.x, from.y);
    screen.PressButton(VK_LBUTTON);
    screen.MoveMouse(to.x, to.y);
    screen.RunUntilIdle();
    for (const Point place : {Point{100, 300}, Point{199, 300}, Point{150, 200}, Point{150, 399}}) {
        int inverted = 0;
        for (const Point near : {Point{0, 0}, Point{0, 1}, Point{1, 0}, Point{0, -1}, Point{-1, 0}})
            inverted += Shown(to_short(place.h + near.h), to_short(place.v + near.v)) != 0xFFFFFF;
        EXPECT_GT(inverted, 0) << place.h << " " << place.v;
    }
    screen.ReleaseButton(VK_LBUTTON);
    screen.RunUntilIdle();
}
