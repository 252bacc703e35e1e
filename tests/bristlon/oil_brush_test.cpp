#include "bristlon/dynamic/oil/oil_quad.h"
#include "bristlon/engine/state.h"
#include "tests/bristlon/test_strokes.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <utility>

TEST(OilBrush, CarriesItsPaintIntoTheNextStrokeWhenItIsDirty)
{
    SmallHost host(400, 200);
    BrushVariant brush = brush_of(DabType::DigitalOilTool, 12);
    brush.oil_load = 1;
    brush.oil_wetness = brush.oil_blend = 0.6f;
    brush.oil_dirty_mode = true;
    host.Use(brush);
    host.SetColor(0x0000FF);
    SmallHost::Fill(host.Document().pixels, {0, 0, 100, 400}, 0xFF0000);
    const auto red_at_start = [&] {
        host.Stroke(line(40, 150, 120, 150, 5));
        return host.Pixel(70, 150) >> 16 & 0xFF;
    };
    host.Stroke(line(30, 50, 370, 50, 5)); // through wet red paint
    const uint32_t dirty = red_at_start();
    host.SetColor(0x0000FF); // washes it
    SmallHost::Fill(host.Document().pixels, {100, 0, 200, 400}, paper);
    const uint32_t clean = red_at_start();
    EXPECT_GT(dirty, clean + 30);
}

TEST(OilBrush, UndoGivesBackEveryPixelAlsoOfTurnsAndClicks)
{
    for (const std::vector<BrushSavePnt>& stroke :
         {std::vector<BrushSavePnt>{SmallHost::At(240, 120)}, line(10, 100, 290, 130, 4),
          std::vector<BrushSavePnt>{SmallHost::At(50, 100), SmallHost::At(150, 100), SmallHost::At(60, 104),
                                    SmallHost::At(-30, 300), SmallHost::At(280, 10)}}) {
        SmallHost host(300, 260);
        BrushVariant brush = brush_of(DabType::DigitalOilTool, 20);
        brush.oil_load = 0.8f;
        host.Use(brush);
        const std::vector<uint32_t> before = host.Pixels();
        host.Stroke(stroke);
        EXPECT_GT(painted_pixels(host), 100);
        host.Undo();
        EXPECT_EQ(host.Pixels(), before);
    }
}

TEST(OilBrush, PaintsQuickStrokesAsLongAsSlowOnes)
{
    const auto ends = [](double step) {
        SmallHost host(400, 100);
        BrushVariant brush = brush_of(DabType::DigitalOilTool, 12);
        brush.oil_load = 1;
        host.Use(brush);
        host.Stroke(line(100, 50, 260, 50, step));
        int first = 400, last = 0;
        for (int h = 0; h < 400; ++h)
            if (host.Pixel(h, 50) != paper) {
                first = std::min(first, h);
                last = h;
            }
        return std::pair(first, last);
    };
    const auto slow = ends(4);
    for (const double step : {20.0, 40.0, 160.0}) {
        EXPECT_NEAR(ends(step).first, slow.first, 8) << step;
        EXPECT_NEAR(ends(step).second, slow.second, 8) << step;
    }
}

TEST(OilBrush, BeginsEveryStraightLineWhereItStarts)
{
    SmallHost host(400, 200);
    BrushVariant brush = brush_of(DabType::DigitalOilTool, 5);
    brush.oil_load = 1;
    host.Use(brush);
    host.Stroke(line(300, 150, 380, 150, 5));
    host.Stroke({SmallHost::At(20, 20), SmallHost::At(36, 83)}); // 65 pixels long, which rounding makes a little less
    for (int v = 0; v < 200; ++v)
        EXPECT_EQ(host.Pixel(200, v), paper) << v;
}

TEST(OilBrush, BeginsAcrossTheStrokeAndNotAcrossATremor)
{
    SmallHost host(300, 200);
    BrushVariant brush = brush_of(DabType::DigitalOilTool, 40);
    brush.angle_animator = ExpressionSource::None;
    brush.oil_load = 1;
    host.Use(brush);
    std::vector<BrushSavePnt> stroke = line(100, 103, 106, 100, 1);
    std::ranges::copy(line(106, 100, 250, 100, 1), std::back_inserter(stroke));
    host.Stroke(stroke);
    const auto beginning = [&](int v) {
        int h = 0;
        while (h < 299 && host.Pixel(h, v) == paper)
            ++h;
        return h;
    };
    EXPECT_NEAR(beginning(70), beginning(126), 14);
}

TEST(OilBrush, GoesOnBeyondTheEdgeOfAPattern)
{
    SmallHost host(300, 300);
    host.Document().wrap_on = true;
    BrushVariant brush = brush_of(DabType::DigitalOilTool, 20);
    brush.oil_load = 1;
    host.Use(brush);
    host.Stroke(line(0, 100, 0, 200, 5));
    EXPECT_NE(host.Pixel(5, 150), paper);
    EXPECT_NE(host.Pixel(294, 150), paper);
    EXPECT_EQ(host.Pixel(150, 150), paper);
}

// Ribs of strokes that left a white line across them.
TEST(OilBrush, LeavesNoGapWhereItTurnsAboutItsEnd)
{
    const struct {
        bristlon::OilRibLine from, to;
        int row, first, end;
    } turns[] = {
        {{{92.66f, 74.47f}, {58.737f, 78.293f}}, {{89.558f, 89.483f}, {57.246f, 77.897f}}, 78, 58, 92},
        {{{36.375f, 3.14f}, {3.841f, 16.558f}}, {{37.549f, 17.461f}, {2.288f, 16.559f}}, 17, 20, 37},
        {{{93.761f, 98.329f}, {61.661f, 111.986f}}, {{95.105f, 112.502f}, {60.112f, 112.039f}}, 112, 61, 95},
    };
    for (const auto& turn : turns) {
        const bristlon::OilQuad quad(turn.from, turn.to);
        bristlon::OilQuad::Row cut;
        ASSERT_TRUE(quad.CutRow(turn.row, quad.Bounds(200, 200), cut));
        EXPECT_NEAR(cut.inner_first, turn.first, 3) << turn.row;
        EXPECT_NEAR(cut.inner_end, turn.end, 3) << turn.row;
    }
}
