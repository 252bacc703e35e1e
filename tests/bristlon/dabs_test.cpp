#include "tests/bristlon/small_host.h"

#include "bristlon/dabs/build.h"
#include "bristlon/dabs/dab_steps.h"
#include "bristlon/dabs/preview.h"
#include "bristlon/dabs/profiles.h"
#include "bristlon/dabs/round_mask.h"
#include "bristlon/dabs/static_bristles.h"
#include "bristlon/dabs/turned_cell.h"
#include "bristlon/engine/plugin_suite.h"
#include "bristlon/shared/fixed_math.h"
#include "riplib/picture_database.h"

#include <numeric>

using namespace bristlon;

TEST(DabSteps, CountWhatTheVariantAsksFor)
{
    BrushVariant brush = SmallHost::PlainBrush();
    EXPECT_EQ(DabSteps(brush).Count(), 1);

    brush.min_radius_fraction = 0.5f;
    brush.radius_log = 1.1f;
    const DabSteps sizes(brush);
    EXPECT_EQ(sizes.sizes, 8); // ln 2 / ln 1.1 steps, and one
    EXPECT_NEAR(sizes.Radius(0) / 65536.0, 5, 0.01);
    EXPECT_NEAR(sizes.Radius(7) / 65536.0, 10, 0.02);

    brush.min_radius_fraction = 1;
    brush.max_x_squeeze = 1;
    brush.min_x_squeeze = 0.001f;
    brush.squeeze_log = 1.5f;
    const DabSteps squeezes(brush);
    EXPECT_GT(squeezes.squeezes, 1);
    EXPECT_GE(squeezes.SqueezeAt(squeezes.squeezes - 1).x * 10, 0x10000); // a pixel at least
}

TEST(Profiles, WaterColourMarksItsRimByEvenValues)
{
    EXPECT_EQ(watercolor_edge_value(0, 6), 0);
    EXPECT_EQ(watercolor_edge_value(0.7, 6) & 1, 0);
    EXPECT_EQ(watercolor_edge_value(1.5, 6), 255);
    EXPECT_EQ(watercolor_edge_value(5, 6), 65);
}

TEST(BuildBrush, RefusesWhatItCannotBuild)
{
    SmallHost host(100, 100);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.dab_type = DabType::Captured;
    EXPECT_EQ(host.Use(brush), kBrushNoCapturedDab);
    brush.dab_type = DabType::Circular;
    brush.radius = 20000;
    EXPECT_EQ(host.Use(brush), kBrushNoMemory);
    EXPECT_THAT(host.alerts, testing::ElementsAre(292, 11));
    host.Stroke({SmallHost::At(50, 50)}); // with the dabs of before
}

TEST(CapturedDab, TurnsAndKeepsItsCorners)
{
    constexpr uint8_t left_half[] = {255, 0};
    RoundShape shape;
    shape.radius = 10 << 16;
    shape.squeeze = {fixed_one, fixed_one};
    shape.thinness = fixed_one;
    shape.captured = {left_half, 1, 2};
    const auto value = [&](int h, int v) {
        const DabMask mask = render_round_mask(shape, 0, 0);
        return int(mask.row(mask.centre_row + v)[mask.centre_column + h]);
    };
    EXPECT_GT(value(-7, 0), 200);
    EXPECT_LT(value(7, 0), 50);
    shape.angle = fixed_two_pi / 4;
    shape.inverse = {0, -fixed_one, fixed_one, 0};
    EXPECT_GT(value(0, 7), 200);
    EXPECT_LT(value(0, -7), 50);
    constexpr Fixed diagonal = 46341;
    shape.angle = fixed_two_pi / 8;
    shape.inverse = {diagonal, -diagonal, diagonal, diagonal};
    EXPECT_GT(value(-12, 0) + value(0, 12), 200); // a corner
}

static int paint_in(const DabMask& mask)
{
    int sum = 0;
    for (int row = 0; row < mask.rows; ++row)
        sum += std::accumulate(mask.row(row), mask.row(row) + mask.columns, 0);
    return sum;
}

// What a row of them leaves where no pixel's middle lies under it.
TEST(RoundDab, OfLessThanAPixelLeavesNoGaps)
{
    const WaterColorEdge edge = watercolor_edge(1);
    for (const DabProfile profile : {DabProfile::Trapezoid, DabProfile::Pencil}) {
        RoundShape shape;
        shape.edge = &edge;
        shape.radius = 0x7000;
        shape.squeeze = {fixed_one, fixed_one};
        shape.thinness = fixed_one;
        shape.profile = profile;
        shape.inverse = {fixed_one, 0, 0, fixed_one};
        const auto paint = [&](Fixed phase) { return paint_in(render_round_mask(shape, phase, phase)); };
        const int on_pixel = paint(0), between_pixels = paint(0x8000);
        EXPECT_GT(between_pixels, on_pixel / 2) << int(profile);
        EXPECT_LT(between_pixels, on_pixel * 2) << int(profile);
    }
}

TEST(StaticBristles, StayAllAtTheRimWhereverTheDabLies)
{
    const SmallHost host(100, 100);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.radius = 20;
    brush.speckle_scale = 4;
    brush.factor = 0.4f;
    brush.use_feature_map = true;
    brush.min_feature_map = brush.max_feature_map = 1;
    const auto paint = [&](double phase) {
        return paint_in(render_static_bristle_mask(brush, 20 << 16, phase, phase));
    };
    const int whole = paint(0);
    for (const double phase : {0.25, 0.5, 0.75})
        EXPECT_NEAR(paint(phase), whole, whole * 0.01) << phase;
}

// The two mix differently where dabs overlap.
TEST(RoundDab, TellsTheInsideOfAWashFromItsRimAlsoWhereItIsThin)
{
    const WaterColorEdge edge = watercolor_edge(20);
    RoundShape shape;
    shape.edge = &edge;
    shape.radius = 20 << 16;
    shape.squeeze = {fixed_one, fixed_one};
    shape.profile = DabProfile::WaterColor;
    for (shape.thinness = 1300; shape.thinness < fixed_one / 20; shape.thinness += 200) {
        const DabMask mask = render_round_mask(shape, 0, 0);
        const uint8_t* row = mask.row(mask.centre_row);
        EXPECT_EQ(row[mask.centre_column] & 1, 1) << shape.thinness;
        int rim = mask.centre_column;
        while (row[rim + 1] != 0)
            ++rim;
        EXPECT_EQ(row[rim] & 1, 0) << shape.thinness;
    }
}

TEST(StaticBristles, ThickenWithTheBrushThatWantsIt)
{
    const SmallHost host(100, 100);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.radius = 100;
    brush.speckle_scale = 4;
    brush.factor = 0.4f;
    const auto hairs_across = [&] {
        const DabMask mask = render_static_bristle_mask(brush, 100 << 16, 0, 0);
        int hairs = 0;
        for (int row = 0; row < mask.rows; ++row)
            for (int column = 1; column < mask.columns; ++column)
                hairs += mask.row(row)[column - 1] == 0 && mask.row(row)[column] != 0;
        return hairs;
    };
    const int thin = hairs_across();
    brush.min_feature_map = 1;
    brush.max_feature_map = 5;
    brush.min_feature_rad = 1;
    brush.max_feature_rad = 100;
    EXPECT_EQ(hairs_across(), thin);
    brush.use_feature_map = true;
    EXPECT_LT(hairs_across(), thin / 3);
}

TEST(Preview, DrawsTheDabOverItsBackground)
{
    constexpr int side = 40;
    SmallHost host(100, 100);
    std::vector<uint32_t> pixels(side * side, 0x12345678);
    display_brush_dab(nullptr, 8 << 16, 0, reinterpret_cast<uint8_t*>(pixels.data()), side, side, side * 4);
    EXPECT_EQ(pixels[20 * side + 20], 0u);
    EXPECT_EQ(pixels[0], 0x12345678u);
    std::fill(pixels.begin(), pixels.end(), 0xFFFFFF);
    brush_fpu(pixels.data(), side, side, side * 4, 0x10000);
    EXPECT_EQ(pixels[20 * side + 20], 0u);
    EXPECT_EQ(pixels[20 * side + 35], 0xFFFFFFu);
}

TEST(TurnedCell, ExchangesItsSidesWithAQuarterTurn)
{
    const Fixed centre[] = {20 << 16, 10 << 16}, position[] = {100 << 16, 100 << 16};
    const TurnedCell upright({0, 0, 20, 40}, centre, position, 0x10000, 0);
    EXPECT_EQ(upright.Bounds(), (Rect{90, 80, 110, 120}));
    EXPECT_EQ(upright.SourceOf(80, 90).x, 0x8000);
    const TurnedCell turned({0, 0, 20, 40}, centre, position, 0x10000, 0x4000);
    EXPECT_EQ(turned.Bounds(), (Rect{80, 90, 120, 110}));
}

TEST(ImageHose, LaysItsCellsInTurn)
{
    constexpr uint32_t colors[] = {0xFF0000, 0x00FF00, 0x0000FF};
    SmallHost host(200, 100);
    PictureRecord& nozzle = host.SetCloneSource(30, 10, 0);
    for (int16_t i = 0; i < 3; ++i)
        SmallHost::Fill(nozzle.pixels, {0, int16_t(10 * i), 10, int16_t(10 * i + 10)}, colors[i]);
    int16_t counter = 0;
    host.hose = {.columns = 3, .width = 10, .height = 10, .rank_counts = {3, 1, 1}, .rank_dimensions = 1};
    host.hose.rank_counters[0] = &counter;
    host.hose.nozzle = &nozzle;
    BrushVariant brush = SmallHost::PlainBrush();
    brush.stroke_type = StrokeType::DuridAzar;
    brush.radius = 5;
    brush.advance = 4; // 20 pixels
    brush.rank1_animator = ExpressionSource::Sequential;
    host.Use(brush);
    host.Stroke({SmallHost::At(20, 50), SmallHost::At(65, 50)});
    EXPECT_EQ(host.Pixel(20, 50), colors[1]);
    EXPECT_EQ(host.Pixel(40, 50), colors[2]);
    EXPECT_EQ(host.Pixel(60, 50), colors[0]);
    EXPECT_EQ(host.Pixel(30, 50), 0xFFFFFFu);
}

TEST(ImageHose, ChoosesTheFirstImageByTheStrokeToo)
{
    constexpr uint32_t colors[] = {0xFF0000, 0x00FF00, 0x0000FF, 0x808080};
    SmallHost host(200, 200);
    PictureRecord& nozzle = host.SetCloneSource(40, 10, 0);
    for (int16_t i = 0; i < 4; ++i)
        SmallHost::Fill(nozzle.pixels, {0, int16_t(10 * i), 10, int16_t(10 * i + 10)}, colors[i]);
    host.hose = {.columns = 4, .width = 10, .height = 10, .rank_counts = {4, 1, 1}, .rank_dimensions = 1};
    host.hose.nozzle = &nozzle;
    BrushVariant brush = SmallHost::PlainBrush();
    brush.stroke_type = StrokeType::DuridAzar;
    brush.radius = 5;
    brush.advance = 4;
    brush.rank1_animator = ExpressionSource::Angle;
    host.Use(brush);
    const auto first_image = [&](double h, double v) {
        host.Stroke(
            {SmallHost::At(100, 100), SmallHost::At(100 + h / 2, 100 + v / 2), SmallHost::At(100 + h, 100 + v)});
        EXPECT_EQ(host.Pixel(100, 100), host.Pixel(100 + int(h * 0.8), 100 + int(v * 0.8))) << h << ' ' << v;
        return host.Pixel(100, 100);
    };
    const uint32_t down = first_image(5, 50), up = first_image(5, -50);
    EXPECT_NE(down, up);

    SmallHost::Fill(host.Target().pixels, host.Target().Whole(), 0xFFFFFF);
    host.Stroke({SmallHost::At(100, 100)});
    EXPECT_NE(host.Pixel(100, 100), 0xFFFFFFu) << "a click";
}

// Nozzles from layers are cut tight.
TEST(ImageHose, TurnsImagesWithSmoothEdges)
{
    constexpr uint32_t black = 0, white = 0xFFFFFF;
    SmallHost host(200, 200);
    host.hose = {.columns = 1, .width = 80, .height = 80, .rank_counts = {1, 1, 1}, .rank_dimensions = 1};
    host.hose.nozzle = &host.SetCloneSource(80, 80, black);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.stroke_type = StrokeType::DuridAzar;
    brush.radius = 40;
    brush.base_angle = 0.3f;
    host.Use(brush);
    host.Stroke({SmallHost::At(100, 100)});
    double covered = 0;
    int between = 0;
    for (const uint32_t pixel : host.Pixels()) {
        covered += 1 - (pixel & 0xFF) / 255.0;
        between += (pixel & 0xFFFFFF) != black && (pixel & 0xFFFFFF) != white;
    }
    EXPECT_NEAR(covered, 80 * 80, 20);
    EXPECT_GT(between, 4 * 60);
}

TEST(ImageHose, AlignsSmallerCellsToo)
{
    constexpr uint32_t red = 0xFF0000, white = 0xFFFFFF;
    SmallHost host(100, 100);
    PictureRecord& nozzle = host.SetCloneSource(20, 20, red);
    host.hose = {.columns = 1, .width = 20, .height = 20, .rank_counts = {1, 1, 1}, .rank_dimensions = 1};
    host.hose.nozzle = &nozzle;
    host.hose.align_to_grid = true;
    BrushVariant brush = SmallHost::PlainBrush();
    brush.stroke_type = StrokeType::DuridAzar;
    brush.radius = 5; // cells of ten pixels, about 20, 30, 40 ...
    host.Use(brush);
    host.Stroke({SmallHost::At(27, 52), SmallHost::At(28, 52)});
    EXPECT_EQ(host.Pixel(33, 47), red);
    EXPECT_EQ(host.Pixel(23, 50), white);
    EXPECT_EQ(host.Pixel(30, 57), white);

    constexpr int margin = 7;
    PictureRecord& layer = host.AddLayer(CruiserType::Image, margin); // the grid is the document's
    for (const int radius : {5, 10}) {
        SmallHost::Fill(layer.pixels, layer.Whole(), white);
        brush.radius = float(radius);
        host.Use(brush);
        host.Stroke({SmallHost::At(margin + 27, margin + 52), SmallHost::At(margin + 28, margin + 52)});
        const int left = radius == 5 ? 25 : 20, top = radius == 5 ? 45 : 40;
        EXPECT_EQ(host.Pixel(margin + left, margin + top), red) << radius;
        EXPECT_EQ(host.Pixel(margin + left - 1, margin + top), white) << radius;
        EXPECT_EQ(host.Pixel(margin + left, margin + top - 1), white) << radius;
    }
}

TEST(Dabs, LookTheSameWhereverTheyLieOnTiles)
{
    const auto dab_around = [](int h, float radius) {
        SmallHost host(600, 70);
        host.AddLayer();
        BrushVariant brush = SmallHost::PlainBrush();
        brush.pen_type = PaintMethod::FlatOverwrite;
        brush.radius = radius;
        host.Use(brush);
        host.Stroke({SmallHost::At(h, 35), SmallHost::At(h + 1, 35)});
        std::vector<uint32_t> pixels(70 * 70);
        const Rect around = {0, int16_t(h - 35), 70, int16_t(h + 35)};
        host.Target().pixels->pb_get_rect(&around, pixels.data());
        return pixels;
    };
    for (const float radius : {1, 5, 20}) {
        const std::vector<uint32_t> expected = dab_around(100, radius);
        for (const int h : {205, 219, 230, 235, 239, 240, 241, 250, 475})
            EXPECT_EQ(dab_around(h, radius), expected) << radius << " at " << h;
    }
}

TEST(PluginSuite, RowsFitIntoTheBufferThatPluginsAreGiven)
{
    static int longest;
    longest = 0;
    SmallHost host(100, 100);
    AIBrushSuite suite{};
    Bristlon_qelBrushInit(suite);
    suite.set_store_kind(
        [](const StoreRowRec& run, const BrushStateRec&) { longest = std::max<int>(longest, run.count); },
        StoreKind::Plain);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.pen_type = PaintMethod(first_plugin_method);
    host.Use(brush);
    host.Stroke({SmallHost::At(50, 50), SmallHost::At(60, 50)});
    DabBuffer buffer;
    EXPECT_EQ(suite.thread_buffers(0, &buffer), 0);
    EXPECT_GT(longest, 0);
    EXPECT_LE(longest, buffer.width);
}

TEST(PluginSuite, TellsTheBrushInItsFixedRecord)
{
    SmallHost host(100, 100);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.stroke_type = StrokeType::Multi;
    host.Use(brush);
    AIBrushSuite suite{};
    Bristlon_qelBrushInit(suite);
    BrushSnapshot record;
    EXPECT_EQ(suite.snapshot(&record), 0);
    EXPECT_EQ(record[168], uint8_t(StrokeType::Multi)); // the last field
    DabBuffer buffer;
    EXPECT_EQ(suite.thread_buffers(-1, &buffer), plugin_parameter_error);
    EXPECT_EQ(suite.thread_buffers(0, &buffer), 0);
    EXPECT_EQ(buffer.width, 24);
}
