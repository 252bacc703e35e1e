#include "tavolin/selection/selection_paths.h"

#include "tests/tavolin/document/document_fixture.h"

#include "riplib/picture_database.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/selection_edges.h"
#include "tavolin/document/shape.h"
#include "tavolin/selection/feathering.h"
#include "tavolin/selection/path_commands.h"
#include "tavolin/selection/path_conversion.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/selection/selection_moves.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/shapes/frisket_rendering.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/current_tool.h"

namespace
{

constexpr Fixed one = 0x10000;

struct SelectionPaths : DocumentTest {
    ~SelectionPaths() override
    {
        set_selection_edges_smooth(true);
        new_tool(ToolKind::Brush);
    }

    int MaskAt(int h, int v) const { return int(document->pixels->GetPixel(v, h) >> 24); }
    bool IsSelected(int16_t h, int16_t v) const { return point_in_selection(document.get(), {v, h}); }
    void Select(const Rect& area, SelectionMode mode = SelectionMode::Replace)
    {
        make_rectangle_selection(document.get(), area, mode);
    }
    void SelectTriangle(SelectionMode mode)
    {
        const TNxPoint corners[] = {{100 * one, 100 * one}, {200 * one, 100 * one}, {100 * one, 200 * one}};
        select_outline(document.get(), corners, mode);
    }
    static PointChange Move(int h, int v)
    {
        return [=](TNxPoint& point) { point = {point.x + h * one, point.y + v * one}; };
    }
    int PathCount() const { return list_count(&document->friskets); }

    ShownPixels view{*document};
};

TEST_F(SelectionPaths, AreCombined)
{
    struct Case {
        SelectionMode mode;
        bool only_first, both, only_second;
    };
    for (const Case& row : {Case{SelectionMode::Replace, false, true, true},
                            {SelectionMode::Add, true, true, true},
                            {SelectionMode::Subtract, true, false, false},
                            {SelectionMode::Intersect, false, true, false}}) {
        Select({80, 80, 130, 130});
        SelectTriangle(row.mode);
        EXPECT_EQ(IsSelected(85, 85), row.only_first) << int(row.mode);
        EXPECT_EQ(IsSelected(110, 110), row.both) << int(row.mode);
        EXPECT_EQ(IsSelected(110, 170), row.only_second) << int(row.mode);
        EXPECT_FALSE(IsSelected(190, 190));
        EXPECT_FALSE(document->selection_is_rect);
    }
}

TEST_F(SelectionPaths, CoverPixelsByQuarters)
{
    const auto select_edge_at = [this](Fixed edge) {
        const TNxPoint corners[] = {{10 * one, 10 * one}, {edge, 10 * one}, {edge, 20 * one}, {10 * one, 20 * one}};
        select_outline(document.get(), corners, SelectionMode::Replace);
        return MaskAt(30, 15);
    };
    EXPECT_EQ(select_edge_at(30 * one), 255);
    EXPECT_EQ(select_edge_at(30 * one + one / 2), 127);
    EXPECT_EQ(select_edge_at(31 * one), 0);
    set_selection_edges_smooth(false);
    EXPECT_EQ(select_edge_at(30 * one + one / 2), 255);
    EXPECT_EQ(select_edge_at(30 * one + 3 * (one / 4)), 0);
}

TEST_F(SelectionPaths, MayReachBeyondThePicture)
{
    const TNxPoint corners[] = {{-100 * one, 50 * one}, {100 * one, -50 * one}, {100 * one, 150 * one}};
    select_outline(document.get(), corners, SelectionMode::Replace);
    EXPECT_TRUE(IsSelected(50, 50) && IsSelected(5, 90));
    EXPECT_FALSE(IsSelected(5, 110));
    EXPECT_EQ(document->mask_bounds, (Rect{0, 0, 150, 100}));
}

TEST_F(SelectionPaths, SoftenWithTheirFeather)
{
    Select({100, 100, 200, 200});
    auto& path = static_cast<frisket&>(*document->friskets.next);
    path.feather_radius = 10 * one;
    rebuild_selection_from_friskets(document.get());
    EXPECT_EQ(MaskAt(150, 150), 0);
    EXPECT_NEAR(MaskAt(100, 150), 127, 12);
    EXPECT_GT(MaskAt(93, 150), 128);
    EXPECT_LT(MaskAt(93, 150), 255);
    EXPECT_EQ(MaskAt(80, 150), 255);
}

TEST_F(SelectionPaths, AreWholeAtTheUpperEdgeWhenSoftOnesReachBeyond)
{
    const TNxPoint corners[] = {
        {100 * one, -90 * one}, {300 * one, -90 * one}, {300 * one, 200 * one}, {100 * one, 200 * one}};
    select_outline(document.get(), corners, SelectionMode::Replace);
    set_picked_path_feather(document.get(), 20 * one);
    for (int row = 0; row < 4; ++row)
        EXPECT_EQ(MaskAt(200, row), 0) << row;
}

TEST_F(SelectionPaths, BecomeAMaskWhenTheSelectionIsFeathered)
{
    Select({0, 100, 100, 200});
    feather_selection(document.get(), 10 * one);
    EXPECT_EQ(PathCount(), 0);
    EXPECT_EQ(MaskAt(150, 50), 0);
    EXPECT_EQ(MaskAt(150, 0), 0) << "the picture's edge is none of the selection's";
    EXPECT_NEAR(MaskAt(100, 50), 127, 12);
    EXPECT_EQ(document->mask_bounds.bottom, 114);
    undo_last(false);
    EXPECT_EQ(MaskAt(100, 50), 0);
    EXPECT_EQ(PathCount(), 1);
}

TEST_F(SelectionPaths, AreReshapedAndComeBackByUndo)
{
    Select({100, 100, 150, 200});
    Select({300, 300, 320, 320}, SelectionMode::Add);
    unpick_all_friskets(*document);
    frisket* const first = frisket_under_point(*document, {150 * one, 120 * one}, one);
    ASSERT_TRUE(first);
    first->flags |= frisket_flag::picked;
    const auto turned = [](TNxPoint& point) { point = {point.y, point.x}; };
    reshape_picked_paths(document.get(), turned, PathStep::Rotated);
    EXPECT_TRUE(IsSelected(120, 190) && IsSelected(310, 310));
    EXPECT_FALSE(IsSelected(190, 120));
    undo_last(false);
    EXPECT_TRUE(IsSelected(190, 120) && IsSelected(310, 310));
    EXPECT_FALSE(IsSelected(120, 190));
    EXPECT_EQ(PathCount(), 2);
    redo_last();
    EXPECT_TRUE(IsSelected(120, 190));
}

TEST_F(SelectionPaths, StayPathsWhenTheDocumentChangesItsShape)
{
    const auto crop = [this] { set_canvas_area(document.get(), {10, 10, 390, 590}); };
    for (const std::function<void()>& change : std::initializer_list<std::function<void()>>{
             [] { rotate_canvas(180); }, flip_canvas_horizontal, flip_canvas_vertical, crop}) {
        SelectTriangle(SelectionMode::Replace);
        change();
        Select({300, 300, 320, 320}, SelectionMode::Add);
        reshape_picked_paths(document.get(), Move(0, 5), PathStep::Moved); // renders what there is of paths
        EXPECT_TRUE(IsSelected(310, 310));
        EXPECT_EQ(PathCount(), 2);
        for (int step = 0; step < 3; ++step)
            undo_last(false);
        EXPECT_TRUE(IsSelected(110, 110));
        EXPECT_FALSE(document->selection_is_mask);
    }
}

TEST_F(SelectionPaths, EndWhenTheyAreCutOff)
{
    Select({0, 0, 20, 20});
    set_canvas_area(document.get(), {50, 50, 400, 600});
    EXPECT_FALSE(picture_has_selection(document.get())) << "nobody could paint";
    undo_last(false);
    EXPECT_TRUE(IsSelected(10, 10));
}

TEST_F(SelectionPaths, LetBrushesPaintAnywhereWhenTheLastOneGoesInADocumentBehind)
{
    Select({80, 80, 130, 130});
    ASSERT_TRUE(document->path_mode);
    set_current_document(nullptr);
    delete_picked_friskets(document.get());
    EXPECT_FALSE(document->path_mode);
    EXPECT_TRUE(std::ranges::all_of(document->marquee->outline, [](const auto& part) { return part.empty(); }));
}

TEST_F(SelectionPaths, AreCopiedAndDeleted)
{
    Select({100, 100, 150, 200});
    copy_picked_paths(document.get(), Move(0, 100));
    EXPECT_TRUE(IsSelected(150, 120) && IsSelected(150, 220));
    delete_picked_friskets(document.get()); // the copy
    EXPECT_TRUE(IsSelected(150, 120));
    EXPECT_FALSE(IsSelected(150, 220));
    frisket_list_set_flag(document->friskets, frisket_flag::picked, true);
    delete_picked_friskets(document.get());
    EXPECT_FALSE(picture_has_selection(document.get()));
    EXPECT_EQ(MaskAt(150, 120), 255);
    undo_last(false);
    EXPECT_TRUE(IsSelected(150, 120));
}

TEST_F(SelectionPaths, OfAMaskFollowItsEdgeAndHoles)
{
    Select({100, 100, 200, 200});
    invert_selection(*document);
    EXPECT_EQ(PathCount(), 0);
    ASSERT_TRUE(convert_selection_to_path(document.get()));
    EXPECT_TRUE(any_selection_path_marked(document.get()));
    EXPECT_TRUE(IsSelected(50, 50) && IsSelected(201, 150));
    EXPECT_FALSE(IsSelected(150, 150) || IsSelected(101, 101));
    undo_last(false);
    EXPECT_EQ(PathCount(), 0);
    EXPECT_TRUE(IsSelected(50, 50));
}

// Also where the selection reaches the picture's edge, and around a hole.
TEST_F(SelectionPaths, OfAMaskAreAsSoftAsItIs)
{
    for (const int radius : {0, 4, 20})
        for (const bool is_inverted : {false, true}) {
            Select({100, 0, 300, 250});
            feather_selection(document.get(), radius * one);
            if (is_inverted)
                invert_selection(*document);
            std::vector<int> before;
            for (int v = 0; v < 400; v += 3)
                for (int h = 0; h < 600; h += 3)
                    before.push_back(MaskAt(h, v));
            ASSERT_TRUE(convert_selection_to_path(document.get()));
            auto old = before.begin();
            int most = 0;
            for (int v = 0; v < 400; v += 3)
                for (int h = 0; h < 600; h += 3)
                    most = std::max(most, std::abs(MaskAt(h, v) - *old++));
            EXPECT_LE(most, radius == 0 ? 0 : 40) << radius << is_inverted; // corners become rounder
        }
}

TEST_F(SelectionPaths, MoveAsSuchAndStayExact)
{
    SelectTriangle(SelectionMode::Replace);
    const int edge = MaskAt(150, 149);
    EXPECT_NE(edge % 255, 0);
    translate_selection(document.get(), -300, 0);
    translate_selection(document.get(), 40, 0);
    EXPECT_FALSE(IsSelected(110, 110));
    translate_selection(document.get(), 100, 0);
    EXPECT_EQ(PathCount(), 1);
}

TEST_F(SelectionPaths, ReturnAfterDeselecting)
{
    SelectTriangle(SelectionMode::Replace);
    deselect();
    Select({300, 300, 320, 320});
    reselect();
    EXPECT_TRUE(IsSelected(110, 110));
    EXPECT_FALSE(IsSelected(310, 310));
    Select({300, 300, 320, 320}, SelectionMode::Add);
    EXPECT_EQ(PathCount(), 2);
}

TEST_F(SelectionPaths, AreWidenedToBordersAndRounded)
{
    Select({100, 100, 200, 200});
    change_path_width(document.get(), PathWidth::Widen, 5 * one);
    EXPECT_TRUE(IsSelected(96, 150));
    change_path_width(document.get(), PathWidth::Border, 5 * one);
    EXPECT_TRUE(IsSelected(91, 150));
    EXPECT_FALSE(IsSelected(96, 150) || IsSelected(150, 150));
    undo_last(false);
    EXPECT_TRUE(IsSelected(150, 150) && IsSelected(95, 95));
    smooth_picked_friskets(document.get());
    EXPECT_FALSE(IsSelected(95, 95));
    EXPECT_TRUE(IsSelected(95, 150));

    Select({100, 100, 200, 200});
    Select({100, 200, 200, 300}, SelectionMode::Add);
    smooth_picked_friskets(document.get());
    EXPECT_FALSE(IsSelected(100, 100));
    EXPECT_TRUE(IsSelected(199, 100) && IsSelected(200, 100)) << "no dent where they meet";
}

TEST_F(SelectionPaths, KeepTheirDistanceFromHolesWhenTheWidthChanges)
{
    struct Case {
        PathWidth kind;
        std::vector<bool> selected; // outside, in the ring, in the hole, in its middle
    };
    for (const Case& row : {Case{PathWidth::Contract, {false, false, false, false}},
                            {PathWidth::Widen, {true, true, true, false}},
                            {PathWidth::Border, {true, false, true, false}}}) {
        Select({100, 100, 300, 300});
        Select({130, 130, 270, 270}, SelectionMode::Subtract);
        change_path_width(document.get(), row.kind, 10 * one);
        EXPECT_EQ((std::vector{IsSelected(95, 200), IsSelected(125, 200), IsSelected(135, 200), IsSelected(200, 200)}),
                  row.selected)
            << int(row.kind);
        EXPECT_EQ(IsSelected(115, 200), row.kind != PathWidth::Border);
    }
}

TEST_F(SelectionPaths, ThatCrossThemselvesChangeTheirWidthOnBothSides)
{
    struct Case {
        PathWidth kind;
        std::vector<bool> selected; // beside the outline, on its inner side, in the middle
    };
    for (const Case& row : {Case{PathWidth::Contract, {false, false, true}},
                            {PathWidth::Widen, {true, true, true}},
                            {PathWidth::Border, {true, false, false}}}) {
        const TNxPoint hourglass[] = {
            {100 * one, 100 * one}, {300 * one, 300 * one}, {300 * one, 100 * one}, {100 * one, 300 * one}};
        select_outline(document.get(), hourglass, SelectionMode::Replace);
        change_path_width(document.get(), row.kind, 10 * one);
        EXPECT_EQ((std::vector{IsSelected(95, 200), IsSelected(105, 200), IsSelected(130, 200)}), row.selected)
            << int(row.kind);
        EXPECT_EQ((std::vector{IsSelected(304, 200), IsSelected(294, 200), IsSelected(269, 200)}), row.selected)
            << int(row.kind);
    }
}

TEST_F(SelectionPaths, KeepTheHoleInTheMiddleOfAStarWhenTheWidthChanges)
{
    struct Case {
        PathWidth kind;
        std::vector<bool> selected; // in the upper tip, on either side of the hole's upper edge, in its middle
    };
    for (const Case& row : {Case{PathWidth::Contract, {true, false, false, false}},
                            {PathWidth::Widen, {true, true, true, false}},
                            {PathWidth::Border, {false, false, true, false}}}) {
        const TNxPoint star[] = {{200 * one, 20 * one},
                                 {320 * one, 380 * one},
                                 {10 * one, 150 * one},
                                 {390 * one, 150 * one},
                                 {80 * one, 380 * one}};
        select_outline(document.get(), star, SelectionMode::Replace);
        change_path_width(document.get(), row.kind, 10 * one);
        EXPECT_EQ((std::vector{IsSelected(200, 120), IsSelected(200, 145), IsSelected(200, 155), IsSelected(200, 220)}),
                  row.selected)
            << int(row.kind);
    }
}

TEST_F(SelectionPaths, KeepEachPieceWhenTheyBecomeNarrower)
{
    const TNxPoint bars_with_bridge[] = {{50 * one, 50 * one},   {200 * one, 50 * one},  {200 * one, 190 * one},
                                         {300 * one, 190 * one}, {300 * one, 50 * one},  {450 * one, 50 * one},
                                         {450 * one, 350 * one}, {300 * one, 350 * one}, {300 * one, 205 * one},
                                         {200 * one, 205 * one}, {200 * one, 350 * one}, {50 * one, 350 * one}};
    select_outline(document.get(), bars_with_bridge, SelectionMode::Replace);
    change_path_width(document.get(), PathWidth::Contract, 10 * one);
    EXPECT_TRUE(IsSelected(100, 100) && IsSelected(400, 100));
    EXPECT_FALSE(IsSelected(250, 197));

    Select({100, 100, 200, 200});
    Select({100, 200, 200, 300}, SelectionMode::Add);
    Select({300, 300, 310, 310}, SelectionMode::Add);
    change_path_width(document.get(), PathWidth::Contract, 10 * one);
    EXPECT_TRUE(IsSelected(195, 150) && IsSelected(205, 150)) << "they touch";
    EXPECT_FALSE(IsSelected(105, 150) || IsSelected(305, 305));
}

TEST_F(SelectionPaths, HaveABorderOnlyWhereTheyEnd)
{
    Select({100, 100, 200, 200});
    Select({150, 150, 350, 350}, SelectionMode::Subtract);
    change_path_width(document.get(), PathWidth::Border, 10 * one);
    EXPECT_TRUE(IsSelected(155, 155) && IsSelected(95, 150));
    EXPECT_FALSE(IsSelected(140, 140) || IsSelected(345, 300) || IsSelected(355, 300));

    Select({100, 100, 200, 200});
    invert_selection(*document);
    convert_selection_to_path(document.get());
    change_path_width(document.get(), PathWidth::Border, 20 * one);
    EXPECT_TRUE(IsSelected(110, 150));
    EXPECT_FALSE(IsSelected(0, 0) || IsSelected(5, 200) || IsSelected(90, 150));
    change_path_width(document.get(), PathWidth::Widen, 10 * one);
    EXPECT_FALSE(IsSelected(0, 200)) << "nothing stays around the picture";
}

TEST_F(SelectionPaths, HaveSoftBordersThatDoNotFadeAtThePicturesEdge)
{
    const TNxPoint corners[] = {
        {-50 * one, 100 * one}, {100 * one, 100 * one}, {100 * one, 200 * one}, {-50 * one, 200 * one}};
    select_outline(document.get(), corners, SelectionMode::Replace);
    set_picked_path_feather(document.get(), 12 * one);
    change_path_width(document.get(), PathWidth::Border, 15 * one);
    EXPECT_LT(MaskAt(50, 92), 150);
    EXPECT_NEAR(MaskAt(0, 92), MaskAt(50, 92), 3);
    EXPECT_EQ(MaskAt(0, 150), 255);
}

TEST_F(SelectionPaths, ChangeByThemselvesWhenOthersAreNotPicked)
{
    Select({100, 100, 200, 200});
    Select({130, 130, 170, 170}, SelectionMode::Subtract);
    static_cast<frisket&>(*document->friskets.next).flags &= uint16_t(~frisket_flag::picked);
    change_path_width(document.get(), PathWidth::Widen, 10 * one);
    EXPECT_TRUE(IsSelected(135, 150));
    EXPECT_FALSE(IsSelected(95, 150) || IsSelected(145, 150));
}

TEST_F(SelectionPaths, HaveABorderInsideThePictureWhenAllIsSelected)
{
    select_all();
    change_path_width(document.get(), PathWidth::Border, 40 * one);
    EXPECT_TRUE(IsSelected(0, 0) && IsSelected(39, 200) && IsSelected(599, 399));
    EXPECT_FALSE(IsSelected(41, 200));
}

TEST_F(SelectionPaths, StayWhenNothingWouldBeLeftOfThem)
{
    Select({100, 100, 300, 300});
    Select({110, 110, 290, 290}, SelectionMode::Subtract);
    const size_t steps = document->history.undo.size();
    change_path_width(document.get(), PathWidth::Contract, 10 * one);
    EXPECT_TRUE(IsSelected(105, 200));
    EXPECT_FALSE(IsSelected(115, 200));
    EXPECT_EQ(document->history.undo.size(), steps);
}

TEST_F(SelectionPaths, AreRoundOnAllSides)
{
    for (const bool smooth : {true, false}) {
        set_selection_edges_smooth(smooth);
        for (int16_t size = 5; size < 25; ++size) {
            make_oval_selection(document.get(), {2, 2, int16_t(2 + size), int16_t(2 + size)}, SelectionMode::Replace);
            for (int v = 0; v < size; ++v)
                for (int h = 0; h < size; ++h) {
                    const int value = MaskAt(2 + h, 2 + v);
                    ASSERT_EQ(value, MaskAt(1 + size - h, 2 + v)) << size << ": " << h << ' ' << v;
                    ASSERT_EQ(value, MaskAt(2 + h, 1 + size - v)) << size << ": " << h << ' ' << v;
                }
        }
    }
}

TEST_F(SelectionPaths, BecomeShapesWithTheirHoles)
{
    Select({100, 100, 200, 200});
    Select({130, 130, 170, 170}, SelectionMode::Subtract);
    convert_paths_to_shapes();
    ASSERT_EQ(list_count(&document->members), 1);
    const auto& made = static_cast<const shape&>(*document->members.next);
    ASSERT_EQ(made.type, CruiserType::Shape);
    EXPECT_EQ(list_count(&made.children), 1);
    EXPECT_TRUE(point_in_shape_fill({110 * one, 110 * one}, made));
    EXPECT_FALSE(point_in_shape_fill({150 * one, 150 * one}, made));
    undo_last(false);
    EXPECT_TRUE(list_is_empty(&document->members));
    EXPECT_TRUE(IsSelected(110, 110));
}

} // namespace

// Threads share large documents.
TEST(SelectionsOfLargeDocuments, HaveNoSeams)
{
    constexpr int rows = 700, compared = 200;
    const auto masks_of = [](int width) {
        const Owned<canvas> document(new_document(rows, width, "", 0x00FFFFFF, false));
        set_current_document(document.get());
        std::vector<std::vector<uint32_t>> masks;
        const auto keep_mask = [&] {
            std::vector<uint32_t>& mask = masks.emplace_back();
            for (int v = 0; v < rows; ++v)
                for (int h = 0; h < compared; ++h)
                    mask.push_back(document->pixels->GetPixel(v, h));
        };
        for (int16_t v = 20; v < 660; v += 23)
            make_oval_selection(document.get(), {v, int16_t(v / 7), int16_t(v + 31), int16_t(v / 7 + 50)},
                                v % 3 ? SelectionMode::Add : SelectionMode::Subtract);
        keep_mask();
        change_path_width(document.get(), PathWidth::Border, 3 * one);
        keep_mask();
        feather_selection(document.get(), 9 * one);
        keep_mask();
        undo_last(false);
        keep_mask();
        redo_last();
        keep_mask();
        return masks;
    };
    const auto small = masks_of(300), large = masks_of(900);
    EXPECT_EQ(small, large);
    EXPECT_EQ(small[3], small[1]);
    EXPECT_EQ(small[4], small[2]);
}
