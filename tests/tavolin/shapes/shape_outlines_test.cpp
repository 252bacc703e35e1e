#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/wet/impasto.h"

#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/compositing/vector_output.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/shapes/shape_record.h"
#include "tavolin/shapes/united_outlines.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"

#include <gtest/gtest.h>

#include <sstream>

namespace
{

constexpr Fixed one = 0x10000;

TNxPoint at(double x, double y)
{
    return {Fixed(x * one), Fixed(y * one)};
}

Owned<shape> polygon(std::initializer_list<TNxPoint> corners, bool open = false)
{
    Owned<shape> made(new shape);
    for (const TNxPoint corner : corners)
        made->points.push_back({0, corner, corner, corner});
    for (size_t i = 0; i < corners.size(); ++i)
        made->points[i].c2 = made->points[(i + 1) % corners.size()].anchor;
    if (open)
        made->flags |= shape_flag::open_path;
    return made;
}

TEST(ShapeOutlines, BoundsCoverTheStroke)
{
    struct Case {
        bool open;
        ShapeCap cap;
        ShapeJoin join;
        double miter_limit;
        TNxRect expected;
    };
    const auto rect = [](double left, double top, double right, double bottom) {
        return TNxRect(at(left, top), at(right, bottom));
    };
    for (const Case& one_case : {
             Case{true, ShapeCap::Square, ShapeJoin::Round, 7, rect(7, 7, 23, 23)},
             Case{true, ShapeCap::Butt, ShapeJoin::Round, 7, rect(8, 8, 22, 22)},
             Case{false, ShapeCap::Square, ShapeJoin::Round, 7, rect(8, 8, 22, 22)},
             Case{false, ShapeCap::Butt, ShapeJoin::Miter, 1, rect(8, 8, 22, 22)},
         }) {
        const Owned<shape> box = polygon({at(10, 10), at(20, 10), at(20, 20), at(10, 20)}, one_case.open);
        box->flags |= shape_flag::stroked;
        box->stroke_width = 4 * one;
        box->miter_limit = Fixed(one_case.miter_limit * one);
        box->cap_and_join = uint8_t(int(one_case.cap) | int(one_case.join) << 4);
        shape_compute_bounds(*box);
        EXPECT_EQ(box->extent, one_case.expected) << int(one_case.cap) << int(one_case.join);
    }
    const Owned<shape> spike = polygon({at(0, 0), at(40, 10), at(0, 20)});
    spike->flags |= shape_flag::stroked;
    spike->stroke_width = 4 * one;
    spike->miter_limit = 7 * one;
    shape_compute_bounds(*spike);
    EXPECT_NEAR(spike->extent.right / 65536.0, 40 + 2 / std::sin(std::atan(0.25)), 0.01);
}

TEST(ShapeOutlines, ReachAsFarAsTheHandleThatThePenPullsOut)
{
    const Owned<shape> path = polygon({at(10, 10), at(20, 10)}, true);
    path->points.back().c1 = at(60, 50);
    EXPECT_EQ(shape_control_bounds(*path), TNxRect(at(10, 10), at(60, 50)));
}

TEST(ShapeOutlines, RunTheOtherWayWithTheSameCurves)
{
    const Owned<shape> oval(new shape);
    make_oval_outline(*oval, {0, 0, 100, 200});
    EXPECT_TRUE(is_clockwise(*oval));
    const std::vector<ShapePoint> before = oval->points;
    shape_set_winding(*oval, false);
    EXPECT_FALSE(is_clockwise(*oval));
    EXPECT_EQ(oval->extent, TNxRect(0, 0, 200 * one, 100 * one));
    shape_set_winding(*oval, true);
    EXPECT_EQ(oval->points, before);
}

TEST(ShapeOutlines, SplitWithoutChangingTheCurve)
{
    const Owned<shape> oval(new shape);
    make_oval_outline(*oval, {0, 0, 100, 200});
    const std::vector<CurveVertex> before = flatten_segment(outline_segment(*oval, 0), one);
    ASSERT_TRUE(split_segment(*oval, 0, one / 2));
    EXPECT_EQ(oval->points.size(), 5u);
    const TNxPoint middle = before[before.size() / 2].point;
    EXPECT_NEAR(oval->points[1].anchor.x, middle.x, 4);
    EXPECT_NEAR(oval->points[1].anchor.y, middle.y, 4);
}

TEST(ShapeOutlines, HolesAreOutside)
{
    const Owned<shape> outer = polygon({at(0, 0), at(100, 0), at(100, 100), at(0, 100)});
    outer->flags |= shape_flag::filled;
    Owned<shape> hole = polygon({at(20, 20), at(80, 20), at(80, 80), at(20, 80)});
    Owned<shape> island = polygon({at(40, 40), at(60, 40), at(60, 60), at(40, 60)});
    list_append(&hole->children, island.release());
    list_append(&outer->children, hole.release());
    shape_set_winding(*outer, true);
    EXPECT_TRUE(point_in_shape_fill(at(10, 10), *outer));
    EXPECT_FALSE(point_in_shape_fill(at(30, 30), *outer));
    EXPECT_TRUE(point_in_shape_fill(at(50, 50), *outer));
    EXPECT_FALSE(point_in_shape_fill(at(150, 50), *outer));
}

TEST(ShapeOutlines, KeepTheirStrokeWhereTheyTurnBack)
{
    const struct {
        const char* line;
        std::initializer_list<TNxPoint> points;
        bool open;
    } cases[] = {
        {"there and back", {at(20, 50), at(100, 50)}, false},
        {"back with a stop", {at(20, 50), at(100, 50), at(60, 50)}, false},
        {"halfway back", {at(20, 50), at(100, 50), at(60, 50)}, true},
    };
    for (const auto& one_case : cases)
        for (const ShapeJoin join : {ShapeJoin::Miter, ShapeJoin::Round, ShapeJoin::Bevel}) {
            SCOPED_TRACE(std::string(one_case.line) + ", join " + std::to_string(int(join)));
            const Owned<shape> line = polygon(one_case.points, one_case.open);
            line->flags |= shape_flag::stroked;
            line->stroke_width = 20 * one;
            line->miter_limit = 4 * one;
            line->cap_and_join = uint8_t(int(join) << 4);
            for (const double x : {22.5, 57.5, 62.5, 98.5})
                EXPECT_TRUE(point_on_shape_stroke(at(x, 41.5), *line) && point_on_shape_stroke(at(x, 58.5), *line))
                    << "at " << x;
            EXPECT_EQ(point_on_shape_stroke(at(107.5, 50.5), *line), join == ShapeJoin::Round);
            EXPECT_FALSE(point_on_shape_stroke(at(60.5, 61.5), *line));
        }
}

TEST(ShapeOutlines, CoverOnceWhatTwoOfThemDid)
{
    const auto box = [](double left, double top, double right, double bottom) {
        Owned<shape> made = polygon({at(left, top), at(right, top), at(right, bottom), at(left, bottom)});
        shape_compute_bounds(*made);
        shape_set_winding(*made, true);
        return made;
    };
    const struct {
        const char* where;
        TNxRect other;
        bool unites;
    } cases[] = {
        {"across the edge", {at(50, 10), at(80, 30)}, true},
        {"within the ring", {at(5, 5), at(15, 15)}, true},
        {"across the hole's edge", {at(30, 25), at(50, 35)}, true},
        {"in the hole", {at(25, 25), at(35, 35)}, false},
        {"beside it", {at(70, 0), at(90, 20)}, false},
    };
    for (const auto& one_case : cases) {
        SCOPED_TRACE(one_case.where);
        const Owned<shape> ring = box(0, 0, 60, 60);
        list_append(&ring->children, box(20, 20, 40, 40).release());
        shape_set_winding(*ring, true);
        const TNxRect& area = one_case.other;
        const Owned<shape> other =
            box(area.left / 65536.0, area.top / 65536.0, area.right / 65536.0, area.bottom / 65536.0);
        const Owned<shape> ring_before(shape_clone(*ring)), other_before(shape_clone(*other));
        ASSERT_EQ(unite_overlapping_shapes(*ring, *other), one_case.unites);
        shape_set_winding(*ring, true);
        for (double y = 2.5; one_case.unites && y < 60; y += 5)
            for (double x = 2.5; x < 90; x += 5)
                EXPECT_EQ(point_in_shape_fill(at(x, y), *ring),
                          point_in_shape_fill(at(x, y), *ring_before) || point_in_shape_fill(at(x, y), *other_before))
                    << x << ", " << y;
    }
}

TEST(ShapeRecords, TakeTheSizeThatScriptsTellOf)
{
    ListHead list;
    Owned<shape> triangle = polygon({at(0, 0), at(1, 0), at(0, 1)});
    list_append(&list, triangle.get());
    std::stringstream stream;
    write_shape_stream(list, stream);
    EXPECT_EQ(stream.str().size(), 274u);
    list_init(&list);

    ListHead read;
    ASSERT_TRUE(read_shape_stream(stream, read));
    ASSERT_EQ(list_count(&read), 1);
    const Owned<shape> same(static_cast<shape*>(read.next));
    EXPECT_EQ(same->points, triangle->points);
}

struct ShapeLayers : DocumentTest {
    uint32_t PixelAt(int h, int v)
    {
        uint32_t pixel = 0;
        composite_row(document.get(), v, h, 1, &pixel, {});
        return pixel & 0xFFFFFF;
    }
};

TEST_F(ShapeLayers, AreDrawnAndUndone)
{
    const uint32_t white_paper = 0xFFFFFF;
    default_shape().fill_color = 0x2040C0;
    const shape& oval = new_shape_from_rect(*document, {100, 100, 200, 300}, ShapeKind::Oval);
    EXPECT_EQ(document->current_layer, &oval);
    EXPECT_EQ(PixelAt(200, 150), 0x2040C0u);
    EXPECT_EQ(PixelAt(102, 102), white_paper);
    undo_last(false);
    EXPECT_EQ(PixelAt(200, 150), white_paper);
    redo_last();
    EXPECT_EQ(PixelAt(200, 150), 0x2040C0u);
}

TEST(ShapePreferences, AreTheUsualOnesWhereNoneWereKept)
{
    default_shape().stroke_width = 9 << 16;
    default_shape().cap_and_join = 0;
    load_shape_preferences(); // of another workspace
    EXPECT_EQ(default_shape().stroke_width, 3 << 16);
    EXPECT_EQ(default_shape().cap_and_join, int(ShapeCap::Round) | int(ShapeJoin::Round) << 4);
}

TEST_F(ShapeLayers, AreCoveredByTheirMasks)
{
    default_shape().fill_color = 0x2040C0;
    shape& box = new_shape_from_rect(*document, {0, 0, 100, 100}, ShapeKind::Rectangle);
    ASSERT_TRUE(create_layer_mask_covering(&box, document->bounds, 255));
    const layer_mask_channel& mask = *box.layer_mask;
    const uint8_t hidden[50] = {};
    for (int v = 0; v < 100; ++v)
        mask.database->pb_put_mask_packed(v - mask.mask_area.top - mask.mask_origin.top,
                                          50 - mask.mask_area.left - mask.mask_origin.left, 50, hidden);
    EXPECT_NEAR(PixelAt(20, 50) >> 16, 0x20, 1);
    EXPECT_EQ(PixelAt(70, 50), 0xFFFFFFu);
    shape_offset(box, 60 << 16, 0);
    EXPECT_NEAR(PixelAt(70, 50) >> 16, 0x20, 1) << "the mask goes along before a window has shown it";
    shape_offset(box, -60 * 65536, 0);
    ShownPixels shown(*document);
    shown.Show(0x10000);
    EXPECT_NEAR(shown.At(20, 50) >> 16 & 0xFF, 0x20, 1);
    EXPECT_EQ(shown.At(70, 50) & 0xFFFFFF, 0xFFFFFFu);
}

TEST_F(ShapeLayers, GoOutAsVectorsWhenNothingCoversThem)
{
    default_shape().fill_color = 0x2040C0;
    shape& covered = new_shape_from_rect(*document, {0, 0, 100, 100}, ShapeKind::Rectangle);
    shape& thin = new_shape_from_rect(*document, {200, 0, 300, 100}, ShapeKind::Rectangle);
    shape& free = new_shape_from_rect(*document, {200, 200, 300, 300}, ShapeKind::Rectangle);
    thin.fill_opacity = 0xFFFE;
    add_layer({50, 50, 150, 150})->flags |= cruiser_flag::hidden;
    EXPECT_EQ(plan_vector_output(*document), 1);
    const auto as_pixels = [](const shape& object) { return (object.flags & cruiser_flag::prints_as_pixels) != 0; };
    EXPECT_TRUE(as_pixels(covered));
    EXPECT_TRUE(as_pixels(thin));
    EXPECT_FALSE(as_pixels(free));
    {
        const RenderedShapes rendered(*document);
        EXPECT_TRUE(free.rendered);
        EXPECT_EQ(PixelAt(250, 250), 0x2040C0u);
        EXPECT_EQ(PixelAt(350, 250), 0xFFFFFFu);
    }
    EXPECT_FALSE(free.rendered);
    ASSERT_TRUE(ensure_impasto_map(document.get()));
    document->impasto_display = true;
    EXPECT_EQ(plan_vector_output(*document), 0) << "the relief below lights them";
}

TEST_F(ShapeLayers, LookTheSameAfterACloneOfThem)
{
    default_shape().fill_color = 0x2040C0;
    new_shape_from_rect(*document, {10, 10, 60, 90}, ShapeKind::Oval);
    ASSERT_GT(plan_vector_output(*document), 0); // as a picture that was saved once
    const auto look = [this] {
        std::vector<uint32_t> pixels;
        for (int v = 0; v < 70; ++v)
            for (int h = 0; h < 100; ++h)
                pixels.push_back(PixelAt(h, v));
        return pixels;
    };
    const std::vector<uint32_t> before = look();
    EXPECT_EQ(sample_composited_bilinear(document.get(), 50 * one, 30 * one) & 0xFFFFFF, 0x2040C0u);
    EXPECT_EQ(look(), before);
}

TEST_F(ShapeLayers, ShowTheirMaskWhileItIsEdited)
{
    shape& box = new_shape_from_rect(*document, {0, 0, 100, 100}, ShapeKind::Rectangle);
    ASSERT_TRUE(set_current_layer(document.get(), &box));
    ASSERT_TRUE(create_layer_mask_covering(&box, document->bounds, 128));
    refresh_channels_palette();
    for (int row = 0; row < channel_item_count(document.get()); ++row)
        if (channel_item* const item = channel_item_at_row(document.get(), row); item->channel == box.layer_mask) {
            select_channel_item(document.get(), item);
            set_channel_item_shown(document.get(), item, true);
        }
    ShownPixels shown(*document);
    shown.Show(0x10000);
    const uint32_t inside = shown.At(50, 50), outside = shown.At(300, 300);
    EXPECT_EQ(inside, outside);
    EXPECT_EQ(inside & 0xFF, inside >> 16 & 0xFF) << "it is grey";
    EXPECT_NE(inside & 0xFFFFFF, 0xFFFFFFu);
}

TEST_F(ShapeLayers, LookTheSameInTheWindowAndFlattened)
{
    default_shape().fill_color = 0x2040C0;
    shape& oval = new_shape_from_rect(*document, {10, 10, 60, 90}, ShapeKind::Oval);
    oval.flags |= shape_flag::stroked | 12u << shape_flag::fill_method_shift;
    oval.stroke_opacity = 0x8000;
    refresh_shape(oval);
    ShownPixels shown(*document);
    shown.Show(0x10000);
    for (int v = 0; v < 70; ++v)
        for (int h = 0; h < 100; ++h)
            ASSERT_EQ(shown.At(h, v) & 0xFFFFFF, PixelAt(h, v)) << h << ' ' << v;
}

} // namespace
