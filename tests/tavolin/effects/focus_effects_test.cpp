#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "platform/drawing/graphics.h"
#include "riplib/picture_database.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/aperture.h"
#include "tavolin/effects/effect_run.h"
#include "tavolin/effects/focus/blur_path.h"
#include "tavolin/effects/multi_scale_filter.h"
#include "tavolin/effects/smart_blur.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/undo/undo_commands.h"

#include <cmath>
#include <random>

namespace
{

struct FocusEffects : DocumentTest {
    FocusEffects() { session_init(); }

    uint32_t ColourAt(int v, int h) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }
    int BlueAt(int v, int h) const { return int(ColourAt(v, h) & 0xFF); }

    // Black on the left, white from column 300 on.
    void DrawEdge()
    {
        fill(*document, {0, 0, 400, 600}, white);
        fill(*document, {0, 0, 400, 300}, 0);
    }

    // A grey point of a layer that is clear elsewhere.
    layer* AddSpot()
    {
        layer* const made = add_layer({0, 0, 400, 600}, clear);
        fill(*made, {190, 290, 210, 310}, 0x00808080);
        set_current_layer(document.get(), made);
        return made;
    }
    static uint32_t At(const layer& on, int v, int h) { return on.pixels->GetPixel(v - on.origin_v, h - on.origin_h); }

    ShownPixels view{*document};
};

} // namespace

TEST(Aperture, HoldsThePixelsOfAnEllipse)
{
    const auto counts = [](const Aperture& aperture) {
        std::vector<int> counts;
        for (const Aperture::Span& span : aperture.Spans())
            counts.push_back(span.count);
        return counts;
    };
    EXPECT_EQ(counts(Aperture(0.5f)), std::vector{1});
    EXPECT_EQ(counts(Aperture(1)), (std::vector{1, 3, 1}));
    EXPECT_EQ(counts(Aperture(2)), (std::vector{1, 4, 5, 4, 1}));
    EXPECT_EQ(Aperture(100).PixelCount(), 31607);
    EXPECT_EQ(Aperture(10, 0, 0.01f).PixelCount(), 21) << "a line";
    for (const Aperture& aperture : {Aperture(2), Aperture(3.7f), Aperture(20, 0.5f, 0.01f), Aperture(9, 2, 0.3f)}) {
        int across = 0;
        for (const Aperture::Span& span : aperture.Spans())
            across += span.count * (2 * span.h + span.count - 1);
        EXPECT_EQ(across, 0) << "the picture stays in its place";
    }
    EXPECT_EQ(Aperture(10, 1, 1).Spans().size(), Aperture(10).Spans().size());
    for (const float radius : {5.0f, 10.0f, 50.0f})
        for (const float degrees : {1.0f, 4.0f, 8.0f, 30.0f, 85.0f})
            EXPECT_GE(float(Aperture(radius, degrees * 0.0174533f, 0.01f).PixelCount()), 1.8f * radius)
                << "a line at " << degrees << " degrees";
}

TEST_F(FocusEffects, ReadWhatTheyPrint)
{
    for (const std::string text :
         {"image_processor operation 1 aperture_type 0 amount  3.00000 highlight  0.50000 shadow  1.00000 "
          "sharpen_red 1 sharpen_green 0 sharpen_blue 1\n",
          "soften radius    2.00000\n", "highpass radius    2.00000\n",
          "sharpen radius    2.00000 highlight    1.00000 shadow    0.50000\n",
          "motion_blur radius   10.00000 angle    1.50000 thinness    0.10000\n",
          "super_soften radius    4.000 wraps 1\n",
          "variable_blur_concentration maximum   20.000 minimum    1.000 using 3\n",
          "zoom_blur amount  0.25000 in 1 cen_x 300.0000 cen_y 200.5000\n",
          "path_blur bias  0.50000 size 16\n  hex_data  00010000000200000003000000040000\n"})
        EXPECT_EQ(text_of(*script_of(text)), text);
}

TEST_F(FocusEffects, LeaveTheNextRecordWhole)
{
    const auto script = script_of("image_processor operation 1 aperture_type 0 amount 3 highlight 1 shadow 1 "
                                  "sharpen_red 1 sharpen_green 1 sharpen_blue 1\n");
    ScriptRecordHeader header;
    ASSERT_EQ(session_get_header(*script, header), ScriptRead::Done);
    EXPECT_TRUE(session_skip_record(*script, header));
    EXPECT_EQ(session_get_header(*script, header), ScriptRead::End);
}

TEST_F(FocusEffects, KeepEvenAreas)
{
    constexpr uint32_t colour = 0x204060;
    for (const std::string text :
         {"image_processor operation 0 aperture_type 0 amount 12 highlight 1 shadow 1 sharpen_red 1 sharpen_green 1 "
          "sharpen_blue 1\n",
          "image_processor operation 1 aperture_type 0 amount 12 highlight 1 shadow 1 sharpen_red 1 sharpen_green 1 "
          "sharpen_blue 1\n",
          "soften radius 7\n", "sharpen radius 7 highlight 1 shadow 1\n", "motion_blur radius 30 angle 1 thinness 0\n",
          "super_soften radius 50 wraps 1\n", "variable_blur_concentration maximum 9 minimum 2 using 3\n",
          "zoom_blur amount 1 in 1 cen_x 300 cen_y 200\n", "zoom_blur amount 1 in 0 cen_x -9000 cen_y 20000\n",
          "path_blur bias 1 size 16\n  hex_data  00010000000200000103000000040000\n"}) {
        fill(*document, {0, 0, 400, 600}, colour);
        play_text(text);
        for (const auto& [v, h] : {std::pair(0, 0), {200, 300}, {399, 599}, {137, 511}})
            EXPECT_EQ(ColourAt(v, h), colour) << text << v << ' ' << h;
    }
}

TEST_F(FocusEffects, BlurInBandsAsInOneGo)
{
    constexpr float radius = 5.5f;
    for (const bool on_layer : {false, true}) {
        layer* const spots = on_layer ? AddSpot() : nullptr;
        picture& target = spots ? static_cast<picture&>(*spots) : *document;
        for (int i = 0; i < 300; ++i)
            fill(target,
                 {int16_t(i * 37 % 390), int16_t(i * 91 % 590), int16_t(i * 37 % 390 + 9), int16_t(i * 91 % 590 + 7)},
                 uint32_t(i) * 0x2F1B07 & 0xFFFFFF);
        for (const Rect& corner : {Rect{0, 0, 1, 1}, Rect{399, 599, 400, 600}}) // the layer stays as large
            fill(target, corner, 0x123456);
        const auto blurred = [&](const EffectWork& work) {
            EXPECT_TRUE(run_effect({24, 172}, work));
            std::vector<uint32_t> pixels;
            for (int v = 0; v < 400; ++v)
                for (int h = 0; h < 600; ++h)
                    pixels.push_back(without_clear_colour(spots ? At(*spots, v, h) : ColourAt(v, h)));
            undo_last(false);
            return pixels;
        };
        const auto at_once = blurred([&](EffectSurface& surface) {
            CMultiScaleFilter filter(surface, radius);
            return filter.Blur(surface) && make_rows(surface, [&](const EffectRow& row) {
                       std::ranges::copy(filter.Row(row.v), row.pixels.begin());
                   });
        });
        const auto in_bands = blurred([&](EffectSurface& surface) {
            return CMultiScaleFilter::ChangeRows(surface, radius,
                                                 [](const EffectRow& row, std::span<const uint32_t> made) {
                                                     std::ranges::copy(made, row.pixels.begin());
                                                 });
        });
        EXPECT_EQ(std::ranges::mismatch(at_once, in_bands).in1 - at_once.begin(), 600 * 400);
    }
}

TEST_F(FocusEffects, BlurEdgesOnBothSidesAlike)
{
    for (const auto& [text, reach] : // beyond which nothing changes
         {std::pair("image_processor operation 0 aperture_type 0 amount 8 highlight 1 shadow 1 sharpen_red 1 "
                    "sharpen_green 1 sharpen_blue 1\n",
                    8),
          std::pair("soften radius 8\n", 10), std::pair("motion_blur radius 8 angle 0 thinness 0.01\n", 10),
          std::pair("super_soften radius 8 wraps 0\n", 12),
          std::pair("variable_blur_concentration maximum 8 minimum 8 using 1\n", 10)}) {
        DrawEdge();
        play_text(text);
        EXPECT_EQ(BlueAt(200, 299 - reach), 0) << text;
        EXPECT_EQ(BlueAt(200, 300 + reach), 255) << text;
        EXPECT_NEAR(BlueAt(200, 299) + BlueAt(200, 300), 255, 30) << text;
        for (int h = 290; h < 310; ++h)
            EXPECT_LE(BlueAt(200, h), BlueAt(200, h + 1)) << text << h;
        undo_last(false);
        EXPECT_EQ(BlueAt(200, 299), 0);
        EXPECT_EQ(BlueAt(200, 300), 255);
    }
}

TEST_F(FocusEffects, BlurByTheSteepnessOfTheRadius)
{
    DrawEdge();
    play_text("image_processor operation 0 aperture_type 0 amount 2 highlight 1 shadow 1 sharpen_red 1 sharpen_green 1 "
              "sharpen_blue 1\n");
    EXPECT_EQ(BlueAt(9, 298), 0);
    EXPECT_EQ(BlueAt(9, 299), 64);
    EXPECT_EQ(BlueAt(9, 300), 191);
    EXPECT_EQ(BlueAt(9, 301), 255);
}

TEST_F(FocusEffects, ChangeOnlyWhatIsSelected)
{
    DrawEdge();
    select_shape(document.get(), Path().Rectangle({0, 0, 600, 100}), SelectionMode::Replace);
    play_text("soften radius 8\n");
    EXPECT_GT(BlueAt(50, 299), 0);
    EXPECT_EQ(BlueAt(150, 299), 0);
}

TEST_F(FocusEffects, FindDetailsAroundMiddleGrey)
{
    DrawEdge();
    play_text("highpass radius 5\n");
    EXPECT_EQ(ColourAt(200, 100), 0x808080u);
    EXPECT_LT(BlueAt(200, 299), 100);
    EXPECT_GT(BlueAt(200, 300), 156);
}

TEST_F(FocusEffects, SharpenTheChosenChannels)
{
    fill(*document, {0, 0, 400, 300}, 0x404040);
    fill(*document, {0, 300, 400, 600}, 0x808080);
    play_text("image_processor operation 1 aperture_type 0 amount 6 highlight 1 shadow 1 sharpen_red 1 sharpen_green 0 "
              "sharpen_blue 0\n");
    EXPECT_GT(ColourAt(200, 300) >> 16, 0x90u);
    EXPECT_EQ(ColourAt(200, 300) & 0xFFFF, 0x8080u);
    EXPECT_LT(ColourAt(200, 299) >> 16, 0x30u);
}

TEST_F(FocusEffects, BlurByBrightnessWithoutTheCloneSourceOfAScript)
{
    const auto blurred = [&](const std::string& source) {
        DrawEdge();
        play_text("variable_blur_concentration maximum 8 minimum 2 using " + source + "\n");
        std::vector<int> row;
        for (int h = 280; h < 320; ++h)
            row.push_back(BlueAt(200, h));
        return row;
    };
    EXPECT_EQ(blurred("4"), blurred("3"));
    EXPECT_NE(blurred("4"), blurred("99")) << "there is no such channel";
}

TEST_F(FocusEffects, LeaveTheSelectionAsItIsAroundASmallLayer)
{
    set_current_layer(document.get(), add_layer({60, 60, 80, 80}, 0x808080));
    make_rectangle_selection(document.get(), {50, 50, 350, 550}, SelectionMode::Replace);
    play_text("soften radius 8\n");
    EXPECT_TRUE(point_in_selection(document.get(), {340, 540}));
}

TEST_F(FocusEffects, SpreadColoursOfALayerWithoutMixingInClearPixels)
{
    for (const std::string text :
         {"image_processor operation 0 aperture_type 0 amount 8 highlight 1 shadow 1 sharpen_red 1 sharpen_green 1 "
          "sharpen_blue 1\n",
          "soften radius 8\n", "motion_blur radius 8 angle 0 thinness 1\n",
          "variable_blur_concentration maximum 12 minimum 12 using 1\n",
          "zoom_blur amount 0.2 in 0 cen_x 350 cen_y 200\n",
          "path_blur bias 0 size 16\n  hex_data  00000000000000000005000000000000\n"}) {
        layer* const spot = AddSpot();
        play_text(text);
        const uint32_t beside = At(*spot, 200, 311), within = At(*spot, 200, 300);
        EXPECT_EQ(within & 0xFFFFFF, 0x808080u) << text;
        EXPECT_EQ(beside & 0xFFFFFF, 0x808080u) << text;
        EXPECT_GT(beside >> 24, 0u) << text;
        EXPECT_LT(beside >> 24, 255u) << text;
        undo_last(false);
        EXPECT_EQ(At(*spot, 200, 311) >> 24, 255u) << text;

        engine_state().preserve_transparency = true;
        play_text(text);
        EXPECT_EQ(At(*spot, 200, 311) >> 24, 255u) << text;
        EXPECT_EQ(At(*spot, 200, 309), 0x00808080u) << text;
        engine_state().preserve_transparency = false;
    }
}

TEST_F(FocusEffects, SmearEvenlyBetweenTheReportedPlacesOfAPath)
{
    DrawEdge();
    play_text("path_blur bias 0 size 16\n  hex_data  00000000000000000028000000000000\n"); // 40 pixels at once
    for (int h = 250; h < 350; ++h)
        EXPECT_LE(std::abs(BlueAt(200, h) - BlueAt(200, h - 1)), 8) << h;
}

TEST_F(FocusEffects, LeaveGrainAsLightAsItIs)
{
    std::minstd_rand random;
    std::vector<uint32_t> row(600);
    for (int v = 0; v < 400; ++v) {
        for (uint32_t& pixel : row)
            pixel = uint32_t(100 + random() % 41) * 0x010101;
        document->pixels->pb_put_nomask(v, 0, 600, row.data());
    }
    for (int i = 0; i < 8; ++i)
        play_text("super_soften radius 10 wraps 0\n");
    EXPECT_NEAR(BlueAt(200, 300), 120, 1);
}

TEST_F(FocusEffects, MovePaintOnALayerAsFarAsGlassBends)
{
    layer* const piece = add_layer({190, 290, 210, 310}, 0x808080);
    set_current_layer(document.get(), piece);
    // What is clear counts as white, and shows what lies 100 pixels to the right.
    play_text(
        "glass_distortion scale 10 using 3 normalize 255 nsamples 1 inv 0 direc 0 quality 1 soften 0 map 2 behind "
        "0\n");
    EXPECT_EQ(At(*piece, 200, 200), 0x00808080u);
}

TEST_F(FocusEffects, BlurByDepth)
{
    // Nothing is nearer than white: it stays sharp, and black is blurred most.
    fill(*document, {0, 0, 400, 600}, 0);
    fill(*document, {0, 300, 400, 600}, 0xFFFFFF);
    play_text("variable_blur_concentration maximum 20 minimum 0 using 3\n");
    EXPECT_EQ(BlueAt(200, 300), 255);
    EXPECT_GT(BlueAt(200, 299), 50);
    const uint32_t before = ColourAt(200, 295);
    play_text("variable_blur_concentration maximum 20 minimum 0 using 5\n");
    EXPECT_EQ(ColourAt(200, 295), before) << "there is no such source";
}

TEST_F(FocusEffects, SmoothBrightnessButNotEdges)
{
    DrawEdge();
    for (int v = 0; v < 400; v += 4)
        fill(*document, {int16_t(v), 300, int16_t(v + 2), 600}, 0xF0F0F0);
    const float amount = 0.5f;
    ASSERT_TRUE(run_effect({24, 172}, smart_blur(amount)));
    EXPECT_LT(std::abs(BlueAt(200, 450) - BlueAt(202, 450)), 8);
    EXPECT_GT(BlueAt(200, 302) - BlueAt(200, 297), 190);
}

TEST(BlurPath, KeepsWhatItHadWhenScriptsBringNothing)
{
    BlurPath path;
    path.SetNumbers({1, 2, 3, 4, 5});
    EXPECT_EQ(path.Points(), (std::vector<TNxPoint>{{1, 2}, {3, 4}}));
    path.SetNumbers({7});
    EXPECT_EQ(path.Numbers(), (std::vector{1, 2, 3, 4}));
    EXPECT_EQ(path.At(0), (TNxPoint{1, 2}));
    EXPECT_EQ(path.At(1), (TNxPoint{3, 4}));
    path.SetNumbers(std::vector<int32_t>(5000));
    EXPECT_EQ(path.Points().size(), BlurPath::most_points);
}
