#include "platform/toolbox/events.h"
#include "riplib/picture_database.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_links.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/outline_drags.h"
#include "tavolin/shapes/pen_path.h"
#include "tavolin/shapes/point_commands.h"
#include "tavolin/shapes/point_deletion.h"
#include "tavolin/shapes/point_paths.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_blends.h"
#include "tavolin/shapes/shape_conversion.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/shapes/shape_duplicates.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/shapes/shape_stroke.h"
#include "tavolin/shapes/shape_transforms.h"
#include "tavolin/shapes/stroke_fitting.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include <gtest/gtest.h>

namespace
{

constexpr Fixed one = 0x10000;

TNxPoint at(int x, int y)
{
    return {x * one, y * one};
}

struct ShapeEditing : DocumentTest {
    ShapeEditing() : shown(*document)
    {
        document->view_state.zoom = one;
        shown.Show(one);
    }

    shape& Polygon(std::initializer_list<TNxPoint> corners, bool open = false)
    {
        auto* const made = new shape;
        for (const TNxPoint corner : corners)
            made->points.push_back({0, corner, corner, corner});
        for (size_t i = 0; i < corners.size(); ++i)
            made->points[i].c2 = made->points[(i + 1) % corners.size()].anchor;
        made->flags = (open ? shape_flag::open_path : 0) | shape_flag::filled;
        made->fill_opacity = made->stroke_opacity = 0xFFFF;
        refresh_shape(*made);
        put_layer(*made, top_of(*document));
        return *made;
    }

    std::vector<shape*> Shapes()
    {
        std::vector<shape*> found;
        for_each_shape_in(*document, [&](shape& object) { found.push_back(&object); });
        return found;
    }

    static void Select(shape& object, std::initializer_list<int> points)
    {
        for (const int point : points)
            object.points[size_t(point)].flags |= point_flag::selected;
        object.selected = true;
    }

    static std::vector<TNxPoint> Anchors(const shape& object)
    {
        std::vector<TNxPoint> anchors;
        for (const ShapePoint& point : object.points)
            anchors.push_back(point.anchor);
        return anchors;
    }

    ShownPixels shown;
};

using Points = std::vector<TNxPoint>;

TEST_F(ShapeEditing, SeveredPathsFallApart)
{
    shape& hexagon = Polygon({at(10, 0), at(20, 0), at(30, 10), at(20, 20), at(10, 20), at(0, 10)});
    list_append(&hexagon.children, new shape);
    const Points before = Anchors(hexagon);
    Select(hexagon, {2, 4});
    delete_selected_points(*document, true);
    ASSERT_EQ(Shapes().size(), 2u);
    EXPECT_EQ(Anchors(hexagon), (Points{before[5], before[0], before[1]}));
    EXPECT_TRUE(hexagon.IsOpen());
    EXPECT_TRUE(list_is_empty(&hexagon.children));
    EXPECT_EQ(Anchors(*Shapes()[1]), Points{before[3]});

    undo_last(false);
    ASSERT_EQ(Shapes().size(), 1u);
    EXPECT_EQ(Anchors(hexagon), before);
    EXPECT_EQ(list_count(&hexagon.children), 1);
}

TEST_F(ShapeEditing, NeighboursOfDeletedPointsAreJoined)
{
    shape& square = Polygon({at(0, 0), at(30, 0), at(30, 30), at(0, 30)});
    square.points[2].c2 = at(7, 7);
    Select(square, {1, 2});
    delete_selected_points(*document, false);
    EXPECT_EQ(Anchors(square), (Points{at(0, 0), at(0, 30)}));
    EXPECT_EQ(square.points[0].c2, at(7, 7));
    Select(square, {0, 1});
    delete_selected_points(*document, false);
    EXPECT_TRUE(Shapes().empty());
    undo_last(false);
    EXPECT_EQ(Shapes().size(), 1u);
}

TEST_F(ShapeEditing, EndsAreJoined)
{
    shape& first = Polygon({at(0, 0), at(10, 0)}, true);
    shape& second = Polygon({at(50, 0), at(60, 0)}, true);
    Select(first, {0});
    Select(second, {0});
    ASSERT_TRUE(can_join_points(*document));
    join_selected_points(*document);
    ASSERT_EQ(Shapes().size(), 1u);
    EXPECT_EQ(Anchors(first), (Points{at(10, 0), at(0, 0), at(50, 0), at(60, 0)}));
    undo_last(false);
    EXPECT_EQ(Shapes().size(), 2u);
    EXPECT_EQ(Anchors(first), (Points{at(0, 0), at(10, 0)}));
}

TEST_F(ShapeEditing, UndoneChangesLeaveOnlyWhatTheyMade)
{
    shape& path = Polygon({at(0, 0), at(10, 0), at(10, 10)}, true);
    path.stroke_color = path.fill_color = 0x123456;
    path.selected = true;
    close_selected_shapes(*document);
    show_layer(*document, path, false);
    undo_last(false);
    EXPECT_TRUE(path.IsOpen());
    EXPECT_EQ(path.stroke_color, 0x123456u);
    EXPECT_EQ(path.fill_color, 0x123456u);
    EXPECT_TRUE(path.IsHidden());
}

TEST_F(ShapeEditing, OpenHolesOfOlderDocumentsAreNotContinued)
{
    shape& outer = Polygon({at(0, 0), at(100, 0), at(100, 100)});
    shape& inner = Polygon({at(50, 20), at(70, 20), at(70, 40)}, true);
    take_layer_out(inner);
    list_append(&outer.children, &inner);
    inner.points.back().flags |= point_flag::selected;
    EXPECT_FALSE(continuable_end(*document));
    begin_pen_drag(*document, at(50, 20))->End();
    EXPECT_EQ(Shapes().size(), 2u);
    EXPECT_EQ(inner.points.size(), 3u);
}

TEST_F(ShapeEditing, ScissorsOpenAClosedPath)
{
    shape& pentagon = Polygon({at(0, 0), at(100, 0), at(100, 100), at(50, 150), at(0, 100)});
    scissors_click(*document, at(75, 125)); // between points 2 and 3
    EXPECT_TRUE(pentagon.IsOpen());
    ASSERT_EQ(pentagon.points.size(), 7u);
    EXPECT_EQ(pentagon.points.front().anchor, pentagon.points.back().anchor);
    EXPECT_EQ(pentagon.points[1].anchor, at(50, 150));

    scissors_click(*document, at(100, 0));
    ASSERT_EQ(Shapes().size(), 2u);
    EXPECT_EQ(pentagon.points.size() + Shapes()[1]->points.size(), 8u);
}

TEST_F(ShapeEditing, TheSmallerShapeBecomesAHole)
{
    shape& small = Polygon({at(20, 20), at(40, 20), at(40, 40), at(20, 40)});
    shape& large = Polygon({at(0, 0), at(100, 0), at(100, 100), at(0, 100)});
    small.selected = large.selected = true;
    make_compound_path(*document);
    ASSERT_EQ(Shapes(), std::vector<shape*>{&large});
    EXPECT_EQ(list_count(&large.children), 1);
    EXPECT_NE(is_clockwise(large), is_clockwise(small));
    release_compound_path(*document);
    EXPECT_EQ(Shapes(), (std::vector<shape*>{&large, &small}));
    undo_last(false);
    undo_last(false);
    EXPECT_EQ(Shapes(), (std::vector<shape*>{&small, &large}));
}

TEST_F(ShapeEditing, CompoundsReachAsFarAfterRedo)
{
    shape& wide = Polygon({at(0, 0), at(60, 0), at(60, 60), at(0, 60)});
    shape& hole = Polygon({at(40, 40), at(90, 40), at(90, 90), at(40, 90)});
    for (shape* const drawn : {&wide, &hole}) {
        drawn->flags |= shape_flag::stroked;
        drawn->stroke_width = 6 * one;
        refresh_shape(*drawn);
    }
    select_layer(document.get(), &wide);
    select_layer(document.get(), &hole, true);
    make_compound_path(*document);
    EXPECT_EQ(wide.extent.right, 93 * one);
    release_compound_path(*document);
    EXPECT_EQ(hole.extent.right, 93 * one);
    undo_last(false);
    redo_last();
    EXPECT_EQ(wide.extent.right, 63 * one);
    EXPECT_EQ(hole.extent.right, 93 * one);
}

TEST_F(ShapeEditing, AveragedPointsMeet)
{
    shape& triangle = Polygon({at(0, 0), at(3, 0), at(3, 3)});
    Select(triangle, {0, 1, 2});
    average_points(*document, true, false);
    EXPECT_EQ(Anchors(triangle), (Points{at(2, 0), at(2, 0), at(2, 3)}));
    average_points(*document, true, true);
    EXPECT_EQ(Anchors(triangle), (Points{at(2, 1), at(2, 1), at(2, 1)}));
}

TEST_F(ShapeEditing, StraightLinesStayStraightWhenTheirPointsAreAveraged)
{
    for (const bool is_open : {true, false}) {
        shape& zigzag = Polygon({at(0, 0), at(20, 30), at(40, 0), at(60, 40)}, is_open);
        Select(zigzag, {0, 1, 3});
        average_points(*document, false, true);
        for (int i = 0; i < segment_count(zigzag); ++i)
            EXPECT_TRUE(outline_segment(zigzag, i).IsStraight()) << is_open << ' ' << i;
        deselect_all_points(*document);
    }
}

TEST_F(ShapeEditing, ThePenDrawsAndCloses)
{
    const auto press = [&](TNxPoint from, TNxPoint to) {
        const std::unique_ptr<OutlineDrag> drag = begin_pen_drag(*document, from);
        if (to != from)
            drag->Move(to);
        drag->End();
    };
    press(at(10, 10), at(10, 10));
    press(at(100, 10), at(130, 10));
    press(at(100, 100), at(100, 100));
    ASSERT_EQ(Shapes().size(), 1u);
    shape& path = *Shapes()[0];
    EXPECT_TRUE(path.IsOpen());
    EXPECT_EQ(Anchors(path), (Points{at(10, 10), at(100, 10), at(100, 100)}));
    EXPECT_EQ(path.points[0].c2, at(70, 10));
    EXPECT_EQ(path.points[1].c1, at(130, 10));
    EXPECT_TRUE(path.flags & shape_flag::stroked);

    ASSERT_TRUE(delete_back_point(*document));
    EXPECT_EQ(path.points.size(), 2u);
    press(at(100, 100), at(100, 100));
    press(at(10, 10), at(10, 10));
    EXPECT_FALSE(path.IsOpen());
    EXPECT_FALSE(continuable_end(*document));
    for (int step = 0; step < 6; ++step)
        undo_last(false);
    EXPECT_TRUE(Shapes().empty());
}

TEST_F(ShapeEditing, ADraggedCurveFollowsThePointer)
{
    shape& arch = Polygon({at(0, 100), at(100, 100)}, true);
    arch.points[0].c1 = at(0, 50);
    arch.points[0].c2 = at(50, 50);
    refresh_shape(arch);
    const std::vector<CurveVertex> line = flatten_segment(outline_segment(arch, 0), 0x1000);
    const TNxPoint grabbed = line[line.size() / 2].point;
    const std::unique_ptr<OutlineDrag> drag = begin_segment_drag(*document, grabbed);
    ASSERT_TRUE(drag);
    drag->Move(moved_point(grabbed, at(10, 0)));
    drag->End();
    EXPECT_LT(point_shape_distance(moved_point(grabbed, at(10, 0)), arch, 0x1000), one / 8);
    EXPECT_GT(point_shape_distance(grabbed, arch, 0x1000), one);
}

TEST_F(ShapeEditing, HandlesScaleTurnAndSlant)
{
    struct Case {
        int handle;
        uint32_t modifiers;
        TNxPoint from, to, corner; // where the bottom right corner goes
    };
    for (const Case& one_case : {
             Case{6, 0, at(40, 20), at(80, 20), at(80, 20)},
             Case{6, shiftKey, at(40, 20), at(80, 20), at(80, 40)},
             Case{1, 0, at(0, 10), at(-40, 90), at(40, 20)},
             Case{6, cmdKey, at(30, 10), at(20, 20), at(10, 30)},
             Case{7, cmdKey, at(20, 20), at(40, 20), at(60, 20)},
             Case{3, cmdKey, at(20, 0), at(40, 0), at(40, 20)},
         }) {
        shape& box = Polygon({at(0, 0), at(40, 0), at(40, 20), at(0, 20)});
        box.selected = true;
        const std::unique_ptr<OutlineDrag> drag =
            begin_handle_drag(*document, one_case.from, one_case.handle, one_case.modifiers);
        drag->Move(one_case.to);
        drag->End();
        EXPECT_NEAR(box.points[2].anchor.x, one_case.corner.x, 4) << one_case.handle << ' ' << one_case.modifiers;
        EXPECT_NEAR(box.points[2].anchor.y, one_case.corner.y, 4) << one_case.handle << ' ' << one_case.modifiers;
        take_layer_out(box);
        undo_last(true);
        box.Release();
    }
}

TEST_F(ShapeEditing, MasksGoAlongWithWhatHandlesChange)
{
    shape& box = Polygon({at(10, 10), at(50, 10), at(50, 50), at(10, 50)});
    box.selected = true;
    ASSERT_TRUE(create_layer_mask_covering(&box, document->bounds, 255));
    const auto is_hidden_at = [&](int16_t h) {
        uint8_t value = 1;
        read_layer_mask_block(*box.layer_mask, {20, h, 21, int16_t(h + 1)}, &value);
        return value == 0;
    };
    const std::vector<uint8_t> hidden(20, 0); // the left half
    const Rect place = mask_channel_get_bounds(*box.layer_mask);
    for (int v = 10; v < 50; ++v)
        box.layer_mask->database->pb_put_mask_packed(v - place.top, 10 - place.left, int(hidden.size()), hidden.data());
    const auto ends_at = [&](int16_t h) { return is_hidden_at(int16_t(h - 3)) && !is_hidden_at(int16_t(h + 2)); };
    ASSERT_TRUE(ends_at(30));
    for (const bool keeps : {false, true}) {
        const std::unique_ptr<OutlineDrag> drag = begin_handle_drag(*document, at(50, 50), 6, 0);
        drag->Move(at(130, 60));
        drag->Move(at(90, 90));
        EXPECT_TRUE(ends_at(50));
        keeps ? drag->End() : drag->Cancel();
    }
    EXPECT_TRUE(ends_at(50));
    undo_last(false);
    EXPECT_TRUE(ends_at(30));
    redo_last();
    EXPECT_TRUE(ends_at(50));
    undo_last(false);
    session_init();
    play_text("adjust_shape_handles x_apply 1 y_apply 1 x_factor 2 y_factor 2 anchor_x 10 anchor_y 10\n");
    EXPECT_TRUE(ends_at(50));
}

// Their strokes are as wide as before, and reach further beyond what was the shape.
TEST_F(ShapeEditing, HiddenShapesStayHiddenWhenTheyShrink)
{
    session_init();
    shape& box = Polygon({at(250, 150), at(450, 150), at(450, 250), at(250, 250)});
    box.flags |= shape_flag::stroked;
    box.stroke_width = 20 * one;
    refresh_shape(box);
    box.selected = true;
    ASSERT_TRUE(create_layer_mask_channel(&box, document->bounds, document->bounds, 0));
    box.layer_mask->outside_value = 255;
    for (int i = 0; i < 3; ++i) {
        play_text("adjust_shape_handles x_apply 1 y_apply 1 x_factor 0.5 y_factor 0.5 anchor_x 250 anchor_y 150\n");
        std::vector<uint8_t> values(size_t(rect_width(box.bounds)) * size_t(rect_height(box.bounds)));
        read_layer_mask_block(*box.layer_mask, box.bounds, values.data());
        EXPECT_EQ(std::ranges::count(values, 0), std::ssize(values)) << i;
    }
}

TEST_F(ShapeEditing, AHandleOnTheOtherSideLeavesTheLastSize)
{
    shape& box = Polygon({at(0, 0), at(40, 0), at(40, 20), at(0, 20)});
    box.selected = true;
    const std::unique_ptr<OutlineDrag> drag = begin_handle_drag(*document, at(40, 20), 6, 0);
    drag->Move(at(80, 20));
    drag->Move(at(0, 20));
    drag->End();
    EXPECT_EQ(box.points[2].anchor, at(80, 20));
}

// The steps cannot come into a locked group.
TEST_F(ShapeEditing, BlendsJoinShapesOfDifferentGroups)
{
    std::vector<cruiser*> groups;
    for (const int left : {0, 100}) {
        select_layer(document.get(), &Polygon({at(left, 0), at(left + 10, 0), at(left, 10)}));
        ASSERT_TRUE(group_selected_layers());
        groups.push_back(document->current_layer);
        open_group(*document, *groups.back(), true);
    }
    lock_layer(*document, *groups[1], true);
    select_layer(document.get(), Shapes()[0]);
    select_layer(document.get(), Shapes()[1], true);
    ASSERT_TRUE(can_blend_shapes(*document));
    blend_selected(*document, {});
    const cruiser& steps = *static_cast<cruiser*>(groups[0]->next);
    EXPECT_EQ(list_count(&static_cast<const cruiser_group&>(steps).members), 10);
    EXPECT_EQ(steps.next, groups[1]);
}

TEST_F(ShapeEditing, EachDocumentNumbersItsBlends)
{
    Owned<canvas> other(new_document(100, 100, "", white, false));
    for (canvas* const picture : {document.get(), other.get()}) {
        for (const int left : {0, 50}) {
            shape& square = Polygon({at(left, 0), at(left + 10, 0), at(left + 10, 10), at(left, 10)});
            put_layer(square, top_of(*picture));
            square.selected = true;
        }
        blend_selected(*picture, {.count = 1});
        EXPECT_EQ(static_cast<cruiser*>(picture->members.next->next)->name, "Blend 1");
    }
}

TEST_F(ShapeEditing, BlendsLieBetween)
{
    shape& lower = Polygon({at(0, 0), at(10, 0), at(10, 10), at(0, 10)});
    shape& upper = Polygon({at(100, 0), at(130, 0), at(130, 30), at(100, 30)});
    upper.fill_color = 0x804020;
    lower.selected = upper.selected = true;
    ASSERT_TRUE(can_blend_shapes(*document));
    blend_selected(*document, {.count = 1, .by_length = false});
    ASSERT_EQ(Shapes().size(), 3u);
    const shape& middle = *Shapes()[1];
    EXPECT_EQ(middle.extent, TNxRect(at(50, 0), at(70, 20)));
    EXPECT_EQ(middle.fill_color, 0x402010u);
    undo_last(false);

    upper.points.erase(upper.points.begin());
    refresh_shape(upper);
    lower.selected = upper.selected = true;
    blend_selected(*document, {.count = 1});
    ASSERT_EQ(Shapes().size(), 3u);
    EXPECT_NEAR(Shapes()[1]->extent.right, at(70, 0).x, one);
    EXPECT_EQ(lower.points.size(), 4u);
    undo_last(false);
    lower.selected = upper.selected = true;
    open_path(upper);
    EXPECT_FALSE(can_blend_shapes(*document));
}

TEST_F(ShapeEditing, BlendsOfARectangleAndAnOvalAreAsUprightAsThese)
{
    const auto oval = [&](TNxPoint centre, Fixed radius) -> shape& {
        const auto from_centre = [&](double x, double y) {
            return moved_point(centre, {Fixed(x * radius), Fixed(y * radius)});
        };
        constexpr double arm = 0.5523;
        shape& made = Polygon({from_centre(0, -1), from_centre(1, 0), from_centre(0, 1), from_centre(-1, 0)});
        constexpr double controls[][4] = {
            {arm, -1, 1, -arm}, {1, arm, arm, 1}, {-arm, 1, -1, arm}, {-1, -arm, -arm, -1}};
        for (size_t i = 0; i < 4; ++i) {
            made.points[i].c1 = from_centre(controls[i][0], controls[i][1]);
            made.points[i].c2 = from_centre(controls[i][2], controls[i][3]);
        }
        refresh_shape(made);
        return made;
    };
    shape& square = Polygon({at(0, 0), at(60, 0), at(60, 60), at(0, 60)});
    shape& circle = oval(at(230, 30), 30 * one);
    for (int first = 0; first < 4; ++first) {
        square.selected = circle.selected = true;
        blend_selected(*document, {.count = 1});
        ASSERT_EQ(Shapes().size(), 3u);
        const shape& middle = *Shapes()[1];
        const Fixed axis = at(130, 0).x;
        for (const ShapePoint& point : middle.points) { // each has its mirror image
            const TNxPoint mirrored = {2 * axis - point.anchor.x, point.anchor.y};
            EXPECT_LT(point_shape_distance(mirrored, middle, 0x1000), one) << first;
        }
        undo_last(false);
        std::ranges::rotate(square.points, square.points.begin() + 1);
    }
}

// Matching gives them more points than those they come from.
TEST_F(ShapeEditing, BlendsOfWholeShapesAreSelectedWhole)
{
    Select(Polygon({at(0, 0), at(10, 0), at(10, 10), at(0, 10)}), {0, 1, 2, 3});
    Select(Polygon({at(100, 0), at(190, 0), at(190, 30), at(100, 30)}), {0, 1, 2, 3});
    blend_selected(*document, {.count = 2});
    ASSERT_EQ(Shapes().size(), 4u);
    for (const shape* const step : Shapes())
        EXPECT_TRUE(shape_all_points_selected(*step));
}

TEST_F(ShapeEditing, FlippedShapesStayShapes)
{
    shape& triangle = Polygon({at(10, 10), at(50, 10), at(50, 30)});
    triangle.selected = true;
    set_current_layer(document.get(), &triangle);
    flip_horizontal();
    EXPECT_EQ(Anchors(triangle), (Points{at(50, 10), at(10, 10), at(10, 30)}));
    flip_canvas_horizontal();
    EXPECT_EQ(Anchors(triangle), (Points{at(550, 10), at(590, 10), at(590, 30)}));
    undo_last(false);
    undo_last(false);
    EXPECT_EQ(Anchors(triangle), (Points{at(10, 10), at(50, 10), at(50, 30)}));
}

TEST_F(ShapeEditing, FillAndStrokeBecomeLayers)
{
    shape& box = Polygon({at(10, 10), at(60, 10), at(60, 60), at(10, 60)});
    box.flags |= shape_flag::stroked;
    box.stroke_width = 4 * one;
    box.name = L"Box";
    box.flags |= cruiser_flag::has_link | cruiser_flag::link_polygon;
    refresh_shape(box);
    set_current_layer(document.get(), &box);
    box.selected = true;
    convert_selected_layers();
    ASSERT_EQ(list_count(&document->members), 1);
    auto& group = static_cast<cruiser_group&>(*document->members.next);
    EXPECT_EQ(group.type, CruiserType::Group);
    EXPECT_EQ(group.name, L"Box");
    EXPECT_EQ(list_count(&group.members), 2);
    EXPECT_EQ(group.flags & link_area_flags, cruiser_flag::has_link | cruiser_flag::link_rectangle);
    EXPECT_EQ(document->current_layer, &group);
    undo_last(false);
    EXPECT_EQ(Shapes(), std::vector<shape*>{&box});

    ASSERT_TRUE(commit_dynamic_layer(&box)); // for commands that work on one layer
    EXPECT_EQ(static_cast<cruiser*>(document->members.next)->type, CruiserType::Image);
}

TEST_F(ShapeEditing, ClosedShapesBecomeTheSelection)
{
    shape& box = Polygon({at(10, 10), at(60, 10), at(60, 60), at(10, 60)});
    box.selected = true;
    set_current_layer(document.get(), &box);
    convert_shapes_to_selection();
    EXPECT_TRUE(Shapes().empty());
    EXPECT_TRUE(point_in_selection(document.get(), {30, 30}));
    EXPECT_FALSE(point_in_selection(document.get(), {30, 80}));
    undo_last(false);
    EXPECT_EQ(Shapes().size(), 1u);
    EXPECT_FALSE(picture_has_selection(document.get()));
}

TEST_F(ShapeEditing, GroupsGoWithTheirLastShape)
{
    shape& box = Polygon({at(10, 10), at(60, 10), at(60, 60), at(10, 60)});
    cruiser_group* const group = new_cruiser_group();
    put_layer(*group, top_of(*document));
    put_layer(box, top_of(*group));
    group->open = box.selected = true;
    set_current_layer(document.get(), &box);
    convert_shapes_to_selection();
    EXPECT_TRUE(list_is_empty(&document->members));
    undo_last(false);
    ASSERT_EQ(document->members.next, group);
    EXPECT_EQ(group->members.next, &box);
}

TEST(QuickCurves, KeepStraightSidesStraight)
{
    for (const int step : {2, 50}) {
        std::vector<TNxPoint> line;
        for (const auto& [x, y] : {std::pair{1, 0}, {0, 1}, {-1, 0}, {0, -1}})
            for (int i = 0; i < 200; i += step) {
                const TNxPoint from = line.empty() ? at(100, 100) : line.back();
                line.push_back({from.x + (x * step << 16), from.y + (y * step << 16)});
            }
        const auto made = fit_stroke(reduce_stroke_points(line), true);
        EXPECT_LT(made.size(), 60u);
        const Owned<shape> outline(new shape);
        outline->points = made;
        double farthest = 0;
        for (const TNxPoint point : outline_polyline(*outline, 0x4000)) {
            const double x = point.x / 65536.0 - 200, y = point.y / 65536.0 - 200;
            farthest = std::max(farthest, std::abs(std::max(std::abs(x), std::abs(y)) - 100));
        }
        EXPECT_LT(farthest, 5.5) << step;
    }
}

TEST_F(ShapeEditing, ScriptsTellWhatIsSelected)
{
    Polygon({at(0, 0), at(10, 0), at(10, 10)});
    shape& second = Polygon({at(0, 0), at(10, 0), at(10, 10)});
    EXPECT_EQ(full_selection_path_text(*document), "~~");
    Select(second, {0, 2});
    EXPECT_EQ(full_selection_path_text(*document), "(1{101})~~");
    EXPECT_EQ(layer_selection_path_text(*document), "(1)~");
    EXPECT_EQ(item_path_text(*document, second), "(1)~");
    EXPECT_EQ(find_item_by_path(*document, "(1)~"), &second);

    ASSERT_TRUE(apply_full_selection_path(*document, "(0{all+})~~"));
    EXPECT_FALSE(shape_has_selection(second));
    EXPECT_TRUE(shape_all_points_selected(*Shapes()[0]));
    EXPECT_EQ(document->current_layer, Shapes()[0]); // what the commands behind it are for
    const PointPlace place = {&second, &second, 2, 3};
    const std::string text = control_point_path_text(*document, place);
    EXPECT_EQ(text, "/1;2.3~~");
    EXPECT_EQ(find_control_point_by_path(*document, text)->index, 2);
}

TEST_F(ShapeEditing, PathsThatLeadNowhereAreRefused)
{
    Polygon({at(0, 0), at(10, 0), at(10, 10)});
    for (const char* text : {"(5)~", "(0{1111})~", "(0{4})~", "(0", "0)~", "(0{10", "((((("})
        EXPECT_FALSE(apply_full_selection_path(*document, text)) << text;
    for (const char* text : {"", "~~", "(9)~", "(0,0)~", "(0*(0))~", "(0"})
        EXPECT_EQ(find_item_by_path(*document, text), nullptr) << text;
    for (const char* text : {"", "/0;3.1~", "/0:0;1.1~", "/7;0.1~", "/0;1", ";0.1~"})
        EXPECT_FALSE(find_control_point_by_path(*document, text)) << text;
}

TEST_F(ShapeEditing, DuplicatesEndTheSelectionUntilUndo)
{
    select_layer(document.get(), &Polygon({at(10, 10), at(50, 10), at(50, 50)}));
    make_rectangle_selection(document.get(), {20, 20, 40, 40}, SelectionMode::Replace);
    duplicate_shapes(*document);
    EXPECT_FALSE(picture_has_selection(document.get()));
    undo_last(false);
    EXPECT_TRUE(picture_has_selection(document.get()));
}

// Arrow keys and Delete work on points.
TEST_F(ShapeEditing, DuplicatesOfSeveralShapesKeepTheirPointsSelected)
{
    for (const int left : {0, 50})
        Polygon({at(left, 0), at(left + 10, 0), at(left, 10)});
    Select(*Shapes()[0], {0, 1, 2});
    Select(*Shapes()[1], {0, 1, 2});
    select_layers_by_points(*document);
    duplicate_shapes(*document);
    int copies = 0;
    for (const shape* const one : Shapes()) {
        copies += one->selected;
        EXPECT_EQ(shape_all_points_selected(*one), one->selected);
    }
    EXPECT_EQ(copies, 2);
}

// A shape that was just drawn is selected without its points, and other layers have none.
TEST_F(ShapeEditing, KeysReachAllThatTheListShowsAsSelected)
{
    new_tool(ToolKind::ShapeSelection);
    Polygon({at(0, 0), at(10, 0), at(0, 10)});
    Polygon({at(50, 0), at(60, 0), at(50, 10)});
    shape &first = *Shapes()[0], &drawn = *Shapes()[1];
    select_layer(document.get(), &drawn);
    choose_layer(document.get(), &first, true);
    select_points_with_layer(*document, first);
    EXPECT_TRUE(shape_all_points_selected(drawn));
    EXPECT_TRUE(keys_reach_points(*document));
    select_layer(document.get(), add_layer({0, 0, 10, 10}), true);
    EXPECT_FALSE(keys_reach_points(*document));
    ASSERT_TRUE(group_selected_layers());
    select_points_with_layer(*document, *document->current_layer);
    EXPECT_FALSE(keys_reach_points(*document)) << "it holds other layers, too";
    delete_selection();
    EXPECT_TRUE(list_is_empty(&document->members));

    new_tool(ToolKind::ShapePen); // which takes back the end of a path that is selected alone
    shape& path = Polygon({at(0, 0), at(10, 0)}, true);
    Select(path, {1});
    select_layers_by_points(*document);
    select_layer(document.get(), add_layer({0, 0, 10, 10}), true);
    delete_selection();
    EXPECT_TRUE(list_is_empty(&document->members));
    new_tool(ToolKind::Brush);
}

// Delete would take what stays selected within the originals.
TEST_F(ShapeEditing, DuplicatesOfGroupsAreSelectedAlone)
{
    const auto as_layers = [](canvas& target) { duplicate_selected_layers(target); };
    for (void (*const duplicate)(canvas&) : {duplicate_shapes, +as_layers}) {
        shape& member = Polygon({at(10, 10), at(50, 10), at(50, 50)});
        select_layer(document.get(), &member);
        ASSERT_TRUE(group_selected_layers());
        Select(member, {0, 1, 2});
        duplicate(*document);
        EXPECT_FALSE(member.selected);
        EXPECT_FALSE(shape_has_selection(member));
    }
}

// An open group shows which of its members are selected: commands would take the others along with it.
TEST_F(ShapeEditing, PointsSelectWhatTheListShows)
{
    shape& member = Polygon({at(10, 10), at(50, 10), at(50, 50)});
    shape& other = Polygon({at(60, 10), at(90, 10), at(90, 50)});
    select_layer(document.get(), &member);
    select_layer(document.get(), &other, true);
    ASSERT_TRUE(group_selected_layers());
    cruiser& group = *document->current_layer;
    new_tool(ToolKind::ShapeSelection);
    for (const bool open : {true, false}) {
        group.open = open;
        Select(member, {1});
        select_layers_by_points(*document);
        EXPECT_EQ(member.selected, open);
        EXPECT_FALSE(other.selected);
        EXPECT_EQ(group.selected, !open);
        EXPECT_EQ(document->current_layer, open ? &member : &group);
        EXPECT_EQ(keys_reach_points(*document), open);
    }
    open_group(*document, group, true);
    EXPECT_FALSE(group.selected);
    EXPECT_EQ(document->current_layer, &member);
    begin_corner_drag(*document, at(60, 10))->End();
    EXPECT_EQ(document->current_layer, &other);
    EXPECT_FALSE(member.selected);
    new_tool(ToolKind::Brush);
}

// A key in the middle of a drag gives it up, and means the layer that was chosen before: scripts know no other.
TEST_F(ShapeEditing, PointsThatAreNotConvertedAfterAllChooseNothing)
{
    shape& chosen = Polygon({at(10, 10), at(50, 10), at(50, 50)});
    shape& pressed = Polygon({at(60, 10), at(90, 10), at(90, 50)});
    select_layer(document.get(), &chosen);
    const std::unique_ptr<OutlineDrag> drag = begin_corner_drag(*document, at(60, 10));
    EXPECT_EQ(document->current_layer, &pressed);
    drag->Cancel();
    EXPECT_EQ(document->current_layer, &chosen);
    EXPECT_FALSE(pressed.selected);
}

TEST_F(ShapeEditing, WhatRedoTakesAwayIsNoLongerCurrent)
{
    shape& left = Polygon({at(10, 10), at(50, 10), at(50, 50)});
    shape& right = Polygon({at(60, 10), at(90, 10), at(90, 50)});
    select_layer(document.get(), &left);
    convert_shapes_to_selection();
    undo_last(false);
    EXPECT_EQ(document->current_layer, &left);
    select_layer(document.get(), &right);
    select_layer(document.get(), &left, true);
    redo_last();
    EXPECT_NE(document->current_layer, &left);
}

TEST_F(ShapeEditing, CommandsReadWhatTheyPrint)
{
    session_init();
    const std::string texts[] = {
        "make_shape type 102 top 10 left 20 bottom 110 right 220 flags 0\n",
        "join\n",
        "make_compound_path\n",
        "release_compound_paths\n",
        "duplicate_shapes\n",
        "delete_back\n",
        "convert_to_selection\n",
        "control_point_scan\n",
        "delete_control_points sever 1\n",
        "average_points x 1 y 0\n",
        "scissors_click x  1.50000 y  2.25000\n",
        "pen_point p1x  1.00000 p1y  2.00000 p2x  3.00000 p2y  4.00000\n",
        "rotate_shapes matrix_xx  0.00000 matrix_xy  1.00000 matrix_yx -1.00000 matrix_yy  0.00000 anchor_x  5.00000 "
        "anchor_y  6.00000\n",
        "skew_shapes matrix_xx  1.00000 matrix_xy  0.50000 matrix_yx  0.00000 matrix_yy  1.00000 anchor_x  5.00000 "
        "anchor_y  6.00000\n",
        "blend perspective  1.00000 count 5 ramp_kind 2 color_space 3 arc_length 1 align_starts 0\n",
        "full_selection_path size 10\n  string_data  (1{101})~~\n",
        "item_selection_path all_cpts size 4\n  string_data  (2)~\n",
        "control_point_wing_change delta_x  1.00000 delta_y  2.00000 corner 0 preserve 1 size 8\n"
        "  string_data  /1;2.3~~\n",
        "set_shape_attr recordlist 1 0 1 0 0 0 0 0 1 0 0 0 1\nstroke 1\nstroke_width  2.5\n"
        "fill_color red 1 green 2 blue 3\nshape_name \"Box\"\nend_shape_attributes\n",
        "set_def_shape_attr stroke 1 s_color red 1 green 2 blue 3\n"
        "set_def_shape_attr2 s_width  3.0 s_opacity 1.000 cap 1 join 2 m_limit  7.0 fill 0\n"
        "set_def_shape_attr3 f_color red 4 green 5 blue 6\n"
        "set_def_shape_attr4 f_opacity 0.500 eo_fill 1 flatness  1.0\nend_def_shape_attr\n",
    };
    for (const std::string& text : texts)
        EXPECT_EQ(text_of(*script_of(text)), text);
}

TEST_F(ShapeEditing, RecordsWhatWasClickedNotThePlaceBesideIt)
{
    session_init();
    Polygon({at(10, 10), at(100, 10), at(100, 100), at(10, 100)});
    document->view_state.zoom = one / 4;
    const auto recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    {
        const RecordInto only(*recording);
        add_point_click(*document, at(50, 16));
        remove_point_click(*document, at(106, 4));
        scissors_click(*document, at(4, 94));
    }
    session_finish(*recording);
    const std::string script = text_of(*session_reopen(*recording));
    for (const char* line : {"control_point_add x 50.00000 y 10.00000", "control_point_sub x 100.00000 y 10.00000",
                             "scissors_click x 10.00000 y 100.00000"})
        EXPECT_NE(script.find(line), std::string::npos) << script;
}

// The nearest place of the outline would be taken for the anchor, from which the click was too far away.
TEST_F(ShapeEditing, ClicksNearAnAnchorPlayTheSame)
{
    session_init();
    const shape& triangle = Polygon({at(10, 10), at(100, 100), at(10, 100)});
    const auto recording = session_create(ScriptStorageKind::Memory, ScriptContent::Script);
    {
        const RecordInto only(*recording);
        add_point_click(*document, {Fixed(15.2 * one), 13 * one});
    }
    session_finish(*recording);
    const Points drawn = Anchors(triangle);
    ASSERT_EQ(drawn.size(), 4u);
    undo_last(false);
    EXPECT_TRUE(play_script_now(session_reopen(*recording), PlaybackMode::Script));
    EXPECT_EQ(Anchors(triangle), drawn);
}

TEST_F(ShapeEditing, ScriptsRepeatWhatWasDrawn)
{
    session_init();
    play_text("make_shape type 101 top 10 left 20 bottom 110 right 220 flags 0\n");
    ASSERT_EQ(Shapes().size(), 1u);
    shape& box = *Shapes()[0];
    EXPECT_EQ(box.extent, TNxRect(at(20, 10), at(220, 110)));
    play_text("set_shape_attr recordlist 1 0 1 0 0 0 0 0 0 0 0 0 0\nstroke 1\nstroke_width  4.0\n"
              "end_shape_attributes\n");
    EXPECT_EQ(box.extent, TNxRect(at(18, 8), at(222, 112)));
    play_text("full_selection_path size 10\n  string_data  (0{1000})~\n");
    play_text("adjust_shape_handles x_apply 1 y_apply 0 x_factor 2 y_factor 9 anchor_x 20 anchor_y 0\n");
    EXPECT_EQ(box.extent, TNxRect(at(18, 8), at(422, 112)));
    play_text("control_point_add x 120 y 10\n");
    EXPECT_EQ(box.points.size(), 5u);
    play_text("control_point_sub x 120 y 10\n");
    EXPECT_EQ(box.points.size(), 4u);
    play_text("scissors_click x 120 y 10\n");
    EXPECT_TRUE(box.IsOpen());
}

} // namespace

TEST_F(ShapeEditing, PointsAreSelectedWithTheirLayers)
{
    shape& first = Polygon({at(10, 0), at(20, 0), at(20, 10)});
    shape& second = Polygon({at(40, 0), at(50, 0), at(50, 10)});
    Select(first, {0, 1, 2});
    select_layer(&*document, &second);
    EXPECT_TRUE(selected_points(*document).empty());

    Select(second, {0, 1, 2});
    second.flags |= cruiser_flag::locked;
    delete_selected_points(*document, true);
    EXPECT_EQ(Shapes().size(), 2u);
}

TEST_F(ShapeEditing, DrawingEndsASelectionThatUndoBringsBack)
{
    make_rectangle_selection(&*document, {10, 10, 40, 40}, SelectionMode::Replace);
    ASSERT_TRUE(picture_has_selection(&*document));
    new_shape_from_rect(*document, {5, 5, 20, 20}, ShapeKind::Oval);
    EXPECT_FALSE(picture_has_selection(&*document));
    undo_last(false);
    EXPECT_TRUE(picture_has_selection(&*document));
    EXPECT_TRUE(Shapes().empty());

    begin_pen_drag(*document, at(50, 50))->End();
    make_rectangle_selection(&*document, {10, 10, 40, 40}, SelectionMode::Replace);
    begin_pen_drag(*document, at(60, 50))->End(); // goes on with the path
    EXPECT_FALSE(picture_has_selection(&*document));
    undo_last(false);
    EXPECT_TRUE(picture_has_selection(&*document));
    EXPECT_EQ(Shapes()[0]->points.size(), 1u);
}

TEST_F(ShapeEditing, LocksHoldWhateverChangesShapes)
{
    session_init();
    shape& box = Polygon({at(10, 10), at(60, 10), at(60, 60), at(10, 60)});
    box.selected = true;
    box.flags |= cruiser_flag::locked;
    set_current_layer(document.get(), &box);
    play_text("adjust_shape_handles x_apply 1 y_apply 1 x_factor 2 y_factor 2 anchor_x 0 anchor_y 0\n");
    EXPECT_EQ(box.points[2].anchor, at(60, 60));
    play_text("set_shape_attr recordlist 0 0 0 0 0 0 0 1 0 0 0 0 0\nfill 0\nend_shape_attributes\n");
    EXPECT_TRUE(box.IsFilled());
    convert_shapes_to_selection();
    EXPECT_EQ(Shapes().size(), 1u);
}

TEST_F(ShapeEditing, AClickMakesACornerThatUndoTakesBack)
{
    shape& arch = Polygon({at(0, 100), at(50, 50), at(100, 100)}, true);
    arch.points[0].c2 = at(30, 50);
    arch.points[1].c1 = at(70, 50);
    for (ShapePoint& point : arch.points)
        point.flags |= point_flag::any_selection;
    refresh_shape(arch);
    const std::unique_ptr<OutlineDrag> drag = begin_point_drag(*document, at(70, 50), controlKey);
    ASSERT_TRUE(drag);
    drag->End();
    EXPECT_TRUE(arch.points[1].flags & point_flag::corner);
    undo_last(false);
    EXPECT_FALSE(arch.points[1].flags & point_flag::corner);
}
