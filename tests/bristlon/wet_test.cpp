#include "tests/bristlon/small_host.h"

#include "bristlon/host/canvas_reach.h"
#include "bristlon/wet/blur.h"
#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"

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
    PictureRecord& document = host.Document();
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

// Washes of two colours that cross while they are wet.
class WashTest : public testing::Test
{
protected:
    void Use(bool mixes)
    {
        BrushVariant brush = wet_brush(PaintMethod::GrainDigitalWetSubtractive);
        brush.use_feature_map = mixes;
        brush.post_diffuse = 0;
        brush.opacity = 0.3f;
        brush.advance = 0.1f;
        host.Use(brush);
    }
    void Wash(uint32_t color, std::vector<BrushSavePnt> points = {SmallHost::At(100, 150), SmallHost::At(260, 150)})
    {
        host.SetColor(color);
        host.Stroke(points);
    }
    std::vector<uint32_t> Wet()
    {
        std::vector<uint32_t> cells(300 * 300);
        const Rect whole = host.Document().Whole();
        host.Document().digital_wet_plane->pb_get_rect(&whole, cells.data());
        return cells;
    }
    uint32_t Middle() { return SmallHost::Pixel(host.Document().digital_wet_plane, 200, 150); }
    static int Channel(uint32_t cell, int shift) { return int(cell >> shift & 0xFF); }

    static constexpr uint32_t blue = 0x2050A0, yellow = 0xE8D020;
    SmallHost host{300, 300};
};

TEST_F(WashTest, YellowOverWetBlueIsGreenWhereWashesMix)
{
    for (const auto& [first, second] : {std::pair(blue, yellow), std::pair(yellow, blue)}) {
        Use(true);
        Wash(first);
        Wash(second);
        const uint32_t mixed = Middle();
        EXPECT_LT(Channel(mixed, 16), 100);
        EXPECT_LT(Channel(mixed, 0), 100);
        EXPECT_GT(Channel(mixed, 8), Channel(mixed, 16) + 20);
        EXPECT_GT(Channel(mixed, 8), Channel(mixed, 0) + 20);
        host.Document().digital_wet->DryAll(&host.Document(), 0);
    }
    Use(false);
    Wash(blue);
    Wash(yellow);
    EXPECT_GT(Channel(Middle(), 16), 200);
}

TEST_F(WashTest, BlueOverWetRedIsADullPurple)
{
    Use(true);
    Wash(0xC02030);
    Wash(blue);
    const uint32_t mixed = Middle();
    EXPECT_GT(Channel(mixed, 16), Channel(mixed, 8));
    EXPECT_GT(Channel(mixed, 0), Channel(mixed, 8));
}

TEST_F(WashTest, AWashOverItselfStaysEven)
{
    Use(true);
    Wash(blue);
    const uint32_t once = Middle();
    Wash(blue);
    Wash(blue);
    for (const int shift : {0, 8, 16, 24})
        EXPECT_NEAR(Channel(Middle(), shift), Channel(once, shift), 3) << shift;
}

TEST_F(WashTest, IsAsFullAtItsEndsAndWhereItCrossesItself)
{
    Use(true);
    Wash(blue, {SmallHost::At(60, 150), SmallHost::At(260, 150), SmallHost::At(200, 60), SmallHost::At(200, 250)});
    const picture_database& wet = host.Document().digital_wet_plane;
    const uint32_t end = SmallHost::Pixel(wet, 54, 150), once = SmallHost::Pixel(wet, 120, 150);
    for (const int shift : {0, 8, 16})
        for (const uint32_t cell : {end, once})
            EXPECT_NEAR(Channel(cell, shift), Channel(Middle(), shift), 25) << shift;
}

TEST_F(WashTest, PoolsGoOnBeyondTheEdgesOfAPattern)
{
    PictureRecord& document = host.Document();
    document.wrap_on = true;
    document.wrap_shift = 130;
    Use(true);
    for (const WrapKind kind : {WrapKind::Plain, WrapKind::ShiftedRows, WrapKind::ShiftedColumns}) {
        document.wrap_kind = kind;
        Wash(0xE080A0, {SmallHost::At(300, 20), SmallHost::At(300, 280)});
        Wash(0xE080A0, {SmallHost::At(20, 300), SmallHost::At(280, 300)});
        const auto green = [&](int h, int v) {
            const Point at = place_in_pattern(document, h, v);
            return Channel(SmallHost::Pixel(document.digital_wet_plane, at.h, at.v), 8);
        };
        for (int along = 30; along < 270; ++along) {
            EXPECT_NEAR(green(299, along), green(300, along), 6) << int(kind) << ' ' << along;
            EXPECT_NEAR(green(along, 299), green(along, 300), 6) << int(kind) << ' ' << along;
        }
        document.digital_wet->DryAll(&document, 0);
    }
}

TEST_F(WashTest, UndoLeavesTheFirstOfTwoWashes)
{
    Use(true);
    Wash(blue);
    const std::vector<uint32_t> first = Wet();
    Wash(yellow);
    host.Undo();
    EXPECT_EQ(Wet(), first);
}

TEST_F(WashTest, WhatDriesDuringAStrokeDoesNotComeBack)
{
    Use(true);
    Wash(blue);
    host.SetColor(yellow);
    const BrushSavePnt start = SmallHost::At(120, 150), end = SmallHost::At(250, 150);
    Bristlon_brush_first_point(&start, host.params, host.hose, false);
    host.Document().digital_wet->DryAll(&host.Document(), 0);
    Bristlon_brush_next_point(&end, host.params, host.hose, false);
    Bristlon_brush_draw_end();
    EXPECT_GT(Channel(Middle(), 16), 200);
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
    PictureRecord& document = host.Document();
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
    PictureRecord& document = host.Document();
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
    std::vector<uint32_t> pixels(side * side, 0x40302010);
    BlurImage{side, side, pixels.data()}.Blur(5);
    EXPECT_THAT(pixels, testing::Each(0x40302010u));

    std::vector<float> cells(side * side);
    cells[8 * side + 8] = 1;
    FloatImage{side, side, cells.data()}.Blur(2);
    EXPECT_FLOAT_EQ(cells[8 * side + 8], 0.25f);
    EXPECT_FLOAT_EQ(cells[8 * side + 7], 0.125f);
    FloatImage{1, side, cells.data()}.Blur(100); // too small to blur
    EXPECT_EQ(cells[0], 0);
}

TEST(Blur, TakesNoColourFromClearPixels)
{
    constexpr int side = 16;
    std::vector<uint32_t> pixels(side * side, 0xFF000000);
    for (size_t i = 0; i < pixels.size(); i += 2)
        pixels[i] = 0x0020C040;
    for (int times = 0; times < 300; ++times)
        BlurImage{side, side, pixels.data()}.Blur(5);
    for (const uint32_t pixel : pixels)
        ASSERT_EQ(pixel & 0xFFFFFF, 0x20C040u);
}
