#include "tests/bristlon/small_host.h"

#include "bristlon/wet/blur.h"
#include "bristlon/wet/digital_wet.h"

using namespace bristlon;

namespace
{

constexpr uint32_t white = 0xFFFFFF;

BrushVariant wet_brush(PaintMethod method)
{
    BrushVariant brush = SmallHost::PlainBrush();
    brush.pen_type = method;
    brush.post_diffuse = 1;
    return brush;
}

} // namespace

TEST(DigitalWet, KeepsPaintBesideThePixelsUntilItDries)
{
    SmallHost host(300, 300);
    host.Use(wet_brush(PaintMethod::GrainDigitalWetSubtractive));
    host.SetColor(0x2040C0);
    host.Stroke({SmallHost::At(100, 150), SmallHost::At(250, 150)});
    picture_record& document = host.Document();
    ASSERT_NE(document.digital_wet, nullptr);
    EXPECT_EQ(host.Pixel(170, 150), white);
    EXPECT_NE(SmallHost::Pixel(document.digital_wet_plane, 170, 150), 0u);

    document.digital_wet->SetWetRect(&document);
    EXPECT_FALSE(document.digital_wet->AllDry());
    EXPECT_NEAR(document.digital_wet->GetWetRect().left, 90, 2);
    document.digital_wet->DryAll(&document, 0);
    EXPECT_NE(host.Pixel(170, 150), white);
    EXPECT_EQ(SmallHost::Pixel(document.digital_wet_plane, 170, 150), 0u);
    EXPECT_TRUE(document.digital_wet->AllDry());
}

TEST(DigitalWet, MarkersDryWithTheStrokeAndCanBeUndone)
{
    SmallHost host(300, 300);
    const std::vector<uint32_t> before = host.Pixels();
    host.Use(wet_brush(PaintMethod::GrainMarkerOpacity));
    host.Stroke({SmallHost::At(100, 150), SmallHost::At(250, 150)});
    EXPECT_NE(host.Pixel(170, 150), white);
    host.Undo();
    EXPECT_EQ(host.Pixels(), before);
}

TEST(DigitalWet, CreepingPaintIsUndoneWithItsStroke)
{
    SmallHost host(300, 300);
    BrushVariant brush = wet_brush(PaintMethod::GrainDigitalWetSubtractive);
    brush.post_diffuse = 8;
    host.Use(brush);
    picture_record& document = host.Document();
    host.Stroke({SmallHost::At(228, 150)}); // ends before the next tile, at 240
    document.digital_wet->ApplyEffects(&document, &document, {138, 216, 162, 240}, true, true);
    document.digital_wet->SetWetRect(&document);
    ASSERT_GE(document.digital_wet->GetWetRect().right, 240);
    host.Undo();
    document.digital_wet->SetWetRect(&document);
    EXPECT_TRUE(document.digital_wet->AllDry());
}

TEST(DigitalWet, DoesNotCreepOutOfTheSelection)
{
    SmallHost host(300, 300);
    picture_record& document = host.Document();
    document.path_mode = true;
    constexpr int16_t edge = 160;
    SmallHost::Fill(document.pixels, {0, 0, 300, edge}, 0xFFFFFFFF);
    BrushVariant brush = wet_brush(PaintMethod::GrainDigitalWetSubtractive);
    brush.post_diffuse = 8;
    host.Use(brush);
    host.Stroke({SmallHost::At(edge, 150)}); // half of it inside
    document.digital_wet->ApplyEffects(&document, &document, {138, 148, 162, 172}, true, true);
    document.digital_wet->SetWetRect(&document);
    EXPECT_LT(document.digital_wet->GetWetRect().left, 148);
    EXPECT_EQ(document.digital_wet->GetWetRect().right, edge - 1);
}

TEST(Blur, LeavesAUniformImageAndSpreadsASpot)
{
    constexpr int side = 16;
    std::vector<uint32_t> pixels(side * side, 0x40302010), scratch(pixels.size());
    BlurImage{side, side, pixels.data(), scratch.data()}.Blur(5);
    EXPECT_THAT(pixels, testing::Each(0x40302010u));

    std::vector<float> cells(side * side), work(cells.size());
    cells[8 * side + 8] = 1;
    FloatImage{side, side, cells.data(), work.data()}.Blur(2);
    EXPECT_FLOAT_EQ(cells[8 * side + 8], 0.25f);
    EXPECT_FLOAT_EQ(cells[8 * side + 7], 0.125f);
    FloatImage{1, side, cells.data(), work.data()}.Blur(100); // too small to blur
    EXPECT_EQ(cells[0], 0);
}
