#include <gtest/gtest.h>

#include "platform/drawing/graphics.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_colours.h"
#include "tavolin/colour/mixer_files.h"
#include "tavolin/colour/mixer_pad.h"
#include "tavolin/colour/mixer_palette.h"
#include "tavolin/colour/mixer_panel.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/colour/mixer_pixels.h"
#include "tavolin/upcalls/event_loop.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace
{

constexpr uint32_t red = 0xFFFF0000;

struct Mixer : testing::Test {
    void SetUp() override
    {
        current_colors().selected = &current_colors().main;
        mixer_colours_off();
        ASSERT_TRUE(pad.Create());
        pad.Clear();
    }
    void TearDown() override { std::filesystem::remove(file); }

    void Stroke(CColorMixToolBase& brush, FloatPoint from, FloatPoint to)
    {
        constexpr int steps = 20;
        brush.StrokeDown(pad.Pixels(), {from});
        for (int i = 1; i <= steps; ++i)
            brush.StrokeMove(pad.Pixels(), {from + (to - from) * (float(i) / steps)});
        brush.StrokeUp(pad.Pixels(), {to});
    }
    void Fill(int left, int top, int right, int bottom, uint32_t paint)
    {
        for (int y = top; y < bottom; ++y)
            std::fill_n(&pad.Pixels()[size_t(y) * mixer_side + size_t(left)], right - left, paint);
    }
    bool IsEmpty()
    {
        return std::ranges::all_of(pad.Pixels(), [](uint32_t pixel) { return alpha_of(pixel) == 0; });
    }
    void Write(const std::string& text) { std::ofstream(file, std::ios::binary) << text; }
    std::wstring Path() const { return to_wide(file); }

    CColorMixerPad& pad = CColorMixerPad::Instance();
    CColorMixOilPaint oil;
    CColorMixSmearTool knife;
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("mixer" + std::to_string(getpid()) + ".mxs");
};

} // namespace

TEST_F(Mixer, OilLaysTheCurrentColourWithoutGaps)
{
    current_colors().main.rgb = 0x2040C0;
    Stroke(oil, {200, 200}, {400, 300});
    for (int x = 240; x < 380; ++x)
        EXPECT_EQ(blend_over_background(pad.PixelAt(x, 200 + (x - 200) / 2) | 0x03000000, 0), 0xFF2040C0) << x;
    EXPECT_EQ(pad.PixelAt(300, 300), 0u);
}

// Rows of light pixels with paint on both sides: a few stand between the bristles at both ends of a stroke.
TEST_F(Mixer, OilHasNoCracksWhereTheBrushTurns)
{
    oil.SetBrushSize(48);
    for (int stroke = 0; stroke < 80; ++stroke) {
        pad.Clear();
        const float radius = 30 + float(stroke % 5) * 25, step = 4 + float(stroke % 7) * 2;
        const auto on_arc = [&](float way) {
            const float angle = float(stroke) * 0.7f + way / radius;
            return FloatPoint{std::round(300 + radius * std::cos(angle)), std::round(300 + radius * std::sin(angle))};
        };
        constexpr float length = 90;
        oil.StrokeDown(pad.Pixels(), {on_arc(0)});
        for (float way = step; way < length; way += step)
            oil.StrokeMove(pad.Pixels(), {on_arc(way)});
        oil.StrokeUp(pad.Pixels(), {on_arc(length)});
        const auto covered = [&](int x, int y) { return alpha_of(pad.PixelAt(x, y)) > 240; };
        int cracked = 0;
        for (int y = 100; y < 500; ++y)
            for (int x = 100; x < 500; ++x)
                cracked += alpha_of(pad.PixelAt(x, y)) < 160 &&
                           ((covered(x - 2, y) && covered(x + 2, y)) || (covered(x, y - 2) && covered(x, y + 2)));
        EXPECT_LT(cracked, 20) << "stroke " << stroke;
    }
}

TEST_F(Mixer, KnifeOnlyMovesWhatLiesOnThePad)
{
    Stroke(knife, {200, 200}, {400, 200});
    EXPECT_TRUE(IsEmpty());
    Fill(280, 150, 300, 250, red);
    Stroke(knife, {240, 200}, {360, 200});
    EXPECT_EQ(pad.PixelAt(260, 200), 0u);
    EXPECT_GT(alpha_of(pad.PixelAt(310, 200)), 0u);
    EXPECT_EQ(pad.PixelAt(310, 200) & 0xFFFF, 0u);
}

TEST_F(Mixer, PaintKeepsItsPlaceInViewsOfOtherHeights)
{
    constexpr int width = 200, unseen = -1;
    const auto first_painted_row = [](CColorMixerBuddy& panel, int height) {
        NativeBitmap shown(width, height);
        {
            Graphics graphics(shown);
            panel.Draw(graphics, {0, 0, width, height});
        }
        const auto paint = std::find(shown.Row(0), shown.Row(height), red);
        return paint == shown.Row(height) ? unseen : int(paint - shown.Row(0)) / width;
    };
    mixer_load_saved();
    pad.Clear();
    pad.SetView({});
    Fill(750, 670, 800, 690, red); // above the middle
    CColorMixerBuddy panel;
    EXPECT_EQ(first_painted_row(panel, 300), 20);
    EXPECT_EQ(first_painted_row(panel, 100), 20);
    EXPECT_EQ(first_painted_row(panel, 300), 20);
    pad.SetView({});
    CColorMixerBuddy next_session;
    EXPECT_NE(first_painted_row(next_session, 100), unseen);
    pad.SetView({});
}

using MixerOnScreen = DocumentOnScreen;

TEST_F(MixerOnScreen, ShowsPaintOfTheSessionBefore)
{
    CColorMixerPad& pad = CColorMixerPad::Instance();
    ASSERT_TRUE(pad.Create());
    mixer_load_saved();
    pad.Clear();
    pad.SetView({});
    for (size_t y = 530; y < 560; ++y) // a low view of the pad's middle does not reach it
        std::fill_n(&pad.Pixels()[y * mixer_side + 750], 100, red);
    const std::wstring kept = GetContentsManager().GetFolderPath(FolderKind::User) + L"Mixer Pad.mxs";
    ASSERT_TRUE(WriteMixerPadFile(kept));
    mixer_reset_for_workspace();
    constexpr RECT place = {700, 0, 940, 330};
    MixerPalette palette;
    palette.SetBounds(place);
    palette.Show(true);
    EventRecord event;
    while (GetNextEvent(everyEvent, &event))
        MainDispatcher::Instance().DispatchEvent(event, nullptr);
    int painted = 0;
    for (int y = place.top; y < place.bottom; ++y)
        for (int x = place.left; x < place.right; ++x)
            painted += (screen.Pixel(x, y) & 0xFFFFFF) == (red & 0xFFFFFF);
    EXPECT_GT(painted, 1000);
    std::filesystem::remove(to_path(kept));
    pad.Clear();
    pad.SetView({});
}

TEST_F(Mixer, ClickTwiceAtOnePlaceAndStrokesAcrossTheEdgeStayOnThePad)
{
    for (const FloatPoint place : {FloatPoint{0, 0}, {0, 0}, {1599, 1599}, {1599, 1599}})
        Stroke(oil, place, place);
    Stroke(oil, {5, 5}, {1598, 0});
    Stroke(oil, {800, 800}, {800, 800});
    Stroke(oil, {800, 800}, {860, 800});
    EXPECT_GT(alpha_of(pad.PixelAt(830, 800)), 0u); // the way still has a direction
}

TEST_F(Mixer, BrushTakesTheColoursOfAField)
{
    Fill(0, 0, 100, 100, red);
    sample_pad_grid({0, 0}, 12);
    BristleColours strip;
    bool reversed = false;
    ASSERT_TRUE(mixer_strip(strip, reversed));
    EXPECT_EQ(std::ranges::count(strip, red), bristle_count);
    EXPECT_EQ(mixer_colour_at(1, -1), red);
    mixer_colours_off();
    EXPECT_FALSE(mixer_strip(strip, reversed));
}

TEST_F(Mixer, PadComesBackFromItsFile)
{
    Fill(0, 0, 1, 1, 0x0A0D0102); // looks like ends of lines
    Fill(1599, 1599, 1600, 1600, red);
    pad.SetView({0.5f, 0.25f, 0.75f, 0xFF102030});
    ASSERT_TRUE(WriteMixerPadFile(Path()));
    pad.Clear();
    pad.SetView({});
    ASSERT_TRUE(ReadMixerPadFile(Path()));
    EXPECT_EQ(pad.PixelAt(0, 0), 0x0A0D0102u);
    EXPECT_EQ(pad.PixelAt(1599, 1599), red);
    EXPECT_EQ(pad.View().scale, 0.5f);
    EXPECT_EQ(pad.View().pan_y, 0.75f);
    EXPECT_EQ(pad.View().background, 0xFF102030u);
}

TEST_F(Mixer, DamagedPadFilesDoNoHarm)
{
    const std::string pixels = "Mixer Image Binary data (AARRGGBB):\n";
    const std::string red_pixel = "\xFF\xFF" + std::string(2, '\0');
    for (const char* size : {"-5,  Mixer Height: 7", "1601,  Mixer Height: 1", "0,  Mixer Height: 0"}) {
        Write("Mixer Width: " + std::string(size) + "\n" + pixels + red_pixel);
        EXPECT_TRUE(ReadMixerPadFile(Path()));
        EXPECT_TRUE(IsEmpty()) << size;
    }
    Write("Scale: 0.0,  PanX: nan, PanY: 9\nMixer Width: 1,  Mixer Height: 900\n" + pixels + red_pixel + red_pixel);
    EXPECT_TRUE(ReadMixerPadFile(Path()));
    EXPECT_EQ(pad.PixelAt(0, 1), red);
    EXPECT_EQ(pad.PixelAt(0, 2), 0u);
    EXPECT_EQ(pad.View().scale, CColorMixerPad::least_scale);
    EXPECT_EQ(pad.View().pan_x, 0.5f);
    Write("Something else\n");
    EXPECT_FALSE(ReadMixerPadFile(Path()));
}

TEST_F(Mixer, ColoursFileMayNameFewerColours)
{
    mixer_colors_reset();
    Write("Swatches: 42\r\nR: 1, G: 2, B: 3\r\nsomething\r\nR: 4, G: 5, B: 6\r\n");
    ASSERT_TRUE(ReadMixerColorsFile(Path()));
    EXPECT_EQ(mixer_colours()[0], 0x010203u);
    EXPECT_EQ(mixer_colours()[1], 0x040506u);
    EXPECT_EQ(mixer_colours()[2], 0xFAF003u);
    mixer_colors_reset();
}

TEST(MixerRow, ShowsBrightColoursThenGreys)
{
    const MixerRow row = mixer_row(309);
    const std::vector<int> seen(row.colours.begin(), row.colours.begin() + row.count);
    EXPECT_EQ(seen, (std::vector{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 34, 37, 38, 39, 41}));
    EXPECT_EQ(row.ColourAt(308), 41);
    for (const int width : {0, 3, 21, 38, 60, 777, 5000}) { // nothing is shown twice
        MixerRow other = mixer_row(width);
        const auto end = other.colours.begin() + other.count;
        std::sort(other.colours.begin(), end);
        EXPECT_EQ(std::adjacent_find(other.colours.begin(), end), end) << width;
    }
}

TEST(MixerPixels, PaintLiesOverPaint)
{
    EXPECT_EQ(paint_over(red, 0), red);
    EXPECT_EQ(paint_over(0x80FFFFFF, red), red);
    EXPECT_EQ(blend_over_background(0x80000000, 0xFFFFFFFF), 0xFF808080);
    EXPECT_EQ(bilinear_sample({0xFFFFFF, 0, 0, 0}, 0.5f, 0.5f), 0u);
    EXPECT_EQ(PaintAverage().Colour(), 0u);
    const uint32_t mixed = paint_over(0x80FF0000, 0x800000FF);
    EXPECT_NEAR(alpha_of(mixed), 192, 1);
    EXPECT_NEAR(mixed & 0xFF, 170, 1);
}
