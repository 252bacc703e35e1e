#include "tests/bristlon/small_host.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{

// Lines across the way of a rake, and the width of a flat brush, must not depend on how a mouse counts.
std::vector<BrushSavePnt> slope(bool whole_pixels)
{
    std::vector<BrushSavePnt> points;
    for (int x = 40; x <= 260; ++x) {
        const double y = 60 + 0.4 * (x - 40);
        points.push_back(SmallHost::At(x, whole_pixels ? std::round(y) : y));
    }
    return points;
}

BrushVariant rake()
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.stroke_type = StrokeType::Rake;
    brush.radius = 1.5f;
    brush.bristle_scale = 8;
    brush.contact_angle = 1.57f;
    brush.pressure_radius = true;
    brush.njitter = 8;
    return brush;
}

BrushVariant flat_brush(DabType type)
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.dab_type = type;
    brush.radius = 20;
    brush.min_radius_fraction = 0.1f;
    brush.feature_size = 1;
    brush.angle_animator = ExpressionSource::Angle;
    return brush;
}

int painted_pixels(SmallHost& host, const Rect& area)
{
    int count = 0;
    for (int v = area.top; v < area.bottom; ++v)
        for (int h = area.left; h < area.right; ++h)
            count += host.Pixel(h, v) != 0xFFFFFF;
    return count;
}

} // namespace

TEST(StrokeHeading, HoldsWideBrushesSteadyWhileAMouseCountsWholePixels)
{
    for (const BrushVariant& brush : {rake(), flat_brush(DabType::Flat)}) {
        std::vector<uint32_t> pictures[2];
        for (const bool whole_pixels : {false, true}) {
            SmallHost host(300, 220);
            host.Use(brush);
            host.Stroke(slope(whole_pixels));
            pictures[whole_pixels] = host.Pixels();
        }
        int painted = 0, different = 0;
        for (size_t i = 0; i < pictures[0].size(); ++i) {
            const int exact = pictures[0][i] & 0xFF, counted = pictures[1][i] & 0xFF;
            painted += exact < 128;
            different += std::abs(exact - counted) > 128;
        }
        EXPECT_GT(painted, 1000);
        EXPECT_LT(different, painted / 20) << int(brush.stroke_type);
    }
}

TEST(StrokeHeading, ARakeStartsWithItsLinesSideBySide)
{
    SmallHost host(300, 200);
    host.Use(rake());
    host.Stroke({SmallHost::At(100, 100), SmallHost::At(130, 100), SmallHost::At(160, 100)});
    int tracks = 0;
    for (int v = 1; v < 200; ++v)
        tracks += host.Pixel(106, v) != 0xFFFFFF && host.Pixel(106, v - 1) == 0xFFFFFF;
    EXPECT_EQ(tracks, 3);
}

TEST(StrokeHeading, ABrushThatIsDrawnBackDoesNotTurnOver)
{
    SmallHost host(300, 200);
    host.Use(flat_brush(DabType::PaletteKnife)); // whose blade lies on one side of the pen
    std::vector<BrushSavePnt> there_and_back;
    for (int i = 0; i <= 40; ++i)
        there_and_back.push_back(SmallHost::At(i <= 20 ? 50 + 10 * i : 450 - 10 * i, 100));
    host.Stroke(there_and_back);
    const int above = painted_pixels(host, {0, 0, 95, 300}), below = painted_pixels(host, {105, 0, 200, 300});
    EXPECT_GT(above + below, 1000);
    EXPECT_EQ(std::min(above, below), 0);
}

TEST(StrokeHeading, AShortStrokeLiesAcrossItsWayToo)
{
    for (const bool upright : {false, true}) {
        SmallHost host(200, 200);
        host.Use(flat_brush(DabType::Flat));
        host.Stroke({SmallHost::At(100, 100), SmallHost::At(100 + (upright ? 0 : 4), 100 + (upright ? 4 : 0))});
        const int across = painted_pixels(host, upright ? Rect{95, 110, 110, 130} : Rect{110, 95, 130, 110});
        const int along = painted_pixels(host, upright ? Rect{112, 95, 130, 110} : Rect{95, 112, 110, 130});
        EXPECT_GT(across, 20) << upright;
        EXPECT_EQ(along, 0) << upright;
    }
}
