#include <gtest/gtest.h>

#include "tavolin/document/canvas_grid.h"
#include "tests/tavolin/document/document_fixture.h"

namespace
{

struct CanvasGrid : DocumentTest {
    CanvasGrid()
    {
        current_grid() = {};
        current_grid().lines.spacing_x = 10;
        current_grid().lines.spacing_y = 20;
        if (!grid_is_shown())
            toggle_grid();
    }
    ~CanvasGrid() override
    {
        current_grid() = {};
        if (grid_is_shown())
            toggle_grid();
    }

    static constexpr uint32_t line = 0x8080FF;
};

} // namespace

TEST_F(CanvasGrid, LiesOverThePictureInEvenLines)
{
    ShownPixels view(*document);
    view.Show(0x10000);
    EXPECT_EQ(view.At(15, 20) & white, line);
    EXPECT_EQ(view.At(20, 15) & white, line);
    EXPECT_EQ(view.At(20, 20) & white, line);
    EXPECT_EQ(view.At(15, 10) & white, white);
    EXPECT_EQ(view.At(620, 15) & white, view.At(621, 15) & white); // beyond the picture

    current_grid().lines.kind = GridKind::Dots;
    view.Show(0x10000);
    EXPECT_EQ(view.At(20, 20) & white, line);
    EXPECT_EQ(view.At(15, 20) & white, white);
}

TEST_F(CanvasGrid, DrawsPointsToItsNearestLine)
{
    TNxPoint point = {int32_t(14.9 * 65536), int32_t(30.5 * 65536)};
    snap_point_to_grid(point);
    EXPECT_EQ(point, (TNxPoint{10 << 16, 40 << 16}));

    current_grid().lines.kind = GridKind::Vertical;
    point = {16 << 16, 33 << 16};
    snap_point_to_grid(point);
    EXPECT_EQ(point, (TNxPoint{20 << 16, 33 << 16}));

    toggle_grid();
    point = {16 << 16, 33 << 16};
    snap_point_to_grid(point);
    EXPECT_EQ(point, (TNxPoint{16 << 16, 33 << 16}));
}

TEST_F(CanvasGrid, IsTheUsualOneWhereNoneWasKept)
{
    current_grid().perspective = true;
    load_grid_settings(); // of another workspace
    EXPECT_EQ(current_grid().lines.spacing_x, GridSpec().spacing_x);
    EXPECT_FALSE(current_grid().perspective);
}

TEST_F(CanvasGrid, TakesTurnsWithThePerspectiveGrid)
{
    current_grid().perspective = true;
    toggle_grid();
    EXPECT_TRUE(grid_is_shown());
    EXPECT_FALSE(current_grid().perspective);
    toggle_grid();
    EXPECT_FALSE(grid_is_shown());
    toggle_grid();
}

TEST_F(CanvasGrid, RunsToItsVanishingPointInPerspective)
{
    current_grid().perspective = true;
    current_grid().perspective_grid = {100, 300, 300, 100};
    current_grid().perspective_grid.size = 50;
    ShownPixels view(*document);
    view.Show(0x10000);
    EXPECT_EQ(view.At(5, 100) & white, 0x8080FFu);   // horizon
    EXPECT_EQ(view.At(100, 275) & white, 0x8000FFu); // the near edge of the wall
    EXPECT_EQ(view.At(5, 20) & white, white);
}

TEST(GridSpec, RefusesSpacingsThatWouldNeverEnd)
{
    GridSpec grid;
    EXPECT_TRUE(grid.IsSound());
    for (const float spacing : {0.0f, -1.0f, 1e9f, NAN}) {
        grid.spacing_x = spacing;
        EXPECT_FALSE(grid.IsSound()) << spacing;
    }
}
