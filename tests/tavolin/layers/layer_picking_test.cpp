#include "tavolin/layers/layer_picking.h"

#include "tests/tavolin/document/document_fixture.h"

#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_commands.h"

namespace
{

constexpr TNxPoint at(int x, int y)
{
    return {x * 65536 + 0x8000, y * 65536 + 0x8000};
}

struct LayerPicking : DocumentTest {
    LayerPicking()
    {
        lower = add_layer({0, 0, 100, 100});
        upper = add_layer({50, 50, 150, 150});
        set_auto_select_layer(true);
    }
    ~LayerPicking() override { set_auto_select_layer(false); }

    cruiser* Picked(TNxPoint point) const { return layer_under_point(*document, point).layer; }

    layer* lower;
    layer* upper;
};

TEST_F(LayerPicking, TakesTheUppermostWithPixelsThere)
{
    EXPECT_EQ(Picked(at(60, 60)), upper);
    EXPECT_EQ(Picked(at(10, 10)), lower);
    EXPECT_EQ(Picked(at(300, 300)), nullptr);
    fill(*upper, {50, 50, 80, 80}, clear);
    EXPECT_EQ(Picked(at(60, 60)), lower);
    upper->masking_on = false;
    EXPECT_EQ(Picked(at(60, 60)), upper);
}

TEST_F(LayerPicking, PassesWhatCannotBeSeen)
{
    ASSERT_TRUE(create_layer_mask_channel(upper, upper->bounds, document->bounds, 0));
    EXPECT_EQ(Picked(at(60, 60)), lower);
    upper->layer_mask->mask_enabled = false;
    EXPECT_EQ(Picked(at(60, 60)), upper);
    upper->flags |= cruiser_flag::hidden;
    EXPECT_EQ(Picked(at(60, 60)), lower);
    lower->opacity = 0;
    EXPECT_EQ(Picked(at(60, 60)), nullptr);
}

TEST_F(LayerPicking, KeepsTheCurrentLayerWhenSwitchedOff)
{
    set_auto_select_layer(false);
    set_current_layer(document.get(), lower);
    EXPECT_EQ(Picked(at(140, 140)), lower);
}

// Else the list would not show what is dragged and deleted.
TEST_F(LayerPicking, TakesClosedGroupsAsOne)
{
    select_layer(document.get(), upper);
    ASSERT_TRUE(group_selected_layers());
    cruiser& group = *document->current_layer;
    EXPECT_EQ(Picked(at(60, 60)), &group);
    group.open = true;
    EXPECT_EQ(Picked(at(60, 60)), upper);
}

TEST_F(LayerPicking, UndoShowsTheLayerThatItLeadsBackTo)
{
    select_layer(document.get(), upper);
    ASSERT_TRUE(group_selected_layers());
    cruiser& group = *document->current_layer;
    open_group(*document, group, true);
    select_layer(document.get(), upper);
    move_selected_layers(*document, 30, -7);
    open_group(*document, group, false);
    select_layer(document.get(), &group);
    undo_last(false);
    EXPECT_EQ(document->current_layer, upper);
    EXPECT_TRUE(group.open);
}

TEST_F(LayerPicking, SelectsWhatARectangleTouches)
{
    select_layers_in_rect(document.get(), {at(0, 0), at(20, 20)}, false);
    EXPECT_TRUE(lower->selected);
    EXPECT_FALSE(upper->selected);
    EXPECT_EQ(document->current_layer, lower);
    select_layers_in_rect(document.get(), {at(0, 0), at(80, 80)}, true);
    EXPECT_FALSE(lower->selected);
    EXPECT_TRUE(upper->selected);
    fill(*upper, {50, 50, 100, 150}, clear); // strokes leave the bounds as wide as the picture
    tell_document_changed(*document);
    select_layers_in_rect(document.get(), {at(60, 60), at(80, 80)}, true);
    EXPECT_TRUE(lower->selected);
    EXPECT_TRUE(upper->selected);
}

TEST_F(LayerPicking, MovedLayersComeBackWithUndo)
{
    select_layers_in_rect(document.get(), {at(0, 0), at(80, 80)}, false);
    move_selected_layers(*document, 30, -7);
    EXPECT_EQ(upper->bounds.left, 80);
    EXPECT_EQ(lower->bounds.top, -7);
    undo_last(false);
    EXPECT_EQ(upper->bounds.left, 50);
    EXPECT_EQ(lower->bounds.top, 0);
}

} // namespace
