#include "bristlon/engine/state.h"
#include "riplib/rip.h"
#include "tests/bristlon/test_strokes.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <gtest/gtest.h>
#include <set>
#include <utility>

TEST(BristleBrush, OneBristleLeavesAnEvenLineWhateverItsSteps)
{
    for (const double step : {0.3, 3.3, 17.0}) {
        SmallHost host(200, 60);
        BrushVariant brush = brush_of(DabType::CamelHair, 0.1f);
        brush.feature_size = 50; // leaves a single bristle
        brush.opacity = 0.5f;
        host.Use(brush);
        host.Stroke(line(20, 30, 180, 30, step));
        uint32_t darkest = 255, lightest = 0;
        for (int h = 40; h < 160; ++h) {
            const uint32_t value = std::min(host.Pixel(h, 30) & 0xFF, host.Pixel(h, 29) & 0xFF);
            darkest = std::min(darkest, value);
            lightest = std::max(lightest, value);
        }
        EXPECT_LT(lightest, 250u) << step;
        EXPECT_LE(lightest - darkest, 6u) << step;
    }
}

TEST(PaletteKnife, LeavesNoSeamWhereItsWayCrossesTheDiagonals)
{
    SmallHost host(420, 260);
    BrushVariant brush = brush_of(DabType::PaletteKnife, 22);
    brush.feature_size = 0.7f;
    brush.opacity = 0.7f;
    host.Use(brush);
    std::vector<BrushSavePnt> wave;
    for (int i = 0; i <= 130; ++i)
        wave.push_back(SmallHost::At(50 + i * 320 / 130.0, 130 + 75 * std::sin(i * 2 * M_PI / 130)));
    host.Stroke(wave);
    // Rows of the part that rises to the right; it runs at 45 degrees around rows 75 and 185.
    const auto mean_of_row = [&](int v) {
        int painted = 0, sum = 0;
        for (int h = 130; h < 290; ++h)
            if (const int value = int(host.Pixel(h, v) & 0xFF); value < 250) {
                ++painted;
                sum += value;
            }
        return double(sum) / painted;
    };
    for (const int first : {67, 178})
        for (int v = first; v < first + 16; ++v)
            EXPECT_NEAR(mean_of_row(v), mean_of_row(v + 1), 15) << v;
}

TEST(VariedColours, OfGreyStayGrey)
{
    SmallHost host(200, 60);
    BrushVariant brush = brush_of(DabType::CamelHair, 15);
    brush.s_jitter = 0.2f;
    brush.v_jitter = 0.1f;
    host.SetColor(0x808080);
    host.Use(brush);
    host.Stroke(line(20, 30, 180, 30, 4));
    std::set<uint32_t> levels;
    for (int h = 40; h < 160; ++h)
        for (int v = 20; v < 40; ++v) {
            const uint32_t pixel = host.Pixel(h, v) & 0xFFFFFF;
            levels.insert(pixel & 0xFF);
            ASSERT_NEAR(int(pixel >> 16), int(pixel & 0xFF), 1) << h << ' ' << v;
        }
    EXPECT_GT(levels.size(), 5u) << "lighter and darker";
}

TEST(PaletteKnife, ThatBendsPaintsAtAnyLength)
{
    for (const float length : {0.01f, 0.3f, 1.0f, 3.0f}) {
        SmallHost host(300, 100);
        BrushVariant brush = brush_of(DabType::PaletteKnife, 15);
        brush.behavior_flags |= BehaviorFlags::DeformableBrush;
        brush.dm_length = length;
        brush.dm_fanness = brush.dm_rigidity = brush.dm_friction = brush.dm_height_min = 0.5f;
        brush.dm_roundness = brush.dm_profile = 1;
        host.Use(brush);
        host.Stroke(line(60, 50, 240, 50, 4));
        EXPECT_GT(painted_pixels(host), 1000) << length;
    }
}

TEST(BristleSpray, LeavesARoundSpotWhereItRests)
{
    SmallHost host(200, 100);
    BrushVariant brush = brush_of(DabType::BristleSpray, 20);
    brush.continuous_time_deposition = true;
    brush.jitter = 0.1f;
    host.Use(brush);
    std::vector<BrushSavePnt> rest;
    for (int i = 0; i < 60; ++i)
        rest.push_back(SmallHost::At(100, 50));
    host.Stroke(rest);
    ASSERT_GT(painted_pixels(host), 100);
    for (int v = 0; v < 100; ++v)
        for (int h = 0; h < 76; ++h)
            ASSERT_EQ(host.Pixel(h, v), paper) << h << ' ' << v;
}

TEST(BristleBrush, MarksTheShortestStrokes)
{
    struct Case {
        DabType type;
        bool bends; // its tip
    };
    for (const auto& [type, bends] : {Case{DabType::CamelHair, false},
                                      {DabType::CamelHair, true},
                                      {DabType::BlendCamelHair, false},
                                      {DabType::BlendCamelHair, true}})
        for (const int points : {1, 2, 3}) {
            SmallHost host(200, 200);
            BrushVariant brush = brush_of(type, 15);
            if (bends)
                brush.behavior_flags |= BehaviorFlags::DeformableBrush;
            brush.dm_length = brush.oil_load = 1;
            host.Use(brush);
            std::vector<BrushSavePnt> stroke = line(100, 100, 120, 100, 5);
            stroke.resize(size_t(points));
            host.Stroke(stroke);
            EXPECT_GT(painted_pixels(host), 50) << int(type) << ", " << bends << ", " << points << " points";
        }
}

TEST(DynamicBrushes, ThatOnlyComeDownLeaveADot)
{
    for (const DabType type : {DabType::CamelHair, DabType::Flat, DabType::PaletteKnife, DabType::BristleSpray,
                               DabType::WaterColorCamelHair, DabType::BlendFlat, DabType::DigitalOilTool}) {
        SmallHost host(200, 200);
        BrushVariant brush = brush_of(type, 15);
        brush.min_radius_fraction = 0.3f;
        brush.oil_load = 1;
        host.Use(brush);
        host.Stroke({SmallHost::At(100, 100)});
        EXPECT_GT(painted_pixels(host), 5) << int(type);
    }
}

TEST(BristleBrush, TakesTheMixersOpacityOnceWhereItOnlyComesDown)
{
    const auto darkness = [] {
        SmallHost host(200, 200);
        BrushVariant brush = brush_of(DabType::CamelHair, 0.1f);
        brush.feature_size = 50; // leaves a single bristle
        host.Use(brush);
        host.Stroke({SmallHost::At(100, 100)});
        uint32_t darkest = 255;
        for (const uint32_t pixel : host.Pixels())
            darkest = std::min(darkest, pixel & 0xFF);
        return 255.0 - darkest;
    };
    const double alone = darkness();
    EXPECT_GT(alone, 50);
    auto& functions = bristlon::host;
    const auto mixes = std::exchange(functions.mixer_grid_active, [] { return true; });
    const auto mixed_color = std::exchange(functions.sample_mixer_grid, [](float, float) { return 0x80000000u; });
    const double mixed = darkness();
    functions.mixer_grid_active = mixes;
    functions.sample_mixer_grid = mixed_color;
    EXPECT_NEAR(mixed, alone / 2, 3);
}

TEST(BlendingBrush, GivesTheMixerWhatItTookFromItWhenItOnlyComesDown)
{
    SmallHost host(200, 200);
    BrushVariant brush = brush_of(DabType::BlendCamelHair, 15);
    brush.angle_animator = ExpressionSource::Angle; // it waits for a way before it takes its paint
    brush.oil_load = 1;
    brush.oil_dirty_mode = true;
    host.Use(brush);
    static uint32_t given;
    auto& functions = bristlon::host;
    const auto mixes = std::exchange(functions.mixer_grid_active, [] { return true; });
    const auto mixed_color = std::exchange(functions.sample_mixer_grid, [](float, float) { return 0xFF2080C0u; });
    const auto take = std::exchange(functions.set_mixer_grid, [](const uint32_t* grid) { given = grid[50 * 51]; });
    host.Stroke({SmallHost::At(100, 100)});
    functions.mixer_grid_active = mixes;
    functions.sample_mixer_grid = mixed_color;
    functions.set_mixer_grid = take;
    EXPECT_EQ(given, 0x2080C0u);
}

TEST(Airbrush, HasDropletsOfFullSizeWhereNothingChangesIt)
{
    SmallHost host(200, 200);
    BrushVariant brush = brush_of(DabType::Airbrush, 15);
    brush.flow = 100;
    brush.behavior_flags |= BehaviorFlags::FeatureSizeInvert; // left over from another expression
    host.Use(brush);
    host.Stroke(line(60, 100, 140, 100, 10));
    EXPECT_GT(painted_pixels(host), 500);
}

TEST(FlatBrush, TurnsOnItsWayAfterACornerAndNotAtOnce)
{
    SmallHost host(200, 240);
    BrushVariant brush = brush_of(DabType::BlendFlat, 20);
    brush.min_radius_fraction = 0.1f;
    brush.angle_animator = ExpressionSource::Angle;
    brush.oil_load = 1;
    host.Use(brush);
    host.Stroke({SmallHost::At(40, 50), SmallHost::At(100, 50), SmallHost::At(100, 200)});
    const auto width_of_row = [&](int v) {
        int painted = 0;
        for (int h = 0; h < 200; ++h)
            painted += host.Pixel(h, v) != paper;
        return painted;
    };
    EXPECT_LT(width_of_row(80), 25);
    EXPECT_GT(width_of_row(190), 30);
}

TEST(FlatBrush, KeepsItsClumpsOnTheirWayUnderAnUnevenHand)
{
    SmallHost host(900, 100);
    BrushVariant brush = brush_of(DabType::BlendFlat, 35);
    brush.min_radius_fraction = 0.15f;
    brush.angle_animator = ExpressionSource::Angle;
    brush.damping = 0.2f;
    brush.oil_load = brush.oil_clumpiness = 1;
    brush.v_jitter = 0.1f;
    host.SetColor(0x6F9FD8);
    host.Use(brush);
    int breaks = 0;
    for (int stroke = 0; stroke < 8; ++stroke) {
        std::vector<BrushSavePnt> points;
        for (int h = 20, i = 0; h < 880; h += 5 + 37 * i++ % 23)
            points.push_back(SmallHost::At(h, 50));
        host.Stroke(points);
        for (int v = 25; v < 75; ++v)
            for (int h = 100; h < 800; ++h)
                breaks += std::abs(int(host.Pixel(h + 1, v) >> 8 & 0xFF) - int(host.Pixel(h, v) >> 8 & 0xFF)) > 8;
    }
    EXPECT_LT(breaks, 100);
}

TEST(LiquidInk, OfABrushThatOnlyComesDownLeavesADot)
{
    for (const DabType type : {DabType::LiquidInkCamelHair, DabType::LiquidInkFlat, DabType::LiquidInkPaletteKnife}) {
        SmallHost host(200, 200);
        PictureRecord& layer = host.AddLayer(CruiserType::LiquidInk);
        BrushVariant brush = brush_of(type, 15);
        brush.liquid_ink_type = LiquidInkType::InkPlusColor;
        brush.volume = brush.min_volume = 1;
        brush.feature_size = 4;
        brush.bristle_fraction = 0.5f;
        host.Use(brush);
        host.Stroke({SmallHost::At(100, 100)});
        float most = 0;
        for (int v = 80; v < 120; ++v)
            for (int h = 80; h < 120; ++h)
                most = std::max(most, std::bit_cast<float>(SmallHost::Pixel(layer.depth_plane, h, v)));
        EXPECT_GT(most, 0.5f) << int(type);
    }
}

TEST(BristleSpray, KeepsItsWidthWhenStraightLinesAreChosenAfterTheBrush)
{
    SmallHost host(400, 400);
    BrushVariant brush = brush_of(DabType::BristleSpray, 15);
    brush.behavior_flags |= BehaviorFlags::DeformableBrush; // rests while lines are drawn
    host.Use(brush);
    const auto draws_lines = std::exchange(bristlon::host.is_brush_line_mode, [] { return true; });
    host.Stroke(line(200, 200, 210, 200, 5));
    bristlon::host.is_brush_line_mode = draws_lines;
    EXPECT_GT(painted_pixels(host), 100);
    for (const Rect& rect : host.painted) {
        EXPECT_GE(rect.left, 200 - 18);
        EXPECT_LE(rect.right, 210 + 18);
    }
}

TEST(Airbrush, ThrowsAsManyDropsAsTheFlowSaysForAStepOrAClick)
{
    constexpr struct {
        float flow;
        int drops;
    } cases[] = {{0.4f, 0}, {2.5f, 2}, {7, 7}};
    for (const auto& [flow, drops] : cases) {
        SmallHost host(300, 300);
        BrushVariant brush = brush_of(DabType::PixelAirbrush, 80);
        brush.profile = DabProfile::Trapezoid;
        brush.flow = flow;
        host.Use(brush);
        for (const size_t points : {1, 2}) {
            std::vector<BrushSavePnt> stroke = {SmallHost::At(150, 150), SmallHost::At(152, 150)};
            stroke.resize(points);
            host.Stroke(stroke);
            EXPECT_NEAR(painted_pixels(host), drops, drops > 2 ? 1 : 0) << flow; // two may meet
            host.Undo();
        }
    }
}

TEST(Projection, IsACircleAsWideAsTheNozzleIsHighAndVanishesAtTheHorizon)
{
    SmallHost host(200, 200);
    BrushVariant brush = brush_of(DabType::Projection, 40);
    brush.profile = DabProfile::Trapezoid;
    host.Use(brush);
    std::vector<BrushSavePnt> points = {SmallHost::At(100, 100), SmallHost::At(101, 100)};
    host.Stroke(points);
    EXPECT_NEAR(painted_pixels(host), M_PI * 40 * 40, 80);
    host.Undo();
    for (BrushSavePnt& point : points)
        point.tilt = 0x9000; // and the cone reaches beyond a right angle
    host.Stroke(points);
    EXPECT_EQ(painted_pixels(host), 0);
}

TEST(Projection, KeepsItsSoftRimWhereTheHandRests)
{
    SmallHost host(100, 100);
    BrushVariant brush = brush_of(DabType::Projection, 30);
    brush.profile = DabProfile::Cubic;
    brush.opacity = 0.05f;
    brush.continuous_time_deposition = true;
    host.Use(brush);
    host.Stroke(std::vector(100, SmallHost::At(50, 50)));
    int untouched = 0; // where the spray is half as strong as in the middle
    for (int h = 35; h < 65; ++h)
        untouched += host.Pixel(h, 35) == paper;
    EXPECT_EQ(untouched, 0);
}

TEST(Projection, LeavesNoSpotsBehindAQuickHand)
{
    SmallHost host(400, 60);
    BrushVariant brush = brush_of(DabType::Projection, 8);
    brush.profile = DabProfile::Cubic;
    brush.opacity = 0.5f;
    host.Use(brush);
    host.Stroke(line(20, 30, 380, 30, 20));
    uint32_t darkest = 255, lightest = 0;
    for (int h = 60; h < 320; ++h) {
        darkest = std::min(darkest, host.Pixel(h, 30) & 0xFF);
        lightest = std::max(lightest, host.Pixel(h, 30) & 0xFF);
    }
    EXPECT_LT(lightest, 250u);
    EXPECT_LE(lightest - darkest, 20u);
}

namespace
{

enum class Hand { Even, PressesBeforeItMoves };

// The sum of what a straight stroke left on a part of its way, by distance from its middle.
struct LaidWash {
    explicit LaidWash(float radius, bool grows, Hand hand = Hand::Even)
    {
        const int side = int(radius * 2.5f);
        SmallHost host(600, 2 * side);
        host.AddLayer(CruiserType::WaterColor);
        BrushVariant brush = brush_of(DabType::WaterColorCamelHair, radius);
        brush.use_feature_map = grows;
        brush.min_feature_map = brush.max_feature_map = 2;
        brush.opacity = 0.1f;
        brush.wetness = 100;
        brush.damping = 0.4f;
        std::vector<BrushSavePnt> stroke = line(radius * 2, side, 600 - radius * 2, side, 3);
        if (hand == Hand::PressesBeforeItMoves) {
            brush.radius_animator = ExpressionSource::Pressure;
            brush.min_radius_fraction = 0.5f;
            for (int i = 0; i < 20; ++i) {
                stroke.insert(stroke.begin(), SmallHost::At(radius * 2 - i * 0.2, side, 1 - i / 20.0));
                stroke.push_back(SmallHost::At(600 - radius * 2 + i * 0.2, side, 1 - i / 20.0));
            }
        }
        host.Use(brush);
        host.Stroke(stroke);
        const auto around = [&](double h, double v, int columns = 40) {
            double water = 0;
            for (int i = 0; i < 200; ++i)
                water += std::bit_cast<float>(
                    SmallHost::Pixel(host.Target().wet_plane, int(h) + i % columns, int(v) + i / columns));
            return water / 200;
        };
        middle = around(280, side);
        sides = (around(280, side - 0.9 * radius) + around(280, side + 0.9 * radius)) / 2;
        ends = std::min(around(radius * 1.1, side), around(600 - radius * 1.1 - 40, side));
        tips = std::min(around(radius + 4, side - 20, 5), around(600 - radius - 9, side - 20, 5));
    }

    double middle, sides, ends, tips;
};

} // namespace

TEST(Wash, IsEvenToItsSidesAndEndsWhereHairsGrowWithTheBrush)
{
    const LaidWash even(60, true), domed(60, false);
    EXPECT_NEAR(even.ends, even.middle, 0.3 * even.middle);
    EXPECT_LT(domed.ends, 0.5 * domed.middle);
    EXPECT_GT(even.sides, 0.7 * even.middle);
    EXPECT_LT(domed.sides, 0.4 * domed.middle);
}

TEST(Wash, IsFullAtItsEndsWhereTheHandPressesAndLiftsOnTheSpot)
{
    const LaidWash wash(60, true, Hand::PressesBeforeItMoves);
    EXPECT_NEAR(wash.tips, wash.middle, 0.3 * wash.middle);
}

TEST(Wash, OfATapIsAsWideAsTheHandPressedAndAsFullAsAStroke)
{
    const auto water = [](const std::vector<BrushSavePnt>& points, int top, int bottom) {
        SmallHost host(200, 200);
        host.AddLayer(CruiserType::WaterColor);
        BrushVariant brush = brush_of(DabType::WaterColorCamelHair, 50);
        brush.use_feature_map = true;
        brush.min_feature_map = brush.max_feature_map = 2;
        brush.opacity = 0.1f;
        brush.wetness = 100;
        brush.radius_animator = ExpressionSource::Pressure;
        brush.min_radius_fraction = 0.2f;
        host.Use(brush);
        host.Stroke(points);
        double sum = 0;
        for (int v = top; v < bottom; ++v)
            for (int h = 90; h < 110; ++h)
                sum += std::bit_cast<float>(SmallHost::Pixel(host.Target().wet_plane, h, v));
        return sum;
    };
    const std::vector<BrushSavePnt> stroke = line(60, 100, 140, 100, 3);
    const std::vector<BrushSavePnt> tap = {SmallHost::At(100, 100, 0.1), SmallHost::At(101, 100, 1),
                                           SmallHost::At(101, 101, 0.1)};
    for (const auto& [top, bottom] : {std::pair(52, 62), std::pair(80, 120), std::pair(138, 148)})
        EXPECT_NEAR(water(tap, top, bottom), water(stroke, top, bottom), 0.35 * water(stroke, top, bottom)) << top;
}

TEST(Wash, HasMoreWaterInALargeBrushWhereHairsGrowWithIt)
{
    // As many hairs lie close to the middle as the radius is long, whatever the water in each.
    const LaidWash small(12, true), large(48, true), small_plain(12, false), large_plain(48, false);
    EXPECT_NEAR(large_plain.middle / small_plain.middle, 4, 1);
    EXPECT_GT(large.middle / small.middle, 12);
}

TEST(BristleBrush, ThatOnlyTouchesPaintsAroundThePen)
{
    for (const float damping : {0.0f, 0.6f}) {
        SmallHost host(200, 200);
        BrushVariant brush = brush_of(DabType::CamelHair, 20);
        brush.feature_size = 3;
        brush.damping = damping;
        host.Use(brush);
        host.Stroke({SmallHost::At(100, 100)});
        double paint = 0, across = 0, down = 0;
        for (int v = 0; v < 200; ++v)
            for (int h = 0; h < 200; ++h) {
                const double here = 255 - int(host.Pixel(h, v) & 0xFF);
                paint += here;
                across += here * (h + 0.5 - 100);
                down += here * (v + 0.5 - 100);
            }
        ASSERT_GT(paint, 0);
        EXPECT_NEAR(across / paint, 0, 1) << damping;
        EXPECT_NEAR(down / paint, 0, 1) << damping;
    }
}

TEST(BristleBrush, DrawsNoStarWhereItIsLiftedOnTheSpot)
{
    SmallHost host(300, 200);
    BrushVariant brush = brush_of(DabType::CamelHair, 40);
    brush.feature_size = 7;
    brush.min_radius_fraction = 0;
    brush.radius_animator = ExpressionSource::Pressure;
    host.Use(brush);
    std::vector<BrushSavePnt> stroke = line(60, 100, 180, 100, 2);
    const auto painted_ahead = [&] { // of the half of the brush that has nothing but its own hairs' ends
        int painted = 0;
        for (int v = 60; v < 140; ++v)
            for (int h = 182; h < 240; ++h)
                painted += host.Pixel(h, v) != paper;
        return painted;
    };
    host.Stroke(stroke);
    const int abruptly = painted_ahead();
    host.Undo();
    for (int i = 1; i <= 20; ++i)
        stroke.push_back(SmallHost::At(180 + i * 0.1, 100, 1 - i / 20.0));
    host.Stroke(stroke);
    EXPECT_LT(painted_ahead(), abruptly * 1.1);
}

// Copies of a pattern that tell how far they are reduced.
TEST(BristleBrush, PaintsWithHairsOfRandomReach)
{
    const auto paint = [](ExpressionSource size) {
        SmallHost host(300, 100);
        BrushVariant brush = brush_of(DabType::CamelHair, 30);
        brush.feature_size = 3;
        brush.opacity = 0.05f;
        brush.min_radius_fraction = 0.3f;
        brush.radius_animator = size;
        host.Use(brush);
        host.Stroke(line(60, 50, 240, 50, 3));
        int darkness = 0;
        for (const uint32_t pixel : host.Pixels())
            darkness += int(255 - (pixel & 0xFF));
        return darkness;
    };
    EXPECT_GT(paint(ExpressionSource::Random), paint(ExpressionSource::None));
}

TEST(Wash, LeavesKnivesTheirShape)
{
    const auto water_ahead = [](bool grows) {
        SmallHost host(300, 200);
        host.AddLayer(CruiserType::WaterColor);
        BrushVariant brush = brush_of(DabType::WaterColorPaletteKnife, 30);
        brush.use_feature_map = grows;
        brush.angle_animator = ExpressionSource::None;
        brush.wetness = 100;
        host.Use(brush);
        host.Stroke(line(100, 60, 100, 120, 3));
        int wet = 0;
        for (int v = 125; v < 200; ++v)
            for (int h = 0; h < 300; ++h)
                wet += SmallHost::Pixel(host.Target().wet_plane, h, v) != 0;
        return wet;
    };
    EXPECT_EQ(water_ahead(true), water_ahead(false));
}

TEST(Blender, MovesThePaintOfALayerAndAddsNone)
{
    constexpr uint32_t clear = 0xFF000000, opaque_red = 0x00C02010;
    for (const DabType type : {DabType::Circular, DabType::CamelHair}) {
        SmallHost host(400, 100);
        host.AddLayer();
        SmallHost::Fill(host.Target().pixels, {0, 0, 100, 100}, opaque_red);
        BrushVariant brush = brush_of(type, 15);
        brush.feature_size = 3;
        brush.opacity = 0.3f;
        brush.resat = 0;
        brush.bleed = 0.6f;
        host.Use(brush);
        host.Stroke(line(200, 50, 380, 50, 4));
        for (int h = 150; h < 400; ++h)
            ASSERT_EQ(host.Pixel(h, 50), clear) << int(type) << " " << h;

        host.Stroke(line(50, 50, 380, 50, 4));
        EXPECT_LT(host.Pixel(105, 50) >> 24, 200u) << int(type);
        EXPECT_EQ(host.Pixel(370, 50) >> 24, 255u) << int(type);
        for (int h = 20; h < 400; ++h) { // none of it is paler than the paint
            const uint32_t pixel = host.Pixel(h, 50);
            ASSERT_TRUE(pixel >> 24 >= 240 || (pixel & 0xFF) < 0x40) << int(type) << " " << h;
        }
    }
}

TEST(Brushes, FollowTheExpressionOfNewPaintAlsoWhereItIsWhole)
{
    for (const DabType type : {DabType::Circular, DabType::CamelHair, DabType::Rendered}) {
        const auto smeared = [type](float resat, ExpressionSource source) {
            SmallHost host(200, 60);
            SmallHost::Fill(host.Document().pixels, {0, 0, 60, 80}, 0xC02010);
            BrushVariant brush = brush_of(type, 12);
            brush.resat = resat;
            brush.resat_animator = source;
            brush.bleed = 0.5f;
            host.Use(brush);
            host.SetColor(0x0000FF);
            std::vector<BrushSavePnt> light = line(20, 30, 180, 30, 4);
            for (BrushSavePnt& point : light)
                point.pressure = 0x2000;
            host.Stroke(light);
            return int(host.Pixel(90, 30) >> 16);
        };
        const int follows = smeared(1, ExpressionSource::Pressure);
        EXPECT_NEAR(follows, smeared(0.9995f, ExpressionSource::Pressure), 2) << int(type);
        EXPECT_GT(follows, smeared(1, ExpressionSource::None) + 10) << int(type);
    }
}

TEST(LiquidInk, ResistTakesAwayWhatInkLaysAndErasingLeavesNone)
{
    const auto amount_after = [](LiquidInkType type) {
        SmallHost host(100, 100);
        PictureRecord& layer = host.AddLayer(CruiserType::LiquidInk);
        BrushVariant brush = brush_of(DabType::LiquidInkCamelHair, 1);
        brush.feature_size = 10;
        brush.bristle_fraction = 1;
        brush.advance = 100; // one stamp
        brush.volume = 1;
        brush.liquid_ink_type = type;
        brush.radius = 0.05f;
        host.Use(brush);
        host.Stroke(line(20, 50, 80, 50, 10));
        EXPECT_EQ(SmallHost::Pixel(layer.wet_plane, 26, 50), 0xFF000000u); // colours stay
        return std::bit_cast<float>(SmallHost::Pixel(layer.depth_plane, 26, 50));
    };
    const float laid = amount_after(LiquidInkType::InkOnly);
    EXPECT_GT(laid, 0);
    EXPECT_FLOAT_EQ(amount_after(LiquidInkType::Resist), -laid);
    EXPECT_FLOAT_EQ(amount_after(LiquidInkType::Erase), -0.5f);
}

TEST(LiquidInk, OfNoOpacityHasItsColourWhereThereIsNoOther)
{
    constexpr uint32_t blue = 0x2040C0, red = 0xC02010;
    SmallHost host(100, 100);
    PictureRecord& layer = host.AddLayer(CruiserType::LiquidInk);
    SmallHost::Fill(layer.wet_plane, {0, 0, 100, 50}, red);
    BrushVariant brush = brush_of(DabType::LiquidInkCamelHair, 5);
    brush.bristle_fraction = 0.5f;
    brush.volume = 1;
    brush.opacity = 0;
    for (const LiquidInkType type : {LiquidInkType::InkPlusColor, LiquidInkType::ColorOnly}) {
        brush.liquid_ink_type = type;
        host.Use(brush);
        host.SetColor(blue);
        host.Stroke(line(20, 50, 80, 50, 5));
        EXPECT_EQ(SmallHost::Pixel(layer.wet_plane, 40, 50), red);
        EXPECT_EQ(SmallHost::Pixel(layer.wet_plane, 60, 50) & 0xFFFFFF, blue) << int(type);
        host.Undo();
    }
}

// Stamps that lie closer than half a pixel are laid as lines, which no painter may notice.
TEST(LiquidInk, LaysAsMuchInLinesAsInStamps)
{
    const auto ink_after = [](float spacing) {
        SmallHost host(120, 60);
        PictureRecord& layer = host.AddLayer(CruiserType::LiquidInk);
        BrushVariant brush = brush_of(DabType::LiquidInkCamelHair, 0.1f);
        brush.feature_size = 4; // a single bristle
        brush.bristle_fraction = 0.5f;
        brush.smoothness = 0.6f;
        brush.advance = spacing / 2;
        brush.volume = spacing;
        host.Use(brush);
        host.Stroke(line(20.3, 30.1, 90.3, 41.7, 7));
        std::vector<float> ink;
        for (int v = 0; v < 60; ++v)
            for (int h = 40; h < 80; ++h)
                ink.push_back(std::bit_cast<float>(SmallHost::Pixel(layer.depth_plane, h, v)));
        return ink;
    };
    const std::vector<float> stamps = ink_after(0.51f), lines = ink_after(0.25f);
    EXPECT_GT(std::ranges::max(stamps), 1);
    for (size_t i = 0; i < stamps.size(); ++i)
        EXPECT_NEAR(lines[i], stamps[i], 0.15f) << i;
}

TEST(DynamicBrushes, PaintTheMaskThatIsEditedAndNotThePixels)
{
    constexpr int width = 300, height = 260;
    for (const DabType type : {DabType::CamelHair, DabType::PaletteKnife, DabType::BristleSpray, DabType::Airbrush,
                               DabType::PixelAirbrush, DabType::LineAirbrush, DabType::Projection, DabType::Rendered,
                               DabType::BlendCamelHair, DabType::DigitalOilTool}) {
        SmallHost host(width, height);
        mask_channel mask;
        adopt_database(mask.database, &host.Document(),
                       RIP_instance().CreatePictureDatabase((width + 3) / 4, height, 0), 1);
        channel_item item;
        item.kind = ChannelKind::DocumentChannel;
        item.channel = &mask;
        host.SelectedChannel() = &item;
        BrushVariant brush = brush_of(type, 20);
        brush.flow = 200;
        brush.oil_load = 1;
        brush.z_drawing_mask = ImpastoDrawFlags::DrawColor | ImpastoDrawFlags::DrawDepth;
        brush.depth = 1;
        host.AddDepth();
        host.Use(brush);
        host.SetColor(0xFFFFFF);
        const auto masked = [&] {
            int count = 0;
            for (int v = 0; v < height; ++v)
                for (int h = 0; h < width; ++h)
                    count += mask.database->GetMaskPixel(v, h) != 0;
            return count;
        };
        host.Stroke(line(40, 40, 260, 200, 6));
        EXPECT_GT(masked(), 300) << int(type);
        EXPECT_EQ(painted_pixels(host), 0) << int(type);
        for (int h = 40; h < 260; h += 20)
            EXPECT_EQ(SmallHost::Pixel(host.Document().depth_plane, h, h * 160 / 220 + 11), 0x8000u) << int(type);
        host.Undo();
        EXPECT_EQ(masked(), 0) << int(type);
        host.SelectedChannel() = nullptr;
        dispose_database_ref(mask.database);
    }
}

// A layer goes on beyond its document, clear and unseen.
TEST(Brushes, TakeUpNothingFromBeyondTheEdge)
{
    constexpr uint32_t dark = 0x203040;
    const struct {
        DabType type;
        PaintMethod method;
        uint32_t well;
    } brushes[] = {
        {DabType::Circular, PaintMethod::Opacity, 0},
        {DabType::Circular, PaintMethod::Opacity, BehaviorFlags::TwoDimensionalWell},
        {DabType::Circular, PaintMethod::Drop, 0},
        {DabType::Circular, PaintMethod::HardDrop, 0},
        {DabType::CamelHair, PaintMethod::Opacity, 0},
        {DabType::Rendered, PaintMethod::Opacity, 0},
    };
    for (const auto& [type, method, well] : brushes) {
        SmallHost host(200, 200);
        PictureRecord& layer = host.AddLayer(CruiserType::Image, 50);
        SmallHost::Fill(layer.pixels, {50, 50, 250, 250}, dark);
        BrushVariant brush = brush_of(type, 20);
        brush.pen_type = method;
        brush.opacity = method == PaintMethod::Opacity ? 1 : 0;
        brush.resat = 0;
        brush.bleed = 0.6f;
        brush.behavior_flags |= well;
        host.Use(brush);
        host.SetColor(0xFF0000);
        host.Stroke(line(150, 30, 150, 150, 5));
        for (int v = 50; v < 150; v += 7)
            EXPECT_EQ(host.Pixel(150, v), dark) << int(type) << ' ' << int(method) << ' ' << well << ' ' << v;
    }
}

TEST(DynamicBrushes, MixATransparencyWithWhatIsThereAndNotWithColours)
{
    for (const DabType type : {DabType::CamelHair, DabType::BlendCamelHair}) {
        SmallHost host(200, 100); // white, and its top bytes are 0
        channel_item transparency;
        transparency.kind = ChannelKind::LayerTransparency;
        host.SelectedChannel() = &transparency;
        BrushVariant brush = brush_of(type, 10);
        brush.resat = 0.3f;
        brush.bleed = 0.8f;
        brush.oil_load = brush.oil_blend = 1;
        host.Use(brush);
        host.SetColor(0x000000);
        host.Stroke(line(20, 50, 180, 50, 5));
        EXPECT_EQ(painted_pixels(host), 0) << int(type);
        host.SelectedChannel() = nullptr;
    }
}

TEST(DynamicBrushes, LieAcrossTheirWayAlsoAfterAClick)
{
    for (const DabType type : {DabType::Flat, DabType::BlendFlat, DabType::PaletteKnife}) {
        SmallHost host(200, 100);
        BrushVariant brush = brush_of(type, 15);
        brush.min_radius_fraction = 0.15f;
        brush.angle_animator = ExpressionSource::Angle;
        brush.oil_load = 1;
        host.Use(brush);
        host.Stroke({SmallHost::At(100, 50)});
        host.Stroke(line(20, 50, 180, 50, 5));
        EXPECT_NE(host.Pixel(100, 42), 0xFFFFFFu) << int(type);
    }
}

TEST(DynamicBrushes, PaintOutsideASelectionWhereALayerKeepsItsTransparency)
{
    for (const DabType type : {DabType::CamelHair, DabType::PaletteKnife, DabType::PixelAirbrush, DabType::Rendered,
                               DabType::DigitalOilTool}) {
        SmallHost host(200, 100);
        SmallHost::Fill(host.Document().pixels, {0, 0, 100, 100}, 0xFFFFFFFF); // the right half is selected
        host.Document().path_mode = true;
        PictureRecord& layer = host.AddLayer();
        SmallHost::Fill(layer.pixels, {0, 0, 100, 200}, 0x00FFFFFF);
        host.State().transparency_mode = false;
        BrushVariant brush = brush_of(type, 15);
        brush.flow = 200;
        brush.oil_load = 1;
        host.Use(brush);
        host.Stroke(line(20, 50, 180, 50, 5));
        int left = 0, right = 0;
        for (int h = 0; h < 200; ++h)
            for (int v = 0; v < 100; ++v)
                (h < 100 ? left : right) += host.Pixel(h, v) != 0xFFFFFF;
        EXPECT_GT(left, 50) << int(type);
        EXPECT_EQ(right, 0) << int(type);
    }
}

TEST(FlatBrush, LiesAcrossItsWayFromTheStart)
{
    SmallHost host(200, 200);
    BrushVariant brush = brush_of(DabType::Flat, 20);
    brush.min_radius_fraction = 0.1f;
    brush.angle_animator = ExpressionSource::Angle;
    brush.feature_size = 1;
    host.Use(brush);
    for (const bool upright : {false, true}) {
        host.Stroke({SmallHost::At(100, 100)}); // a click, which has no way
        host.Stroke(upright ? line(100, 40, 100, 160, 10) : line(40, 100, 160, 100, 10));
        for (const int along : {45, 100, 155}) {
            int width = 0;
            for (int across = 0; across < 200; ++across)
                width += (upright ? host.Pixel(across, along) : host.Pixel(along, across)) != paper;
            EXPECT_NEAR(width, 40, 5) << upright << ", " << along;
        }
        host.Undo();
    }
}
