#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/selection_floating.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/resize_image.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"
#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include <functional>
#include <utility>

namespace
{

struct LayerExtents : DocumentTest {
    LayerExtents() { session_init(); }

    ShownPixels view{*document};
};

} // namespace

// Commands work within them: else they would do something else after each of these.
TEST_F(LayerExtents, StayWhateverIsChangedInThem)
{
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"an effect", [] { play_text("negative\n"); }},
        {"Clear", [] { clear_selection_contents(); }},
        {"Float",
         [this] {
             EXPECT_TRUE(float_selection_to_layer(document.get(), static_cast<layer*>(document->current_layer),
                                                  FloatOptions{}));
         }},
        {"Drop", [this] { EXPECT_TRUE(drop_layer(document.get(), nullptr, false)); }},
    };
    for (const Rect& extent : {document->Whole(), Rect{60, 100, 260, 400}}) {
        layer* const object = add_layer(extent, clear);
        fill(*object, {100, 150, 200, 300}, 0x0000FF);
        set_current_layer(document.get(), object);
        for (const auto& [name, change] : changes) {
            const int16_t left = std::string(name) == "Clear" ? 150 : 200;
            if (document->current_layer == object)
                make_rectangle_selection(document.get(), {100, left, 200, int16_t(left + 50)}, SelectionMode::Replace);
            change();
            EXPECT_EQ(object->bounds, extent) << name;
        }
        ASSERT_EQ(document->current_layer, object);
        make_rectangle_selection(document.get(), document->Whole(), SelectionMode::Replace);
        clear_selection_contents();
        EXPECT_EQ(object->bounds, extent) << "without any paint";
        ASSERT_TRUE(resize_document(*document, 0.5));
        EXPECT_EQ(object->bounds, (Rect{int16_t(extent.top / 2), int16_t(extent.left / 2), int16_t(extent.bottom / 2),
                                        int16_t(extent.right / 2)}));
        ASSERT_TRUE(resize_document(*document, 2));
    }
}

TEST_F(LayerExtents, StayWhereverLayersAreMoved)
{
    layer* const object = add_layer(document->Whole(), clear);
    fill(*object, {100, 150, 200, 300}, 0x0000FF);
    select_layer(document.get(), object);
    for (const int way : {-900, 900}) {
        move_selected_layers(*document, way, way);
        move_selected_layers(*document, -way, -way);
        EXPECT_EQ(object->bounds, document->Whole()) << way;
    }
}

TEST_F(LayerExtents, CoverThePictureAlsoWhenTheirPaintIsReshaped)
{
    layer* const painted = add_layer(document->Whole(), clear);
    fill(*painted, {100, 150, 200, 300}, 0x0000FF);
    fill(*painted, {100, 150, 120, 160}, 0xFF0000); // to be seen when it is mirrored
    set_current_layer(document.get(), painted);
    const layer* object = painted;
    for (void (*const change)() :
         {flip_horizontal, +[] { rotate_selected_layers(30); }, flip_canvas_vertical, +[] { rotate_canvas(90); }}) {
        change();
        const auto* const changed = static_cast<layer*>(static_cast<cruiser*>(document->members.next));
        EXPECT_NE(std::exchange(object, changed), changed);
        EXPECT_EQ(changed->bounds, document->bounds);
    }
}

// As an empty layer is that was moved and mirrored with others.
TEST_F(LayerExtents, AreNothingWithoutPaintFarFromThePicture)
{
    layer* const empty = add_layer(document->Whole(), clear);
    offset_layer(document.get(), empty, -30000, -30000);
    layer_content_bounds(empty, false);
    ASSERT_TRUE(resize_document(*document, 0.5));
    EXPECT_TRUE(is_empty_rect(empty->bounds));
}

// Strokes over the edge of a pattern cover all that a layer has: it is stored, and opened again.
TEST_F(LayerExtents, StayTheSameInPatternsThatAreOpenedAgain)
{
    document->wrap_on = true;
    const layer& painted = *add_layer(document->Whole(), clear);
    const Rect covered = moved_rect(painted.Whole(), painted.origin_h, painted.origin_v);
    const layer& opened = *add_layer(covered);
    EXPECT_EQ(opened.width, painted.width);
    EXPECT_EQ(opened.height, painted.height);
}

TEST_F(LayerExtents, CoverALargerCanvas)
{
    layer* const painted = add_layer(document->Whole(), clear);
    fill(*painted, {100, 150, 200, 300}, 0x0000FF);
    const std::pair<const layer*, Rect> layers[] = {{painted, {0, 0, 1500, 2700}},
                                                    {add_layer(document->Whole(), clear), {0, 0, 1500, 2700}},
                                                    {add_layer({60, 100, 260, 400}), {100, 170, 300, 470}}};
    ASSERT_TRUE(set_canvas_area(document.get(), {-40, -70, 1460, 2630}));
    for (int times = 0; times < 2; ++times) {
        for (const auto& [object, extent] : layers)
            EXPECT_EQ(object->bounds, extent);
        undo_last(false);
        EXPECT_EQ(painted->bounds, document->Whole());
        redo_last();
    }
}

TEST_F(LayerExtents, EndWithACroppedPictureWhereNothingIsPainted)
{
    layer* const painted = add_layer(document->Whole(), clear);
    fill(*painted, {100, 150, 200, 300}, 0x0000FF);
    layer* const empty = add_layer(document->Whole(), clear);
    layer* const masked = add_layer(document->Whole(), clear);
    create_layer_mask_covering(masked, document->Whole(), 255);
    const Rect whole = document->Whole();
    ASSERT_TRUE(set_canvas_area(document.get(), {50, 80, 350, 480}));
    for (const layer* const object : {painted, empty, masked})
        EXPECT_EQ(object->bounds, document->Whole());
    undo_last(false);
    for (const layer* const object : {painted, empty, masked})
        EXPECT_EQ(object->bounds, whole);
}
