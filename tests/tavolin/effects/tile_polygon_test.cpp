#include "tavolin/effects/mosaic/tile_polygon.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace
{

constexpr int32_t one = 65536;

TilePolygon polygon(std::initializer_list<std::pair<double, double>> corners)
{
    TilePoints points;
    for (const auto& [x, y] : corners)
        points.push_back({int32_t(x * one), int32_t(y * one)});
    return TilePolygon(std::move(points));
}

TilePolygon square(double left, double top, double right, double bottom)
{
    return polygon({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
}

double total_area(const std::vector<TilePolygon>& pieces)
{
    double area = 0;
    for (const TilePolygon& piece : pieces)
        area += piece.Area();
    return area;
}

} // namespace

TEST(TilePolygon, GrowsWithPointedCornersAndCutsOffVerySharpOnes)
{
    const auto grown = tile_polygon_outline(square(10, 10, 20, 20), 2 * one);
    ASSERT_TRUE(grown);
    EXPECT_EQ(grown->Bounds(), TNxRect(8 * one, 8 * one, 22 * one, 22 * one));
    EXPECT_EQ(grown->Points().size(), 4u);
    const auto wedge = tile_polygon_outline(polygon({{0, 0}, {40, 2}, {0, 4}}), 2 * one);
    ASSERT_TRUE(wedge);
    EXPECT_EQ(wedge->Points().size(), 6u);
    EXPECT_LT(wedge->Bounds().right, 43 * one);
    EXPECT_FALSE(tile_polygon_outline(polygon({{0, 0}, {0.001, 0}, {5, 5}}), one));
}

TEST(TilePolygon, ShrinksUntilNothingIsLeft)
{
    const TilePolygon house = polygon({{0, 0}, {20, 0}, {20, 20}, {10, 21}, {0, 20}});
    const auto shrunk = tile_polygon_inset(house, 3 * one);
    ASSERT_TRUE(shrunk);
    EXPECT_EQ(shrunk->Bounds().left, 3 * one);
    EXPECT_TRUE(std::ranges::all_of(shrunk->Points(), [&](TNxPoint corner) { return house.Contains(corner); }));
    EXPECT_FALSE(tile_polygon_inset(square(0, 0, 40, 2), 2 * one));
    EXPECT_FALSE(tile_polygon_inset(house, 30 * one));
}

TEST(TilePolygon, LosesWhatAnotherOneCovers)
{
    const TilePolygon tile = square(0, 0, 10, 10);
    const struct {
        TilePolygon without;
        size_t pieces;
        double area;
    } cases[] = {{square(20, 0, 30, 10), 1, 100}, {square(-1, -1, 11, 11), 0, 0},
                 {square(4, -5, 6, 15), 2, 80},   {square(5, 0, 10, 10), 1, 50},
                 {square(10, 0, 20, 10), 1, 100}, {square(0, 0, 10, 10), 0, 0},
                 {square(5, 5, 15, 15), 1, 75},   {square(0, 2, 3, 8), 1, 82},
                 {square(3, 3, 7, 7), 1, 100},    {polygon({{5, 0}, {10, 5}, {5, 10}, {0, 5}}), 4, 50}};
    for (const auto& [without, pieces, area] : cases) {
        const std::vector<TilePolygon> left = tile_polygon_subtract(tile, without);
        EXPECT_EQ(left.size(), pieces) << without.Bounds().left / one << ' ' << without.Bounds().top / one;
        EXPECT_NEAR(total_area(left), area, 0.01);
    }
}

TEST(TilePolygon, LosesTheSameWhicheverWayTheyLie)
{
    std::mt19937 random(7);
    std::uniform_int_distribution<int> place(0, 12); // often on the sides and corners of others
    const auto triangle = [&] {
        const auto corner = [&] { return std::pair<double, double>(place(random), place(random)); };
        return polygon({corner(), corner(), corner()});
    };
    for (int i = 0; i < 3000; ++i) {
        const TilePolygon a = triangle(), b = triangle();
        if (a.Area() < 1 || b.Area() < 1)
            continue;
        const double a_without = total_area(tile_polygon_subtract(a, b)),
                     b_without = total_area(tile_polygon_subtract(b, a));
        if (a_without == 0 || b_without == 0)
            continue; // one lies inside the other
        EXPECT_NEAR(a.Area() - a_without, b.Area() - b_without, 0.05) << i;
    }
}

TEST(RecordPool, BringsABlockBackToOneGap)
{
    RecordPool pool(1000, 10);
    std::vector<void*> records;
    for (int i = 0; i < 9; ++i)
        records.push_back(pool.Alloc(64));
    EXPECT_EQ(pool.BlockCount(), 1u);
    std::ranges::shuffle(records, std::mt19937(3));
    for (void* const record : records)
        pool.Free(record);
    EXPECT_NE(pool.Alloc(900), nullptr);
    EXPECT_EQ(pool.BlockCount(), 1u);
    EXPECT_NE(pool.Alloc(900), nullptr);
    EXPECT_EQ(pool.BlockCount(), 2u);
    EXPECT_EQ(pool.Alloc(1000), nullptr);
    EXPECT_EQ(pool.Alloc(SIZE_MAX - 3), nullptr);
}
