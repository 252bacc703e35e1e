#include "tavolin/selection/selection_commands.h"

#include "tests/tavolin/document/document_fixture.h"

#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/selection/selection.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"

namespace
{

struct SelectionCommands : DocumentTest {
    uint32_t MaskAt(int row, int column) const { return document->pixels->GetPixel(row, column) >> 24; }

    ShownPixels view{*document};
};

TEST_F(SelectionCommands, ARectangleIsKnownAsOne)
{
    bool is_rect = false;
    select_shape(document.get(), Path().Rectangle({20, 10, 100, 50}), SelectionMode::Replace);
    EXPECT_TRUE(picture_has_selection(document.get(), &is_rect) && is_rect);
    EXPECT_EQ(document->op_rect, (Rect{10, 20, 60, 120}));

    select_shape(document.get(), Path().Rectangle({200, 10, 10, 10}), SelectionMode::Add);
    EXPECT_TRUE(picture_has_selection(document.get(), &is_rect) && !is_rect);
    select_shape(document.get(), Path().Ellipse({20, 10, 100, 50}), SelectionMode::Replace);
    EXPECT_TRUE(picture_has_selection(document.get(), &is_rect) && !is_rect);
}

TEST_F(SelectionCommands, InvertingTwiceChangesNothing)
{
    select_shape(document.get(), Path().Ellipse({20, 10, 100, 50}), SelectionMode::Replace);
    const uint32_t edge = MaskAt(12, 50);
    invert_selection();
    EXPECT_EQ(MaskAt(30, 60), 255u);
    EXPECT_EQ(MaskAt(300, 60), 0u);
    invert_selection();
    EXPECT_EQ(MaskAt(12, 50), edge);
    EXPECT_EQ(document->mask_bounds, (Rect{10, 20, 60, 120}));
}

TEST_F(SelectionCommands, ARemovedSelectionReturnsAlone)
{
    select_shape(document.get(), Path().Rectangle({20, 10, 100, 50}), SelectionMode::Replace);
    deselect();
    EXPECT_FALSE(picture_has_selection(document.get()));
    undo_last(false);
    EXPECT_TRUE(picture_has_selection(document.get()));
    redo_last();
    EXPECT_FALSE(picture_has_selection(document.get()));

    select_shape(document.get(), Path().Rectangle({200, 200, 10, 10}), SelectionMode::Replace);
    reselect();
    EXPECT_TRUE(picture_has_selection(document.get()));
    EXPECT_EQ(document->op_rect, (Rect{10, 20, 60, 120}));
    EXPECT_EQ(MaskAt(205, 205), 255u);
}

} // namespace
