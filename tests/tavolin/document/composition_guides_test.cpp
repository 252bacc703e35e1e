#include "tavolin/document/compositing/guide_lines.h"
#include "tavolin/document/guide_changes.h"

#include "platform/toolbox/types.h"

#include <gtest/gtest.h>

#include <set>

namespace
{

std::vector<GuideLine> lines_of(const auto& draw, const auto& guide, const Rect& bounds)
{
    std::vector<GuideLine> lines;
    draw(guide, bounds, [&](const GuideLine& line) { lines.push_back(line); });
    return lines;
}

} // namespace

TEST(CompositionGuides, DivideAPictureEvenly)
{
    LayoutGridParam guide;
    EXPECT_TRUE(lines_of(draw_layout_grid, guide, {0, 0, 600, 900}).empty()) << "hidden";
    guide.shown = true;
    std::set<double> across, down;
    for (const GuideLine& line : lines_of(draw_layout_grid, guide, {0, 0, 600, 900}))
        (line.from_x == line.to_x ? across : down).insert(line.from_x == line.to_x ? line.from_x : line.from_y);
    EXPECT_EQ(across, (std::set<double>{0, 300, 600, 900}));
    EXPECT_EQ(down, (std::set<double>{0, 200, 400, 600}));

    guide.vertical_divisions = guide.horizontal_divisions = 0;
    EXPECT_TRUE(lines_of(draw_layout_grid, guide, {0, 0, 600, 900}).empty());
}

TEST(CompositionGuides, FitAGoldenRectangleIntoAPicture)
{
    GoldenGridParam guide;
    guide.shown = true;
    guide.levels = 0;
    guide.axis_shown = false;
    const std::vector<GuideLine> sides = lines_of(draw_divine_proportion, guide, {0, 0, 500, 1000});
    ASSERT_EQ(sides.size(), 4u);
    EXPECT_EQ(sides[0].from_x, 95);
    EXPECT_EQ(sides[0].to_x, 905);
    EXPECT_EQ(sides[2].to_y, 500);
    EXPECT_EQ(sides[0].colour, 0x0176BCu);

    guide.levels = 15;
    EXPECT_GT(lines_of(draw_divine_proportion, guide, {0, 0, 500, 1000}).size(), 500u) << "with its spiral";
}
