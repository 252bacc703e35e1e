#include "tests/tavolin/painting/painter.h"

#include "bristlon/store/clone.h"
#include "riplib/picture_database.h"
#include "tavolin/brushes/applied_brush.h"
#include "tavolin/document/documents.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/upcalls/selections.h"

namespace
{

struct CloneCase {
    CloneType type;
    int points;
    double scale; // from source to document
};

// Every place of the source has its own colour: h in the red, v in the green.
canvas* picture_of_places()
{
    canvas* const source = new_document(300, 600, L"", 0xFFFFFF, false);
    std::vector<uint32_t> row(600);
    for (int v = 0; v < 300; ++v) {
        for (int h = 0; h < 600; ++h)
            row[size_t(h)] = uint32_t(h / 4) << 16 | uint32_t(v / 2) << 8;
        source->pixels->pb_put(v, 0, 600, row.data());
    }
    return source;
}

struct ClonedStroke : Painter, testing::WithParamInterface<CloneCase> {
    ClonedStroke() { clone_points().clone_source = source; }
    ~ClonedStroke() override
    {
        clone_points() = {};
        release_cruiser(source);
    }

    // Of a stroke from the first clone point to the second.
    uint32_t MiddleOfStroke(BrushVariant brush)
    {
        const CloneCase& clone = GetParam();
        const auto in_document = [&](Point place) {
            return Point{int16_t(place.v * clone.scale + 60), int16_t(place.h * clone.scale + 80)};
        };
        brush.clone_type = clone.type;
        brush.radius = 6;
        current_variant() = brush;
        apply_chosen_variant(false);
        EXPECT_EQ(clone_points().point_count, clone.points);

        constexpr Point corners[] = {{100, 100}, {100, 200}, {180, 200}, {180, 100}};
        for (int i = 0; i < clone.points; ++i)
            add_clone_point(corners[i]);
        for (int i = 0; i < clone.points; ++i)
            set_next_clone_destination(in_document(corners[i]));

        const Point from = in_document(corners[0]), to = in_document(corners[1]);
        Stroke({At(from.h, from.v), At((from.h + to.h) / 2, from.v), At(to.h, to.v)});
        return Pixel((from.h + to.h) / 2, from.v);
    }

    canvas* const source = picture_of_places();
};

void expect_place(uint32_t colour, int h, int v)
{
    EXPECT_NEAR(int(colour >> 16 & 0xFF), h / 4, 3);
    EXPECT_NEAR(int(colour >> 8 & 0xFF), v / 2, 3);
}

TEST_P(ClonedStroke, BringsTheColoursOfTheMatchingPlaces)
{
    BrushVariant brush = PlainBrush();
    brush.clone_sample = true;
    expect_place(MiddleOfStroke(brush), 150, 100);
}

TEST_P(ClonedStroke, LeavesALayerClearWhereTheSourceEnds)
{
    const layer* const target = AddLayer();
    BrushVariant brush = PlainBrush();
    brush.pen_type = PaintMethod::CloneOpacity;
    MiddleOfStroke(brush);
    EXPECT_EQ(target->pixels->GetPixel(150, 20) >> 24, 0xFFu);
    Stroke({At(20, 150), At(120, 150)}); // the source begins at 80
    EXPECT_EQ(target->pixels->GetPixel(150, 20) >> 24, 0xFFu);
    EXPECT_EQ(target->pixels->GetPixel(150, 110) >> 24, 0u);
}

TEST_P(ClonedStroke, TakesPixelsOfAPattern)
{
    source->wrap_on = true;
    BrushVariant brush = PlainBrush();
    brush.pen_type = PaintMethod::CloneOpacity;
    expect_place(MiddleOfStroke(brush), 150, 100);
}

TEST_P(ClonedStroke, TakesTheSourceAsItLooksWithItsLayers)
{
    layer* const above = new_layer(source->height, source->width, 0x0020C0);
    above->bounds = source->Whole();
    above->opacity = 0xFFFF;
    put_layer(*above, top_of(*source));
    BrushVariant brush = PlainBrush();
    brush.pen_type = PaintMethod::CloneOpacity;
    EXPECT_EQ(MiddleOfStroke(brush), 0x0020C0u);
}

TEST_P(ClonedStroke, FillsTakeTheSourceAsItLooksToo)
{
    BrushVariant brush = PlainBrush();
    brush.pen_type = PaintMethod::CloneOpacity;
    MiddleOfStroke(brush);
    const auto filled = [] {
        uint32_t colour = 0;
        clone_get(130, 160, 1, &colour);
        return colour & 0xFFFFFF;
    };
    const uint32_t bare = filled();
    layer* const above = new_layer(source->height, source->width, 0x0020C0);
    above->bounds = source->Whole();
    above->opacity = 0xFFFF;
    put_layer(*above, top_of(*source));
    note_document_changed(*source);
    EXPECT_EQ(filled(), 0x0020C0u);
    above->flags |= cruiser_flag::hidden;
    note_document_changed(*source);
    EXPECT_EQ(filled(), bare);
}

struct ClonedPaint : Painter {
};

// Each dab copies the one before: what was painted is seen before the display shows it.
TEST_F(ClonedPaint, IsClonedOnByTheSameStroke)
{
    fill_picture_rect(document, {80, 80, 120, 120}, 0x2060A0, true, false);
    layer* const target = AddLayer();
    target->bounds = {};
    target->opacity = 0xFFFF;
    target->masking_on = true;
    clone_points().clone_source = document;
    BrushVariant brush = PlainBrush();
    brush.pen_type = PaintMethod::CloneOpacity;
    brush.clone_type = CloneType::NormalClone1;
    brush.radius = 6;
    current_variant() = brush;
    apply_chosen_variant(false);
    add_clone_point({100, 100});
    set_next_clone_destination({100, 130});
    std::vector<BrushSavePnt> points;
    for (int h = 130; h <= 400; h += 2)
        points.push_back(At(h, 100));
    Stroke(points);
    EXPECT_EQ(target->pixels->GetPixel(100, 380) & 0xFFFFFF, 0x2060A0u);
    clone_points() = {};
}

// The left half of the source is selected.
struct ClonedSelection : Painter {
    ClonedSelection()
    {
        const std::vector<uint32_t> unselected(300, 0xFF000000);
        for (int v = 0; v < 300; ++v)
            source->pixels->pb_put_alpha(v, 300, 300, unselected.data());
        clone_points().clone_source = source;
        BrushVariant brush = PlainBrush();
        brush.pen_type = PaintMethod::CloneOpacity;
        brush.clone_type = CloneType::NoOffsetClone0;
        brush.clone_flags = CloneFlags::CloneCopySourceSelection;
        current_variant() = brush;
        apply_chosen_variant(false);
    }
    ~ClonedSelection() override
    {
        clone_points() = {};
        release_cruiser(source);
    }

    canvas* const source = picture_of_places();
};

TEST_F(ClonedSelection, ComesToACanvasWithoutOne)
{
    Stroke({At(200, 150), At(400, 150)});
    EXPECT_TRUE(picture_has_selection(document));
    EXPECT_EQ(document->mask_bounds.right, 300);
    EXPECT_TRUE(point_in_selection(document, {150, 250}));
    EXPECT_FALSE(point_in_selection(document, {150, 350}));
    EXPECT_FALSE(point_in_selection(document, {50, 250})) << "not painted";
    expect_place(Pixel(350, 150), 350, 150);
    undo_last(false);
    EXPECT_FALSE(picture_has_selection(document));
    EXPECT_EQ(document->pixels->GetPixel(50, 50), 0xFFFFFFu);
    redo_last();
    EXPECT_TRUE(point_in_selection(document, {150, 250}));
    EXPECT_FALSE(point_in_selection(document, {50, 250}));
}

TEST_F(ClonedSelection, AddsToARectangleWhichIsNoneAnyMore)
{
    make_rectangle_selection(document, {20, 20, 60, 60}, SelectionMode::Replace);
    set_frisket_draw_mode(*document, 0);
    Stroke({At(200, 150), At(250, 150)});
    EXPECT_FALSE(document->selection_is_rect);
    EXPECT_TRUE(point_in_selection(document, {30, 30}));
    EXPECT_TRUE(point_in_selection(document, {150, 220}));
}

TEST_F(ClonedSelection, LeavesALayerClearWhereTheSourceIsNotSelected)
{
    const layer* const target = AddLayer();
    Stroke({At(200, 150), At(400, 150)});
    EXPECT_EQ(target->pixels->GetPixel(150, 350) >> 24, 0xFFu);
    for (int v = 130; v < 170; ++v) { // also at the soft edge no black of the clear pixels
        const uint32_t pixel = target->pixels->GetPixel(v, 240);
        if (pixel >> 24 < 0x80)
            expect_place(pixel, 240, v);
    }
    EXPECT_EQ(target->pixels->GetPixel(150, 240) >> 24, 0u);
}

INSTANTIATE_TEST_SUITE_P(
    Types, ClonedStroke,
    testing::Values(CloneCase{CloneType::NormalClone1, 1, 1}, CloneCase{CloneType::RotateScaleClone2, 2, 0.5},
                    CloneCase{CloneType::ScaleClone2, 2, 0.5}, CloneCase{CloneType::RotateClone2, 2, 1},
                    CloneCase{CloneType::RotateMirrorClone2, 2, 1},
                    CloneCase{CloneType::RotateScaleShearClone3, 3, 0.5}, CloneCase{CloneType::BilinearClone4, 4, 0.5},
                    CloneCase{CloneType::PerspectiveClone4, 4, 0.5}));

} // namespace
