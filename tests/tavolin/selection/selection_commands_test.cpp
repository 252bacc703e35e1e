#include "tavolin/selection/selection_commands.h"

#include "tests/tavolin/document/document_fixture.h"

#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/selection.h"
#include "tavolin/masks/mask_commands.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/feathering.h"
#include "tavolin/selection/selection_moves.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/transforms/canvas_size.h"
#include "tavolin/transforms/resize_image.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/undo/undo_commands.h"

#include <functional>

namespace
{

struct SelectionCommands : DocumentTest {
    uint32_t MaskAt(int row, int column) const { return document->pixels->GetPixel(row, column) >> 24; }

    ShownPixels view{*document};
};

TEST_F(SelectionCommands, LeaveTheDocumentInFrontAloneWhenTheySelectInAnother)
{
    const OwnedCruiser<canvas> other(new_document(100, 100, "", white, false));
    select_shape(other.get(), Path().Ellipse({10, 10, 50, 50}), SelectionMode::Replace);
    EXPECT_TRUE(point_in_selection(other.get(), {35, 35}));
    EXPECT_FALSE(point_in_selection(other.get(), {90, 90}));
    EXPECT_FALSE(picture_has_selection(document.get()));
    EXPECT_FALSE(document->path_mode);
}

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
    invert_selection(*document);
    EXPECT_EQ(MaskAt(30, 60), 255u);
    EXPECT_EQ(MaskAt(300, 60), 0u);
    invert_selection(*document);
    EXPECT_EQ(MaskAt(12, 50), edge);
    EXPECT_EQ(document->mask_bounds, (Rect{10, 20, 60, 120}));
}

TEST_F(SelectionCommands, AMovedSelectionTakesItsOutlineAlong)
{
    select_shape(document.get(), Path().Ellipse({20, 10, 100, 50}), SelectionMode::Replace);
    constexpr int moves[] = {35, -90}; // the second time a part is cut off
    for (const int dh : moves) {
        ASSERT_TRUE(translate_selection(document.get(), dh, 7));
        const std::vector<std::vector<MarqueeSegment>> outline = document->marquee->outline;
        const Rect bounds = document->mask_bounds;
        recompute_selection_marquee(*document, nullptr);
        EXPECT_EQ(document->mask_bounds, bounds);
        EXPECT_TRUE(outline == document->marquee->outline);
    }
}

TEST_F(SelectionCommands, UndoBringsEveryMaskBackAndLeavesThePaint)
{
    const auto pixels = [this] {
        std::vector<uint32_t> all;
        for (int v = 0; v < document->height; ++v)
            for (int h = 0; h < document->width; ++h)
                all.push_back(document->pixels->GetPixel(v, h));
        return all;
    };
    fill(*document, {30, 30, 200, 300}, 0x00123456);
    std::vector<std::vector<uint32_t>> states = {pixels()};
    const auto step = [&](const std::function<void()>& change) {
        change();
        states.push_back(pixels());
    };
    step([this] { select_shape(document.get(), Path().Ellipse({20, 10, 100, 50}), SelectionMode::Replace); });
    step([this] { feather_selection(document.get(), 9 * 65536); });
    step([this] { select_shape(document.get(), Path().Rectangle({300, 90, 60, 99}), SelectionMode::Add); });
    step([this] { invert_selection(*document); });
    step(deselect);
    for (size_t i = states.size() - 1; i-- > 0;) {
        undo_last(false);
        EXPECT_EQ(pixels(), states[i]) << i;
    }
    for (size_t i = 1; i < states.size(); ++i) {
        redo_last();
        EXPECT_EQ(pixels(), states[i]) << i;
    }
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

    const size_t steps = document->history.undo.size();
    reselect();
    EXPECT_EQ(document->history.undo.size(), steps) << "it stands already";
}

TEST_F(SelectionCommands, AnEndedSelectionReturnsBeforeAnOlderOne)
{
    select_shape(document.get(), Path().Rectangle({200, 200, 10, 10}), SelectionMode::Replace);
    deselect();
    select_shape(document.get(), Path().Ellipse({20, 10, 100, 50}), SelectionMode::Replace);
    const uint32_t edge = MaskAt(12, 50);
    clear_selection(document.get());
    EXPECT_TRUE(selection_can_return(*document));
    reselect();
    EXPECT_TRUE(picture_has_selection(document.get()));
    EXPECT_EQ(document->mask_bounds, (Rect{10, 20, 60, 120}));
    EXPECT_EQ(MaskAt(12, 50), edge);
}

TEST_F(SelectionCommands, ASelectionThatAClickEndedReturnsAfterAnotherOne)
{
    const Rect given_up = {10, 20, 60, 120};
    make_rectangle_selection(document.get(), {200, 200, 210, 210}, SelectionMode::Replace);
    deselect();
    make_rectangle_selection(document.get(), given_up, SelectionMode::Replace);
    select_nothing(document.get());
    EXPECT_TRUE(list_is_empty(&document->friskets)) << "files would keep them";
    make_rectangle_selection(document.get(), {300, 300, 310, 310}, SelectionMode::Replace);
    reselect();
    EXPECT_EQ(document->op_rect, given_up);
}

TEST_F(SelectionCommands, ARemovedSelectionTurnsWithTheCanvas)
{
    select_shape(document.get(), Path().Rectangle({500, 10, 100, 50}), SelectionMode::Replace);
    deselect();
    rotate_canvas(90); // against the clock: 600 rows of 400 pixels
    reselect();
    EXPECT_EQ(document->mask_bounds, (Rect{0, 10, 100, 60}));
    EXPECT_EQ(MaskAt(50, 30), 0u);
    undo_last(false);
    undo_last(false);
    reselect();
    EXPECT_EQ(document->mask_bounds, (Rect{10, 500, 60, 600}));

    deselect();
    resize_document(*document, 0.5);
    reselect();
    EXPECT_EQ(document->mask_bounds, (Rect{5, 250, 30, 300}));

    deselect();
    set_canvas_area(document.get(), {0, 0, 200, 150});
    EXPECT_FALSE(selection_can_return(*document));
}

TEST_F(SelectionCommands, ASelectionReturnsWhenNothingWasLeftOfIt)
{
    const std::function<void()> changes[] = {
        [this] {
            make_rectangle_selection(document.get(), {0, 0, 300, 300}, SelectionMode::Subtract);
        },
        [this] {
            make_rectangle_selection(document.get(), {200, 200, 300, 300}, SelectionMode::Intersect);
        },
        clear_current_mask};
    for (const auto& change : changes) {
        select_shape(document.get(), Path().Ellipse({20, 10, 100, 50}), SelectionMode::Replace);
        change();
        EXPECT_FALSE(picture_has_selection(document.get()));
        reselect();
        EXPECT_EQ(document->mask_bounds, (Rect{10, 20, 60, 120}));
        document->removed_selection.reset();
    }
}

TEST_F(SelectionCommands, IntersectKeepsOnlyWhatWasCovered)
{
    select_shape(document.get(), Path().Rectangle({20, 10, 100, 50}), SelectionMode::Replace);
    const auto all = [](int, int, int count, uint8_t* to) { std::fill_n(to, count, uint8_t(255)); };
    select_covered(document.get(), {0, 0, 20, 40}, all, SelectionMode::Intersect);
    EXPECT_EQ(document->mask_bounds, (Rect{10, 20, 20, 40}));
    select_covered(document.get(), {}, all, SelectionMode::Intersect);
    EXPECT_FALSE(picture_has_selection(document.get()));
}

// Fills go by it.
TEST_F(SelectionCommands, ARectangleIsTheSameWhenAClearedCanvasComesBack)
{
    select_shape(document.get(), Path().Rectangle({20, 10, 100, 50}), SelectionMode::Replace);
    ASSERT_TRUE(clear_document(*document));
    ASSERT_FALSE(picture_has_selection(document.get()));
    undo_last(false);
    EXPECT_TRUE(picture_has_selection(document.get()));
    EXPECT_EQ(document->op_rect, (Rect{10, 20, 60, 120}));
}

} // namespace
