#include "bristlon/engine/color_variability.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/random.h"
#include "bristlon/store/methods.h"
#include "bristlon/store/mixing.h"
#include "riplib/picture_database.h"
#include "tests/bristlon/small_host.h"
#include "tests/bristlon/test_strokes.h"

#include <algorithm>
#include <cmath>
#include <omp.h>

namespace
{

constexpr uint32_t white = 0xFFFFFF, black = 0;

std::vector<BrushSavePnt> zigzag()
{
    return {SmallHost::At(30, 40), SmallHost::At(260, 200), SmallHost::At(480, 30), SmallHost::At(500, 290)};
}

} // namespace

TEST(Stroke, PaintsWhereThePenWent)
{
    SmallHost host(600, 300);
    host.Stroke({SmallHost::At(50, 150), SmallHost::At(550, 150)});
    EXPECT_EQ(host.Pixel(300, 150), black);
    EXPECT_EQ(host.Pixel(300, 165), white);
    EXPECT_EQ(host.Pixel(35, 150), white);
}

TEST(Stroke, LeavesNothingBehindWhenItIsUndone)
{
    SmallHost host(600, 300);
    const std::vector<uint32_t> before = host.Pixels();
    host.Stroke(zigzag());
    EXPECT_NE(host.Pixels(), before);
    host.Undo();
    EXPECT_EQ(host.Pixels(), before);
}

TEST(Stroke, IsTheSameOnOneAndOnManyThreads)
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.radius = 120; // large enough to be shared out
    brush.opacity = 0.5f;
    std::vector<uint32_t> pixels[2];
    const int threads = omp_get_max_threads();
    for (int run = 0; run < 2; ++run) {
        omp_set_num_threads(run ? 8 : 1);
        SmallHost host(600, 300);
        host.Use(brush);
        bristlon::set_stroke_number(0);
        host.Stroke(zigzag());
        pixels[run] = host.Pixels();
    }
    omp_set_num_threads(threads);
    EXPECT_EQ(pixels[0], pixels[1]);
}

// Building dabs and drawing previews of them leave different transforms, other brushes their size.
TEST(Stroke, IsTheSameWhateverWasDrawnBefore)
{
    for (const ExpressionSource angle : {ExpressionSource::None, ExpressionSource::Angle}) {
        SmallHost host(300, 100);
        BrushVariant brush = SmallHost::PlainBrush();
        brush.thinness = 0.3f;
        brush.delta_angle = 1.5f;
        brush.min_angle = 0.1f;
        brush.advance = 0.9f;
        brush.angle_animator = angle;
        host.Use(brush);
        const std::vector<BrushSavePnt> points = line(40, 50, 260, 50, 7);
        bristlon::set_stroke_number(0);
        host.Stroke(points);
        const std::vector<uint32_t> painted = host.Pixels();
        host.Undo();
        bristlon::set_stroke_number(0);
        update_transform();
        *bristlon::context.current_dab_size = 31 << 16;
        host.Stroke(points);
        EXPECT_EQ(host.Pixels(), painted) << int(angle);
    }
}

// Lots, pools of wet paint and the paper count from the document's corner.
TEST(Stroke, IsTheSameWhereverTheLayerBegins)
{
    constexpr int width = 300, height = 100;
    BrushVariant light = SmallHost::PlainBrush();
    light.opacity = 0.05f;
    BrushVariant washing = light, dissolving = light, pattern = light, spraying = light;
    washing.pen_type = PaintMethod::GrainDigitalWetSubtractive;
    washing.use_feature_map = true;
    washing.opacity = 0.3f;
    dissolving.pen_type = PaintMethod::IncreaseDensity;
    pattern.dab_type = DabType::Rendered;
    pattern.pen_type = PaintMethod::GrainPenOpacity;
    pattern.brush_source = BrushSource::PatternOpacity;
    pattern.opacity = 0.5f;
    spraying.dab_type = DabType::Projection;
    spraying.spread = 0.5f;
    std::vector<uint8_t> grain(97 * 89);
    for (size_t i = 0; i < grain.size(); ++i)
        grain[i] = uint8_t(i * 37);
    for (const BrushVariant& brush : {light, washing, dissolving, pattern, spraying}) {
        std::vector<uint32_t> painted[2];
        for (const int margin : {50, 291}) {
            SmallHost host(width, height);
            host.SetPaper(97, 89, grain);
            host.SetCloneSource(40, 40, 0x204060);
            PictureRecord& layer = host.AddLayer(CruiserType::Image, margin);
            SmallHost::Fill(layer.pixels, layer.Whole(), 0xC0B0A0);
            const uint32_t before = SmallHost::Sum(layer);
            host.Use(brush);
            host.SetColor(0x3060A0);
            bristlon::set_stroke_number(0);
            random_seed(1);
            host.Stroke(line(margin + 10, margin + 50, margin + 290, margin + 50, 7));
            EXPECT_NE(SmallHost::Sum(layer), before) << int(brush.dab_type) << " " << int(brush.pen_type);
            const bool is_wet = database_ref_is_valid(layer.digital_wet_plane);
            const Rect seen = {int16_t(margin), int16_t(margin), int16_t(margin + height), int16_t(margin + width)};
            std::vector<uint32_t>& pixels = painted[margin != 50];
            pixels.resize(width * height);
            (is_wet ? layer.digital_wet_plane : layer.pixels)->pb_get_rect(&seen, pixels.data());
        }
        EXPECT_EQ(painted[0], painted[1]) << int(brush.dab_type) << " " << int(brush.pen_type);
    }
}

// Recorded strokes bring the number that they begin with.
TEST(Stroke, VariesRedFirstWithEveryCompiler)
{
    SmallHost host(100, 80);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.h_jitter = 0.4f;
    const auto red = [&] {
        host.Use(brush);
        random_seed(7);
        uint32_t color = 0x808080;
        bristlon::jitter_rgbcolor(BrushCMPMessage::Vary, nullptr, &color);
        return color >> 16;
    };
    const uint32_t alone = red();
    EXPECT_NE(alone, 0x80u);
    brush.s_jitter = brush.v_jitter = 0.4f;
    EXPECT_EQ(red(), alone);
}

TEST(Stroke, ReachesBeyondThePictureWithoutHarm)
{
    SmallHost host(100, 80);
    host.Stroke({SmallHost::At(-300, -20), SmallHost::At(50, 40), SmallHost::At(400, 3000)});
    EXPECT_EQ(host.Pixel(50, 40), black);
}

TEST(Stroke, PrebuiltDabsFollowADeformableTip)
{
    const auto pixels_with = [](uint32_t behavior) {
        SmallHost host(300, 200);
        BrushVariant brush = SmallHost::PlainBrush();
        brush.behavior_flags |= behavior;
        brush.dm_length = 3;
        brush.dm_fanness = 0.1f;
        brush.dm_roundness = brush.dm_profile = 1;
        brush.dm_rigidity = brush.dm_friction = brush.dm_height_min = 0.5f;
        host.Use(brush);
        std::vector<BrushSavePnt> pen;
        for (int h = 60; h <= 200; h += 5) {
            pen.push_back(SmallHost::At(h, 100));
            pen.back().tilt = 0x4000;
        }
        host.Stroke(pen);
        EXPECT_NE(std::ranges::count(host.Pixels(), 0u), 0) << behavior;
        return host.Pixels();
    };
    EXPECT_NE(pixels_with(0), pixels_with(BehaviorFlags::DeformableBrush));
}

TEST(Stroke, OfATiltedPenIsAsFlatAsTheBrushWasSet)
{
    SmallHost host(100, 100);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.radius = 20;
    brush.min_y_squeeze = 0.5f;
    brush.squeeze_log = 2; // the round dab and one other
    host.Use(brush);
    BrushSavePnt flat = SmallHost::At(50, 50);
    flat.tilt = 0xFF00; // no pen lies down
    host.Stroke({flat});
    const std::vector<uint32_t> pixels = host.Pixels();
    int columns = 0, rows = 0;
    for (size_t i = 0; i < 100; ++i) {
        columns += pixels[50 * 100 + i] != 0xFFFFFF;
        rows += pixels[i * 100 + 50] != 0xFFFFFF;
    }
    EXPECT_NEAR(double(std::min(rows, columns)) / std::max(rows, columns), 0.5, 0.06);
}

TEST(DepthWell, BringsNoReliefFromTheStrokeBefore)
{
    const auto paint = [](bool after_another) {
        SmallHost host(200, 100);
        host.AddDepth();
        SmallHost::Fill(host.Document().depth_plane, {0, 0, 100, 60}, 0x9000);
        BrushVariant brush = SmallHost::PlainBrush();
        brush.z_drawing_mask = ImpastoDrawFlags::DrawDepth;
        brush.z_drawing_type = ImpastoDepthMethod::Pen;
        brush.plow = 0.5f;
        host.Use(brush);
        if (after_another) {
            host.Stroke({SmallHost::At(10, 50), SmallHost::At(50, 50)});
            host.Undo();
        }
        host.Stroke({SmallHost::At(260, 50), SmallHost::At(100, 50)}); // from beside the picture
        std::vector<uint32_t> depths;
        for (int h = 0; h < 200; ++h)
            depths.push_back(SmallHost::Pixel(host.Document().depth_plane, h, 50));
        return depths;
    };
    EXPECT_EQ(paint(false), paint(true));
}

// As one retouches a face: a light hand, many times on one spot.
TEST(Stroke, ChangesTheDensityOfLightTonesEvenly)
{
    constexpr int tone = 215, clicks = 20;
    for (const PaintMethod method :
         {PaintMethod::IncreaseDensity, PaintMethod::RemoveDensity, PaintMethod::Subtractive}) {
        SmallHost host(100, 100, tone * 0x010101);
        BrushVariant brush = SmallHost::PlainBrush();
        brush.pen_type = method;
        brush.opacity = method == PaintMethod::Subtractive ? 0.01f : 0.033f;
        brush.radius = 20;
        host.Use(brush);
        host.SetColor(0x606060);
        for (int i = 0; i < clicks; ++i)
            host.Stroke({SmallHost::At(50, 50)});
        double sum = 0, squares = 0;
        for (int v = 45; v < 55; ++v)
            for (int h = 45; h < 55; ++h) {
                const double change = double(host.Pixel(h, v) & 0xFF) - tone;
                sum += change / 100;
                squares += change * change / 100;
            }
        EXPECT_GT(std::abs(sum), 10) << int(method);
        EXPECT_LT(std::sqrt(squares - sum * sum), 6) << int(method) << ": grain";
    }
}

TEST(Stroke, OfSinglePixelsHasBothEndsAndOneInEachColumnOrRow)
{
    BrushVariant pen = SmallHost::PlainBrush();
    pen.dab_type = DabType::SinglePixel;
    pen.radius = 0.5f;
    pen.advance = 0.5f;
    pen.min_advance = 1;
    const Point ends[] = {{0, 15}, {15, 0}, {15, 15}, {7, 15}, {15, 4}, {3, 2}, {0, 1}};
    for (const Point end : ends) {
        SmallHost host(16, 16);
        host.Use(pen);
        host.Stroke({SmallHost::At(0.5, 0.5), SmallHost::At(end.h / 2.0 + 0.5, end.v / 2.0 + 0.5),
                     SmallHost::At(end.h + 0.5, end.v + 0.5)});
        EXPECT_EQ(host.Pixel(0, 0), black);
        EXPECT_EQ(host.Pixel(end.h, end.v), black) << end.h << ' ' << end.v;
        EXPECT_EQ(std::ranges::count(host.Pixels(), black), std::max(end.h, end.v) + 1) << end.h << ' ' << end.v;
    }

    pen.min_advance = 4;
    SmallHost host(16, 16);
    host.Use(pen);
    host.Stroke({SmallHost::At(0.5, 0.5), SmallHost::At(15.5, 0.5)});
    EXPECT_EQ(std::ranges::count(host.Pixels(), black), 4); // dots
}

TEST(Stroke, LeavesARoundSpotWhereASmallBrushClicksOftenOnALightTone)
{
    constexpr int tone = 215, clicks = 40;
    for (const PaintMethod method : {PaintMethod::IncreaseDensity, PaintMethod::RemoveDensity}) {
        SmallHost host(100, 100, tone * 0x010101);
        BrushVariant brush = SmallHost::PlainBrush();
        brush.pen_type = method;
        brush.opacity = 0.033f;
        brush.radius = 3;
        host.Use(brush);
        for (int i = 0; i < clicks; ++i)
            host.Stroke({SmallHost::At(50, 50)});
        for (const Point at : {Point{48, 50}, Point{52, 50}, Point{50, 48}, Point{50, 52}})
            EXPECT_GT(std::abs(int(host.Pixel(at.h, at.v) & 0xFF) - tone), 4)
                << int(method) << " " << at.h << " " << at.v;
    }
}
