#include "tavolin/views/rulers.h"

#include "tavolin/base/dialogs/units.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/ruler_guides.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/text/text_layers.h"
#include "tavolin/text/text_object.h"
#include "tavolin/text/text_typing.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/views/guides.h"
#include "tavolin/views/ruler_scale.h"
#include "tavolin/views/view_rotation.h"
#include "tavolin/views/view_zoom.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <numbers>

namespace
{

Fixed pixels(double value)
{
    return Fixed(value * 65536);
}

struct RulersOnScreen : DocumentOnScreen {
    RulersOnScreen()
    {
        document->resolution = 72;
        document->ruler.unit = kPixels;
        toggle_rulers();
        screen.RunUntilIdle();
    }

    std::vector<double> Places(bool vertical)
    {
        std::vector<double> places;
        for (const RulerGuide& guide : document->guides.Along(vertical))
            places.push_back(std::round(guide.position / 65536.0));
        return places;
    }

    // On the ruler beside a place of the picture.
    POINT OnRuler(bool upright, int16_t coordinate)
    {
        const Rect ruler = ruler_rect(Area(), upright);
        const int place = int(place_on_ruler(*document, upright, coordinate * 65536));
        POINT point = upright ? POINT{ruler.left + 5, place} : POINT{place, ruler.top + 5};
        ClientToScreen(document->window->native, &point);
        return point;
    }

    // A box, selected with those that were there, which tools take hold of.
    shape& AddBox(const Rect& area, int stroke)
    {
        auto* const box = new shape;
        make_rectangle_outline(*box, area);
        box->flags = stroke ? shape_flag::stroked : shape_flag::filled;
        box->stroke_width = stroke * 65536;
        refresh_shape(*box);
        put_layer(*box, top_of(*document));
        select_layer(document, box, true);
        return *box;
    }

    void DragFromRuler(bool upright, int16_t from, Point to)
    {
        screen.Drag(OnRuler(upright, from), OnScreen(to.h, to.v), 6);
        screen.RunUntilIdle();
    }
};

} // namespace

TEST_F(RulersOnScreen, HideNothingOfAPictureThatFits)
{
    zoom_current_view_to_fit();
    const Rect free = Area().GetToolRect();
    const Rect shown = document->PictureRectToVisibleWindowRect();
    EXPECT_GE(shown.left, free.left);
    EXPECT_GE(shown.top, free.top);
    EXPECT_LE(shown.right, free.right + 1);
    EXPECT_LE(shown.bottom, free.bottom + 1);
}

TEST(RulerScale, KeepsNumbersApartAndTicksApart)
{
    struct Case {
        int16_t unit;
        double zoom, resolution;
        int units;
        double spacing;
        int divisions;
    };
    constexpr Case cases[] = {
        {kInches, 1, 72, 1, 72, 16},    {kPixels, 0.25, 72, 200, 50, 5},   {kInches, 1, 20, 1, 20, 4},
        {kPixels, 1.5, 72, 50, 75, 5},  {kInches, 0.25, 72, 4, 72, 16},    {kPoints, 1, 72.27, 36, 36, 12},
        {kPixels, 16, 72, 50, 800, 50}, {kCentimetres, 1, 25.4, 2, 20, 5}, {9, 1, 72, 1, 1, 0},
        {kInches, 1, 0, 1, 72, 16},
    };
    canvas* const document = new canvas;
    for (const Case& given : cases) {
        document->ruler.unit = given.unit;
        document->resolution = float(given.resolution);
        document->view_state.zoom = pixels(given.zoom);
        const RulerScale scale = ruler_scale(*document);
        EXPECT_EQ(scale.units, given.units) << given.unit << " at " << given.zoom;
        EXPECT_NEAR(scale.spacing, given.spacing, 0.01) << given.unit << " at " << given.zoom;
        EXPECT_EQ(scale.divisions, given.divisions) << given.unit << " at " << given.zoom;
    }
    document->Release();
}

TEST_F(RulersOnScreen, SnapsToTicksAcrossAndDown)
{
    document->ruler.origin = {pixels(100), pixels(100)};
    const TNxPoint place = {pixels(128), pixels(128)};
    EXPECT_EQ(snap_point_to_ruler_ticks(*document, place), place) << "only when asked to";
    toggle_snap_to_ruler_ticks();
    EXPECT_EQ(snap_point_to_ruler_ticks(*document, place), (TNxPoint{pixels(125), pixels(130)}));
}

TEST_F(RulersOnScreen, GuidesArePulledOutMovedAndDroppedOutside)
{
    DragFromRuler(false, 50, {100, 200});
    DragFromRuler(false, 50, {100, 80});
    DragFromRuler(true, 40, {120, 60});
    EXPECT_EQ(Places(true), (std::vector<double>{80, 200}));
    EXPECT_EQ(Places(false), (std::vector<double>{120}));
    EXPECT_TRUE(document->guides.shown);
    EXPECT_EQ(Shown(200, 150), 0u);
    EXPECT_EQ(Shown(201, 150), 0xFFFFFFu);

    DragFromRuler(false, 80, {100, 300});
    EXPECT_EQ(Places(true), (std::vector<double>{200, 300}));
    EXPECT_EQ(Shown(80, 150), 0xFFFFFFu);
    document->guides.vertical[1].locked = true;
    DragFromRuler(false, 300, {100, 400});
    EXPECT_EQ(Places(true), (std::vector<double>{200, 300}));
    DragFromRuler(false, 200, {100, -30});
    EXPECT_EQ(Places(true), (std::vector<double>{300}));
    EXPECT_TRUE(document->modified);
}

TEST_F(RulersOnScreen, GuidesComeToThePointerInTurnedViews)
{
    const auto drag = [&](POINT from, Point to) {
        ClientToScreen(document->window->native, &from);
        screen.Drag(from, OnScreen(to.h, to.v), 6);
        screen.RunUntilIdle();
    };
    for (const int degrees : {15, 90, 160, 180, 270})
        for (const bool upright : {false, true}) {
            set_view_rotation(Area(), degrees * std::numbers::pi / 180);
            screen.RunUntilIdle();
            const Rect ruler = ruler_rect(Area(), upright);
            drag({(ruler.left + ruler.right) / 2, (ruler.top + ruler.bottom) / 2}, {100, 250});
            const bool vertical = upright == (degrees == 90 || degrees == 270);
            ASSERT_EQ(Places(vertical).size(), 1u) << degrees << upright;
            EXPECT_NEAR(Places(vertical)[0], vertical ? 250 : 100, 1) << degrees << upright;

            const Fixed position = document->guides.Along(vertical)[0].position;
            const int place = int(guide_on_ruler(*document, position, vertical));
            drag(upright ? POINT{ruler.right - 6, place} : POINT{place, ruler.bottom - 6}, {150, 300});
            ASSERT_EQ(Places(vertical).size(), 1u) << degrees << upright;
            EXPECT_NEAR(Places(vertical)[0], vertical ? 300 : 150, 1) << degrees << upright;
            document->guides = {};
        }
}

TEST_F(RulersOnScreen, HideWithoutATrace)
{
    const POINT ruler = OnRuler(false, 50);
    const uint32_t tick = screen.Pixel(ruler.x, ruler.y);
    toggle_rulers();
    screen.RunUntilIdle();
    EXPECT_NE(screen.Pixel(ruler.x, ruler.y), tick);
    screen.Drag(ruler, OnScreen(100, 100), 3);
    screen.RunUntilIdle();
    EXPECT_TRUE(document->guides.IsEmpty());
}

TEST_F(RulersOnScreen, RectanglesAreSelectedAlongGuides)
{
    for (const bool vertical : {true, false}) {
        add_guide(document, pixels(100), vertical);
        add_guide(document, pixels(200), vertical);
    }
    document->guides.shown = document->guides.snap = true;
    new_tool(ToolKind::RectangularSelection);
    Drag({97, 104}, {203, 198});
    EXPECT_EQ(document->op_rect, (Rect{100, 100, 200, 200}));
    new_tool(ToolKind::Brush);
}

TEST_F(RulersOnScreen, AreasEndAtGuidesHoweverSmallThePictureIsShown)
{
    for (const int place : {101, 403})
        add_guide(document, pixels(place), true);
    document->guides.shown = document->guides.snap = true;
    set_view_scale(0x1C28, Area()); // 11%
    const std::pair<ToolKind, std::function<Rect()>> tools[] = {
        {ToolKind::Crop, [this] { return document->crop_rect; }},
        {ToolKind::RectangularSelection, [this] { return document->op_rect; }},
        {ToolKind::ShapeRectangle, [this] { return document->current_layer->bounds; }},
    };
    for (const auto& [tool, area] : tools) {
        new_tool(tool);
        Drag({10, 120}, {200, 390});
        EXPECT_NEAR(area().left, 101, tool == ToolKind::ShapeRectangle ? 1 : 0) << int(tool);
        EXPECT_NEAR(area().right, 403, tool == ToolKind::ShapeRectangle ? 1 : 0) << int(tool);
    }
    new_tool(ToolKind::Brush);
    // Something that is dragged comes as near on the screen.
    EXPECT_EQ(snap_moving_bounds_to_guides(*document, {30, 441}, {0, 0, 20, 40}, {5, 10}).h, 413);
}

TEST_F(RulersOnScreen, PointsSnapToTheFirstGuideInReach)
{
    add_guide(document, pixels(104), true);
    add_guide(document, pixels(100), true);
    const Point on_first = document->PictureToWindowPoint({50, 100});
    const auto snapped = [&](int right_of_first) {
        return (snap_point_to_guides(document, {on_first.v, int16_t(on_first.h + right_of_first)}).x >> 16) - 100;
    };
    toggle_guides(*document);
    EXPECT_EQ(snapped(2), 2) << "guides only show";
    toggle_snap_to_guides(*document);
    EXPECT_EQ(snapped(2), 0);
    EXPECT_EQ(snapped(-5), 0);
    EXPECT_EQ(snapped(-6), -6);
    EXPECT_EQ(snapped(9), 4);

    // The right edge of what is dragged: 40 wide, held 10 from the left.
    EXPECT_EQ(snap_moving_bounds_to_guides(*document, {30, 72}, {0, 0, 20, 40}, {5, 10}), (Point{30, 70}));
}

TEST_F(RulersOnScreen, WhatIsScaledComesToGuidesWhereverItsHandleIsPressed)
{
    add_guide(document, pixels(300), true);
    add_guide(document, pixels(200), false);
    document->guides.shown = document->guides.snap = true;
    const auto pull = [&](const cruiser& object, int beside) {
        const Rect before = object.bounds;
        Drag({int16_t(before.bottom + beside), int16_t(before.right - beside)},
             {int16_t(200 + beside), int16_t(300 - beside)});
        const auto* const box = dynamic_cast<const shape*>(&object);
        EXPECT_NEAR(box ? box->extent.right : object.bounds.right * 65536, pixels(300), 256) << beside;
        EXPECT_NEAR(box ? box->extent.bottom : object.bounds.bottom * 65536, pixels(200), 256) << beside;
        EXPECT_EQ(object.bounds.left, before.left) << beside;
        EXPECT_EQ(object.bounds.top, before.top) << beside;
    };
    for (const int stroke : {0, 3, 31})
        for (const int beside : {-3, 0, 2}) {
            clear_current_layer(document, true);
            const shape& box = AddBox({50, 50, 120, 150}, 2 * stroke);
            new_tool(ToolKind::LayerAdjuster);
            screen.RunUntilIdle();
            pull(box, beside);
        }

    canvas* const placed = new_document(100, 100, L"", 0xFF0000, false);
    ASSERT_TRUE(place_image_reference(*document, placed, {transform_at({0, 0}, {50 * 65536, 50 * 65536})}, ""));
    screen.RunUntilIdle();
    pull(*document->current_layer, 2);
    new_tool(ToolKind::Brush);
}

TEST_F(RulersOnScreen, SeveralShapesComeToGuidesWithTheHandleThatIsPressed)
{
    add_guide(document, pixels(400), true);
    add_guide(document, pixels(250), false);
    document->guides.shown = document->guides.snap = true;
    for (const bool grouped : {false, true})
        for (const int stroke : {0, 10}) {
            shape& first = AddBox({30, 40, 60, 80}, stroke);
            shape& last = AddBox({80, 100, 120, 150}, stroke);
            EXPECT_EQ(grouped && group_selected_layers(), grouped);
            new_tool(ToolKind::LayerAdjuster);
            screen.RunUntilIdle();
            const auto rim = int16_t(stroke / 2);
            Drag({int16_t(120 + rim + 2), int16_t(150 + rim - 2)}, {252, 398});
            EXPECT_NEAR(last.extent.right, pixels(400), 256) << grouped << stroke;
            EXPECT_NEAR(last.extent.bottom, pixels(250), 256) << grouped << stroke;
            EXPECT_NEAR(first.extent.left, pixels(40 - rim), 256) << grouped << stroke;
            EXPECT_NEAR(first.extent.top, pixels(30 - rim), 256) << grouped << stroke;
            clear_current_layer(document, true);
        }
    new_tool(ToolKind::Brush);
}

TEST_F(RulersOnScreen, PointsAndSidesComeToGuidesWhereverTheyArePressed)
{
    add_guide(document, pixels(300), true);
    document->guides.shown = document->guides.snap = true;
    new_tool(ToolKind::ShapeSelection);
    for (const bool side : {false, true}) {
        shape& box = AddBox({50, 50, 120, 150}, 0);
        deselect_all_points(*document);
        if (!side)
            layer_select_all_points(*document, box);
        screen.RunUntilIdle();
        const int16_t row = side ? 85 : 120;
        Drag({row, 149}, {row, 297});
        EXPECT_EQ(shape_extent_without_stroke(box).right, pixels(300)) << side;
        remove_layer(document, &box, true);
    }
    new_tool(ToolKind::Brush);
}

TEST_F(RulersOnScreen, SelectionsComeToGuidesWhereverTheirHandleIsPressed)
{
    add_guide(document, pixels(300), true);
    add_guide(document, pixels(200), false);
    document->guides.shown = document->guides.snap = true;
    make_rectangle_selection(document, {50, 50, 120, 150}, SelectionMode::Replace);
    new_tool(ToolKind::PathAdjuster);
    screen.RunUntilIdle();
    Drag({122, 148}, {202, 298});
    EXPECT_EQ(document->mask_bounds, (Rect{50, 50, 200, 300}));
    new_tool(ToolKind::Brush);
}

TEST_F(RulersOnScreen, TextsComeToGuidesWhereverTheirHandleIsPressed)
{
    add_guide(document, pixels(400), true);
    document->guides.shown = document->guides.snap = true;
    text_cruiser* const text = add_text_layer(*document, {100 << 16, 150 << 16});
    for (const wchar_t letter : std::wstring(L"June"))
        text_layer_insert(document, letter);
    new_tool(ToolKind::LayerAdjuster);
    screen.RunUntilIdle();
    const Rect before = text->bounds;
    const auto middle = int16_t((before.top + before.bottom) / 2);
    Drag({middle, int16_t(before.right - 3)}, {middle, 397});
    EXPECT_NEAR(text->bounds.right, 400, 1);
    EXPECT_NEAR(text->bounds.left, before.left, 1);
    new_tool(ToolKind::Brush);
}
