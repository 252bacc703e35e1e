#include "bristlon/dynamic/bristles/bristle_brush.h"
#include "bristlon/dynamic/deposit.h"
#include "bristlon/engine/rake.h"
#include "bristlon/store/mixing.h"
#include "riplib/rip.h"
#include "tests/bristlon/small_host.h"

#include <gtest/gtest.h>
#include <omp.h>

using namespace bristlon;

namespace
{

BrushVariant bristle_brush(DabType type = DabType::CamelHair)
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.dab_type = type;
    brush.radius = 20;
    brush.feature_size = 2;
    brush.spread = 0.6f;
    return brush;
}

std::vector<BrushSavePnt> slanted_line()
{
    std::vector<BrushSavePnt> points;
    for (int i = 0; i <= 20; ++i)
        points.push_back(SmallHost::At(60 + 10 * i, 60 + 8 * i, 0.8));
    return points;
}

} // namespace

TEST(Deposit, StaysWithinTheChannels)
{
    constexpr int32_t overshooting = 256 * 257;
    EXPECT_EQ(deposit_pixel(0xFFFFFF, 0x12000000, overshooting, false, SelectionKind::None), 0x12FFFFFFu);
    EXPECT_EQ(deposit_pixel(0x000000, 0x12FFFFFF, overshooting, false, SelectionKind::None), 0x12000000u);
    EXPECT_EQ(lerp_byte(255, 0, overshooting), 255);
    EXPECT_EQ(deposit_pixel(0xFFFFFF, 0x123456, 0, false, SelectionKind::None), 0x123456u);
    EXPECT_EQ(deposit_pixel(0xFFFFFF, 0x00123456, full_amount, false, SelectionKind::ByMask), 0x00123456u);
}

TEST(BristleBrush, PaintsTheSameOnAnyNumberOfThreads)
{
    for (const DabType type : {DabType::CamelHair, DabType::PaletteKnife, DabType::BristleSpray}) {
        std::vector<uint32_t> pictures[2];
        for (int threads : {1, 4}) {
            omp_set_num_threads(threads);
            SmallHost host(300, 300);
            BrushVariant brush = bristle_brush(type);
            brush.radius = 40;
            brush.feature_size = 0.5f;
            brush.bleed = 0.5f;
            brush.resat = 0.5f;
            SmallHost::Fill(host.Document().pixels, {0, 100, 300, 140}, 0xFF8000);
            host.Use(brush);
            host.Stroke({SmallHost::At(30, 40), SmallHost::At(150, 170), SmallHost::At(270, 60)}); // long ways
            pictures[threads > 1] = host.Pixels();
        }
        omp_set_num_threads(omp_get_num_procs());
        EXPECT_TRUE(pictures[0] == pictures[1]) << int(type);
    }
}

TEST(BristleBrush, UndoGivesBackEveryPixel)
{
    SmallHost host(300, 300);
    BrushVariant brush = bristle_brush();
    brush.jitter = 2; // throws bristles far from their places
    host.Use(brush);
    const std::vector<uint32_t> before = host.Pixels();
    host.Stroke(slanted_line());
    EXPECT_NE(host.Pixels(), before);
    host.Undo();
    EXPECT_EQ(host.Pixels(), before);
}

TEST(BristleBrush, GoesOnBeyondTheEdgeOfAPattern)
{
    SmallHost host(300, 300);
    host.Document().wrap_on = true;
    host.Use(bristle_brush());
    host.Stroke({SmallHost::At(0, 100), SmallHost::At(0, 200)});
    const auto is_painted = [&](int from, int to) {
        bool any = false;
        for (int h = from; h < to; ++h)
            any |= host.Pixel(h, 150) != 0xFFFFFF;
        return any;
    };
    EXPECT_TRUE(is_painted(0, 15));
    EXPECT_TRUE(is_painted(285, 300));
    EXPECT_FALSE(is_painted(100, 200));
}

TEST(BristleBrush, HasOneBristleAtLeastAndTenThousandAtMost)
{
    const auto count = [](float radius, float feature_size) {
        SmallHost host(50, 50);
        BrushVariant brush = bristle_brush();
        brush.radius = radius;
        brush.feature_size = feature_size;
        host.Use(brush);
        DynamicBrushShared shared;
        CBristleBrush probe(0, shared);
        probe.Reload();
        return probe.bristles().size();
    };
    EXPECT_EQ(count(0.1f, 50), 1u);
    EXPECT_LE(count(2000, 0.1f), 10100u);
    EXPECT_GT(count(2000, 0.1f), 9900u);
}

TEST(Rake, LaysSeparateTracksAndStopsAtItsThirtyBristles)
{
    SmallHost host(400, 200);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.stroke_type = StrokeType::Rake;
    brush.radius = 2;
    brush.bristle_scale = 10;
    brush.contact_angle = 1.5f;
    brush.njitter = 500;
    brush.turn = 1;
    host.Use(brush);
    std::vector<BrushSavePnt> line;
    for (int x = 40; x <= 360; x += 8)
        line.push_back(SmallHost::At(x, 100));
    host.Stroke(line);
    int tracks = 0;
    for (int y = 1; y < 200; ++y)
        tracks += host.Pixel(250, y) != 0xFFFFFF && host.Pixel(250, y - 1) == 0xFFFFFF;
    EXPECT_GT(tracks, 3);
}

namespace
{

BrushVariant single_bristle()
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.stroke_type = StrokeType::Rake;
    brush.profile = DabProfile::Trapezoid;
    brush.njitter = 1;
    brush.contact_angle = 3;
    return brush;
}

std::vector<BrushSavePnt> level_line(int step)
{
    std::vector<BrushSavePnt> line;
    for (int x = 40; x <= 360; x += step)
        line.push_back(SmallHost::At(x, 50));
    return line;
}

} // namespace

TEST(Rake, AddsFaintDabsUpToAnEvenLine)
{
    SmallHost host(400, 100);
    BrushVariant brush = single_bristle();
    brush.opacity = 0.001f; // a quarter of a grey level
    brush.advance = brush.min_advance = 0.02f;
    host.Use(brush);
    host.Stroke(level_line(8));
    uint32_t darkest = 255, lightest = 0;
    for (int x = 150; x < 250; ++x) {
        darkest = std::min(darkest, host.Pixel(x, 50) & 0xFF);
        lightest = std::max(lightest, host.Pixel(x, 50) & 0xFF);
    }
    EXPECT_LT(lightest, 250u);
    EXPECT_LT(lightest - darkest, 40u);
}

TEST(Rake, LaysItsDabsFurtherApartWhereItIsLarge)
{
    const auto dabs = [](float radius) {
        SmallHost host(400, 100);
        BrushVariant brush = single_bristle();
        brush.radius = radius;
        brush.advance = brush.min_advance = 0.1f;
        host.Use(brush);
        host.Stroke(level_line(8));
        return int(host.painted.size());
    };
    EXPECT_NEAR(dabs(4), 3200, 40);
    EXPECT_NEAR(dabs(40), 320, 10);
}

TEST(Rake, LeavesADabOfEachBristleWhereItOnlyComesDown)
{
    SmallHost host(200, 200);
    BrushVariant brush = SmallHost::PlainBrush();
    brush.stroke_type = StrokeType::Rake;
    brush.radius = 2;
    brush.bristle_scale = 10;
    brush.contact_angle = 1.5f;
    brush.njitter = 10;
    host.Use(brush);
    host.Stroke({SmallHost::At(100, 100)});
    int tracks = 0;
    for (int y = 1; y < 200; ++y)
        tracks += host.Pixel(100, y) != 0xFFFFFF && host.Pixel(100, y - 1) == 0xFFFFFF;
    EXPECT_GE(tracks, 3);
}

TEST(Rake, PaintsBySpeedWhateverCameBefore)
{
    SmallHost host(400, 100);
    BrushVariant brush = single_bristle();
    brush.opacity_animator = ExpressionSource::Velocity;
    brush.velocity_bias = 1;
    brush.use_brush_tracking = true;
    brush.brush_tracking_vscale = brush.brush_tracking_vpower = 1;
    host.Use(brush);
    const std::vector<uint32_t> blank = host.Pixels();
    bristlon::set_stroke_number(0);
    host.Stroke(level_line(8));
    const std::vector<uint32_t> first = host.Pixels();
    host.Undo();
    bristlon::set_stroke_number(0);
    host.Stroke(level_line(8));
    EXPECT_TRUE(first != blank);
    EXPECT_TRUE(host.Pixels() == first);
}

TEST(Rake, MixesWithTheMaskThatIsEditedAndNotWithColours)
{
    constexpr int width = 400, height = 100;
    SmallHost host(width, height); // white
    mask_channel mask;             // black
    adopt_database(mask.database, &host.Document(), RIP_instance().CreatePictureDatabase((width + 3) / 4, height, 0),
                   1);
    channel_item item;
    item.kind = ChannelKind::DocumentChannel;
    item.channel = &mask;
    host.SelectedChannel() = &item;
    BrushVariant brush = single_bristle();
    brush.resat = 0.5f;
    const auto value_after = [&](uint32_t color) {
        host.Use(brush);
        host.SetColor(color);
        host.Stroke(level_line(8));
        return mask.database->GetMaskPixel(50, 200) >> 24;
    };
    EXPECT_EQ(value_after(0x000000), 0u);
    EXPECT_GT(value_after(0xFFFFFF), 0u);
    host.SelectedChannel() = nullptr;
    dispose_database_ref(mask.database);
}
