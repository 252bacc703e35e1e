#include "tavolin/document/selection.h"

#include "tests/tavolin/document/document_fixture.h"

#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/marquee_bitmap.h"
#include "tavolin/selection/selection_shapes.h"

namespace
{

struct Selections : DocumentTest {
    Selections() { fill(*document, {0, 0, 400, 600}, protected_pixel); }

    // Marks pixels of a row as selected by that much: 0 fully.
    void select(int row, int column, std::vector<uint8_t> values)
    {
        std::vector<uint32_t> pixels;
        for (const uint8_t value : values)
            pixels.push_back(value << 24);
        document->pixels->pb_put_alpha(row, column, int(values.size()), pixels.data());
    }

    std::vector<MarqueeSegment> Outline() const
    {
        std::vector<MarqueeSegment> all;
        for (const auto& part : document->marquee->outline)
            all.insert(all.end(), part.begin(), part.end());
        return all;
    }

    static constexpr uint32_t protected_pixel = 0xFFFFFFFF;
    ShownPixels view{*document};
};

TEST_F(Selections, ASinglePixelIsOutlinedByEightHalfEdges)
{
    select(10, 20, {0});
    recompute_selection_marquee(*document, nullptr);
    EXPECT_EQ(document->mask_bounds, (Rect{10, 20, 11, 21}));
    EXPECT_TRUE(document->selection_is_mask);
    int length = 0;
    for (const MarqueeSegment& segment : Outline())
        length += std::abs(segment.end.h - segment.start.h) + std::abs(segment.end.v - segment.start.v);
    EXPECT_EQ(length, 8);
}

TEST_F(Selections, LongHorizontalEdgesAreOneSegment)
{
    select(10, 100, std::vector<uint8_t>(200));
    recompute_selection_marquee(*document, nullptr);
    EXPECT_LE(Outline().size(), 8u);
}

TEST_F(Selections, OutlinesReachBothEndsInTurnedViews)
{
    constexpr Point from = {16, 16};
    for (const Point to : {Point{16, 20}, {16, 12}, {20, 16}, {12, 16}, {13, 11}}) {
        OutlineBits bits({0, 0, 32, 32});
        bits.Line(from, to);
        for (const Point end : {from, to})
            EXPECT_TRUE(bits.Row(end.v)[end.h / 8] & 0x80 >> end.h % 8) << to.v << " " << to.h;
    }
}

TEST_F(Selections, WeaklySelectedPixelsHaveBoundsButNoOutline)
{
    select(10, 20, {200, 254});
    recompute_selection_marquee(*document, nullptr);
    EXPECT_EQ(document->mask_bounds, (Rect{10, 20, 11, 22}));
    EXPECT_TRUE(Outline().empty());
}

TEST_F(Selections, TracingAPartNeverShrinksTheBounds)
{
    select(10, 20, {0});
    recompute_selection_marquee(*document, nullptr);
    const Rect changed = {100, 100, 110, 110};
    recompute_selection_marquee(*document, &changed);
    EXPECT_EQ(document->mask_bounds, (Rect{10, 20, 110, 110}));
}

TEST_F(Selections, BoundsOutsideACroppedPictureHaveNoOutline)
{
    const Rect outside = {500, 700, 510, 710};
    recompute_selection_marquee(*document, &outside);
    EXPECT_TRUE(Outline().empty());
}

TEST_F(Selections, PointsCountAsInsideFromHalfOn)
{
    select(10, 20, {127, 128});
    recompute_selection_marquee(*document, nullptr);
    EXPECT_FALSE(point_in_selection(document.get(), {10, 20}));
    document->selection_active = true;
    EXPECT_TRUE(point_in_selection(document.get(), {10, 20}));
    EXPECT_FALSE(point_in_selection(document.get(), {10, 21}));
}

TEST_F(Selections, ARemovedOneComesBack)
{
    select(10, 20, {0, 77, 30});
    recompute_selection_marquee(*document, nullptr);
    const std::unique_ptr<saved_selection> saved = capture_selection(document.get(), false);
    select(10, 20, {255, 255, 255});
    document->mask_bounds = {};
    restore_selection(*saved);
    EXPECT_EQ(document->pixels->GetPixel(10, 21) >> 24, 77u);
    EXPECT_EQ(document->mask_bounds, (Rect{10, 20, 11, 23}));
}

TEST_F(Selections, AreRectanglesWhenTheyFillOne)
{
    bool is_rectangle = false;
    select_shape(document.get(), Path().Rectangle({10, 20, 30, 40}), SelectionMode::Replace);
    ASSERT_TRUE(picture_has_selection(document.get(), &is_rectangle));
    EXPECT_TRUE(is_rectangle);
    EXPECT_EQ(document->op_rect.bottom, 60);
    select_shape(document.get(), Path().Rectangle({100, 20, 30, 40}), SelectionMode::Add);
    ASSERT_TRUE(picture_has_selection(document.get(), &is_rectangle));
    EXPECT_FALSE(is_rectangle);
    select_shape(document.get(), Path().Ellipse({10, 20, 30, 40}), SelectionMode::Replace);
    ASSERT_TRUE(picture_has_selection(document.get(), &is_rectangle));
    EXPECT_FALSE(is_rectangle);
}

} // namespace
