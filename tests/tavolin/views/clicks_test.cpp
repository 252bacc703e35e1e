#include "tests/tavolin/views/document_window_fixture.h"

#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/interface/drop_down_list.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/guides.h"
#include "tavolin/views/ruler_scale.h"
#include "tavolin/views/rulers.h"
#include "tavolin/views/view_zoom.h"

namespace
{

// A hand doesn't keep still while it clicks.
struct Clicks : DocumentOnScreen {
    ~Clicks() override { new_tool(ToolKind::Brush); }

    // Slips by so much on its way from the press to the release.
    void Click(Point place, int across, int down)
    {
        const POINT at = OnScreen(place.h, place.v);
        ClickOnScreen(at, across, down);
    }
    void ClickOnScreen(POINT at, int across, int down)
    {
        screen.Drag(at, {at.x + across, at.y + down});
        screen.RunUntilIdle();
        screen.Advance(1000); // the next one is no double click
    }

    void Tap(Point place, int across)
    {
        const POINT at = OnScreen(place.h, place.v);
        PenSample sample;
        sample.device = PenDevice::Pen;
        sample.near = true;
        sample.y = at.y;
        for (const auto& [slipped, down] :
             {std::pair(0, false), {0, true}, {across / 2, true}, {across, true}, {across, false}}) {
            sample.x = at.x + slipped;
            sample.down = down;
            screen.Pen(sample);
        }
        screen.RunUntilIdle();
        screen.Advance(1000);
    }
};

} // namespace

TEST_F(Clicks, LetGoOfASelectionAndMoveNoneAlsoWithAPen)
{
    new_tool(ToolKind::RectangularSelection);
    Drag({50, 100}, {150, 300});
    const Rect selected = document->mask_bounds;
    Tap({100, 200}, 7);
    EXPECT_EQ(document->mask_bounds, selected);
    Tap({200, 400}, 7);
    EXPECT_FALSE(picture_has_selection(document));
}

TEST_F(Clicks, WithShapeToolsDrawNothingAndLeaveTheLayerChosen)
{
    const layer* const chosen = AddLayer();
    for (const ToolKind tool :
         {ToolKind::ShapeRectangle, ToolKind::ShapeOval, ToolKind::QuickCurve, ToolKind::ShapeSelection}) {
        new_tool(tool);
        Click({100, 100}, 4, 3);
        EXPECT_EQ(document->current_layer, chosen) << int(tool);
        EXPECT_EQ(list_count(&document->members), 1) << int(tool);
    }
    new_tool(ToolKind::ShapeRectangle);
    Drag({100, 100}, {108, 108});
    ASSERT_EQ(list_count(&document->members), 2);
    Click({200, 200}, 0, 0);
    EXPECT_EQ(document->current_layer, nullptr) << "lets go of a shape";
}

TEST_F(Clicks, MoveNoGuides)
{
    document->guides.shown = true;
    toggle_rulers();
    insert_guide(document->guides.vertical, {.position = 100 << 16});
    document->divine_proportion.shown = true;
    screen.RunUntilIdle();

    const Rect ruler = ruler_rect(Area(), false);
    POINT marker = {int(place_on_ruler(*document, false, 100 << 16)) + 3, ruler.top + 5};
    ClientToScreen(document->window->native, &marker);
    ClickOnScreen(marker, 2, 0);
    EXPECT_EQ(document->guides.vertical.front().position, 100 << 16);

    new_tool(ToolKind::DivineProportion);
    const double before = document->divine_proportion.offset_x;
    Click({100, 100}, 4, 0);
    EXPECT_EQ(document->divine_proportion.offset_x, before);
    Drag({100, 100}, {100, 400});
    EXPECT_EQ(document->divine_proportion.offset_x, before + 0.5) << "drags lose nothing";
}

TEST_F(Clicks, TakeHoldOfWhatIsSmallInTheWindow)
{
    new_shape_from_rect(*document, {100, 100, 109, 109}, ShapeKind::Rectangle);
    new_tool(ToolKind::LayerAdjuster);
    Drag({104, 104}, {144, 154});
    const Rect& moved = document->current_layer->bounds;
    EXPECT_EQ(moved.left, 150);
    EXPECT_EQ(rect_width(moved), 9);
    Drag({149, 159}, {169, 179}); // a corner
    EXPECT_GT(rect_width(moved), 20);
}

TEST_F(Clicks, WithTheMagnifierEnlarge)
{
    new_tool(ToolKind::Magnifier);
    const Fixed before = View().zoom;
    Click({100, 100}, 4, 4);
    EXPECT_GT(View().zoom, before);
}

TEST_F(Clicks, ChooseFromListsWhoseLinesCanBeDragged)
{
    const auto cell = [](const wchar_t* name) {
        CellInfo made;
        made.label = name;
        return made;
    };
    const std::vector<CellInfo> cells = {cell(L"Pencil"), cell(L"Chalk"), cell(L"Ink")};
    int chosen = 0, moved = 0;
    for (int v = 120; v < 180; ++v) {
        screen.MoveMouse(50, 110);
        screen.RunUntilIdle();
        screen.Advance(1000);
        screen.Drag({50, v}, {50, v + 3}, 1);
        screen.TypeKey(VK_ESCAPE); // where there was no line
        const CellAnswer answer = choose_cell(cells, 0, {10, 100, 200, 120}, {.out = true, .within = true});
        screen.RunUntilIdle();
        chosen += answer.cell >= 0;
        moved += answer.place >= 0 || answer.dragged;
    }
    EXPECT_GT(chosen, 40);
    EXPECT_EQ(moved, 0);

    screen.Advance(1000);
    screen.MoveMouse(50, 117);
    screen.PressButton(VK_LBUTTON);
    screen.RunUntilIdle(); // opens the list
    screen.MoveMouse(50, 126);
    screen.ReleaseButton(VK_LBUTTON);
    screen.TypeKey(VK_ESCAPE);
    EXPECT_LT(choose_cell(cells, 0, {10, 100, 200, 120}, {}).cell, 0) << "a click that slips into the list";
}
