#include <gtest/gtest.h>

#include "tavolin/shapes/outline_filler.h"
#include "tavolin/shapes/scan_converter.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include <utility>

namespace
{

using Points = std::vector<std::pair<double, double>>;

struct ScanConverterTest : testing::Test {
    static constexpr int width = 64, height = 48;

    void Add(const Points& outline)
    {
        for (size_t i = 0; i < outline.size(); ++i) {
            const auto [x0, y0] = outline[i];
            const auto [x1, y1] = outline[(i + 1) % outline.size()];
            converter.AddEdge(float(x0), float(y0), float(x1), float(y1));
        }
    }

    void AddRect(double left, double top, double right, double bottom)
    {
        Add({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
    }

    void Render()
    {
        coverage.assign(width * height, 0);
        rows.clear();
        converter.RenderSpans([this](int row, int left, std::span<const int32_t> run) {
            rows.push_back(row);
            ASSERT_LE(left + int(run.size()), width);
            std::ranges::copy(run, coverage.begin() + row * width + left);
        });
    }

    int At(int column, int row) const { return coverage[size_t(row * width + column)]; }
    double Area() const
    {
        double sum = 0;
        for (const int32_t part : coverage)
            sum += part;
        return sum / 65536;
    }

    CScanConverter converter;
    std::vector<int32_t> coverage;
    std::vector<int> rows;
};

} // namespace

TEST_F(ScanConverterTest, CoversPartsOfPixelsAtTheSidesOfARectangle)
{
    ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height));
    AddRect(2.25, 3, 6, 5.5);
    Render();
    EXPECT_EQ(rows, (std::vector{3, 4, 5}));
    EXPECT_EQ(At(1, 3), 0);
    EXPECT_EQ(At(2, 3), 49152);
    EXPECT_EQ(At(3, 4), 65536);
    EXPECT_EQ(At(5, 5), 32768);
    EXPECT_EQ(At(6, 4), 0);
}

TEST_F(ScanConverterTest, MeasuresTheAreaOfPolygonsExactly)
{
    for (const int corners : {3, 5, 17, 400}) {
        const double radius = 19.3, x = 31.7, y = 23.4;
        Points outline;
        for (int i = 0; i < corners; ++i) {
            const double angle = 2 * std::numbers::pi * i / corners + 0.1;
            outline.emplace_back(x + radius * std::cos(angle), y + radius * std::sin(angle));
        }
        ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height));
        Add(outline);
        Render();
        const double area = corners * radius * radius * std::sin(2 * std::numbers::pi / corners) / 2;
        EXPECT_NEAR(Area(), area, 0.01) << corners;
        EXPECT_EQ(At(31, 23), 65536) << corners;
        for (const int32_t part : coverage) {
            EXPECT_GE(part, -8);
            EXPECT_LE(part, 65536 + 8);
        }
    }
}

TEST_F(ScanConverterTest, SplitsTheAreaUnderASlantBetweenPixels)
{
    ASSERT_TRUE(converter.BeginScan(FillRule::EvenOdd, width, height));
    Add({{0, 0}, {4, 1}, {0, 1}}); // rises by a quarter of a pixel in each column
    Render();
    for (int column = 0; column < 4; ++column)
        EXPECT_EQ(At(column, 0), 65536 - 8192 - 16384 * column);
}

TEST_F(ScanConverterTest, FillsOverlapsByTheRule)
{
    for (const FillRule rule : {FillRule::NonZero, FillRule::EvenOdd}) {
        ASSERT_TRUE(converter.BeginScan(rule, width, height));
        AddRect(0, 0, 20, 20);
        AddRect(10, 10, 30, 30);
        Render();
        EXPECT_EQ(At(5, 5), 65536);
        EXPECT_EQ(At(25, 25), 65536);
        EXPECT_EQ(At(15, 15), rule == FillRule::NonZero ? 65536 : 0);
    }
}

TEST_F(ScanConverterTest, LeavesNoSeamsWhereOutlinesOverlap)
{
    ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height));
    AddRect(2, 2, 20, 20.5);
    AddRect(5, 10.25, 15, 30);
    Add({{4.5, 8.2}, {18, 12.7}, {6.1, 17.9}});
    Render();
    for (int row = 2; row < 20; ++row)
        for (int column = 2; column < 20; ++column)
            EXPECT_EQ(At(column, row), 65536) << column << ' ' << row;
}

TEST_F(ScanConverterTest, StaysCloseWhereManyEdgesShareARow)
{
    ASSERT_TRUE(converter.BeginScan(FillRule::EvenOdd, width, height));
    const int teeth = 300;
    double area = 0;
    for (int i = 0; i < teeth; ++i) {
        const double left = 1 + i * 0.2, top = 4 + (i * 37 % 100) / 100.0, bottom = 6.5;
        AddRect(left, top, left + 0.1, bottom);
        area += 0.1 * (bottom - top);
    }
    Render();
    EXPECT_NEAR(Area(), area, 0.05);
}

TEST_F(ScanConverterTest, CutsOffWhatLiesOutside)
{
    ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height));
    EXPECT_FALSE(converter.AddEdge(0, -5, 9, -1));
    EXPECT_FALSE(converter.AddEdge(0, height, 9, height + 4));
    Add({{-30000, -20000}, {30000, -20000}, {30000, 20000}, {-30000, 20000}});
    Render();
    EXPECT_DOUBLE_EQ(Area(), width * height);

    // Half of the picture, cut by a line that comes from far away.
    ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height));
    Add({{-16000, -16000}, {16000, 16000}, {-16000, 16000}});
    Render();
    EXPECT_NEAR(Area(), height * height / 2.0, 0.5);
    EXPECT_NEAR(At(47, 47), 32768, 64);
}

TEST_F(ScanConverterTest, DropsTheLastOfAnOddNumberOfCrossings)
{
    ASSERT_TRUE(converter.BeginScan(FillRule::EvenOdd, width, height));
    AddRect(2, 0, 4, 2);
    converter.AddEdge(9, 0, 9, 2);
    Render();
    EXPECT_EQ(At(3, 1), 65536);
    EXPECT_DOUBLE_EQ(Area(), 4);
}

TEST_F(ScanConverterTest, StartsEachJobClean)
{
    ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height));
    AddRect(0, 0, 9, 9);
    ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height)); // never rendered
    AddRect(20, 20, 21, 21);
    Render();
    EXPECT_DOUBLE_EQ(Area(), 1);

    ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height));
    converter.AddEdge(0, 0, 0, 9);
    EXPECT_FALSE(converter.RenderSpans([](int, int, std::span<const int32_t>) { FAIL(); }));
    EXPECT_FALSE(converter.BeginScan(FillRule::NonZero, 0, height));
}

TEST_F(ScanConverterTest, ForgetsShapesThatEndAtTheUpperBorder)
{
    for (const double top : {-5.0, 0.0}) {
        ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height));
        AddRect(2, top, 6, top + 5);
        Render();
    }
    EXPECT_EQ(Area(), 20);
}

TEST_F(ScanConverterTest, CoversTheSameWhateverElseIsInTheRows)
{
    const Points figure = {{2.3, 1.7}, {27.1, 9.4}, {19.6, 40.2}, {11.9, 23.3}, {4.8, 31.1}};
    ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height));
    Add(figure);
    Render();
    const std::vector<int32_t> alone = coverage;
    ASSERT_TRUE(converter.BeginScan(FillRule::NonZero, width, height));
    Add(figure);
    for (int i = 0; i < 90; ++i)
        AddRect(40 + i % 20, i * 0.47, 40.5 + i % 20, i * 0.47 + 0.31);
    Render();
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < 30; ++column)
            EXPECT_EQ(At(column, row), alone[size_t(row * width + column)]) << column << ' ' << row;
}

// Windows draw large parts of a picture, files row after row.
TEST(OutlineFiller, CoversTheSameWhereverItsAreaBegins)
{
    constexpr int side = 60;
    const auto at = [](double x, double y) { return TNxPoint{Fixed(x * 65536), Fixed(y * 65536)}; };
    const CurveSegment curves[] = {{at(3.1, 20.3), at(7.7, -9.2), at(50.9, -4.4), at(55.3, 28.7)},
                                   {at(55.3, 28.7), at(61.2, 63.3), at(1.9, 70.1), at(3.1, 20.3)}};
    const auto coverage_in = [&](const Rect& area) {
        std::vector<int32_t> covered(side * side);
        OutlineFiller filler(FillRule::NonZero, {}, area);
        for (const CurveSegment& curve : curves)
            filler.Add(curve);
        filler.Fill([&](int row, int left, std::span<const int32_t> run) {
            std::ranges::copy(run, covered.begin() + (area.top + row) * side + area.left + left);
        });
        return covered;
    };
    const std::vector<int32_t> whole = coverage_in({0, 0, side, side});
    for (int16_t v = 0; v < side; ++v) {
        const std::vector<int32_t> row = coverage_in({v, 9, int16_t(v + 1), 57});
        for (int h = 9; h < 57; ++h)
            EXPECT_EQ(row[size_t(v * side + h)], whole[size_t(v * side + h)]) << h << ' ' << v;
    }
}

// Lines that cross each other, drawn tile by tile.
TEST(OutlineFiller, CoversTheSameInAnyPart)
{
    constexpr int side = 60, part = 20;
    std::mt19937 random(7);
    std::vector<TNxPoint> figure(30);
    for (TNxPoint& point : figure)
        point = {Fixed(random() % (side << 16)), Fixed(random() % (side << 16))};
    const auto coverage_in = [&](const Rect& area, std::vector<int32_t>& covered) {
        OutlineFiller filler(FillRule::EvenOdd, {}, area);
        for (size_t i = 0; i < figure.size(); ++i)
            filler.AddLine(figure[i], figure[(i + 1) % figure.size()]);
        filler.Fill([&](int row, int left, std::span<const int32_t> run) {
            std::ranges::copy(run, covered.begin() + (area.top + row) * side + area.left + left);
        });
    };
    std::vector<int32_t> whole(side * side), parts(side * side);
    coverage_in({0, 0, side, side}, whole);
    for (int16_t v = 0; v < side; v += part)
        for (int16_t h = 0; h < side; h += part)
            coverage_in({v, h, int16_t(v + part), int16_t(h + part)}, parts);
    constexpr int grey_level = 256;
    for (size_t i = 0; i < whole.size(); ++i)
        EXPECT_NEAR(parts[i], whole[i], grey_level / 4) << i % side << ' ' << i / side;
}
