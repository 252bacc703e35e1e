#include "tests/tavolin/document/document_fixture.h"
#include "tests/tavolin/materials/contents.h"
#include "tests/tavolin/scripts/script_texts.h"

#include "platform/drawing/bitmap.h"
#include "platform/renderer/impasto.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/resources.h"
#include "riplib/picture_database.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/effect_target.h"
#include "tavolin/effects/surface/light_ball.h"
#include "tavolin/effects/surface/lighting_presets.h"
#include "tavolin/effects/surface/spot_lights.h"
#include "tavolin/effects/surface/surface_relief.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/paper_grain.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/undo/undo_commands.h"

#include <cmath>

namespace
{

struct LightEffects : DocumentTest {
    LightEffects()
    {
        session_init();
        const PaperTexture paper = {4, 2, false, {0, 255, 255, 0, 0, 255, 255, 0}};
        EXPECT_TRUE(install_paper_texture(paper));
    }
    ~LightEffects() override { get_current_paper() = {}; }

    uint32_t ColourAt(int v, int h) const { return document->pixels->GetPixel(v, h) & 0xFFFFFF; }

    ShownPixels view{*document};
};

const std::string lighting =
    "apply_lighting exposure  1.00 ambient red  0.50 green  0.50 blue  0.50 lights 2\n"
    "  light x  0.25 y  0.50 dist  0.50 vx  0.00 vy  0.00 vz  1.00 spread  0.30 brightness  1.00 "
    "color red 255 green 0 blue 0\n"
    "  light x  0.75 y  0.50 dist  0.50 vx  0.00 vy  0.00 vz  1.00 spread  0.30 brightness  0.50 "
    "color red 0 green 255 blue 255\n"
    "end_lighting\n";

std::string texture_text(const std::string& using_what, const std::string& rest)
{
    return "new_apply_surface_texture using " + using_what +
           " amount 100 picture 4096 shine 0 zscale  0.00000 exposure  1.000 nlights 1" + rest +
           "\n"
           "  light brightness  1.200 conc 4 dir_x -0.700 dir_y  0.000 dir_z  0.700 red  1.000 green  1.000 blue  "
           "1.000\n"
           "end_apply_surface_texture\n";
}

const std::string newer = " refl 0 soften  0.0 inv 0", inverted = " refl 0 soften  0.0 inv 1";

} // namespace

TEST_F(LightEffects, HaveScriptsThatReadWhatTheyPrint)
{
    for (const std::string& text :
         {lighting, texture_text("3", newer),
          std::string("apply_surface_texture amount 100 light_direction 2 using 1 shiny\n"),
          std::string("apply_screen using 2 threshold1  1.10000 threshold2  0.80000 red1 1 green1 2 blue1 3 red2 4 "
                      "green2 5 blue2 6 red3 7 green3 8 blue3 9\n"),
          std::string(
              "distress edge_size 12.00000 edge_amount  0.50000 smoothing  3.00000 variance  0.60000 threshold  "
              "0.50000 using 1\n")})
        EXPECT_EQ(text_of(*script_of(text)), text);
    EXPECT_EQ(text_of(*script_of(texture_text("3", ""))), texture_text("3", newer)) << "older texts say less";
}

TEST_F(LightEffects, AddLightsWhereTheyAreAimedAt)
{
    fill(*document, {0, 0, 400, 600}, 0x808080);
    play_text(lighting);
    EXPECT_EQ(ColourAt(200, 150), 0xC04040u);
    EXPECT_EQ(ColourAt(200, 450), 0x408080u);
    EXPECT_EQ(ColourAt(200, 300), 0x404040u) << "between the cones";
    undo_last(false);
    EXPECT_EQ(ColourAt(200, 150), 0x808080u);
}

TEST(SpotLights, LeaveThePictureAloneInFullAmbientLight)
{
    const Lighting full = {1, {1, 1, 1}, {}};
    std::vector<uint32_t> pixels = {0x12345678, 0xFFFFFFFF, 0x00000000};
    const std::vector<uint32_t> before = pixels;
    LitArea(full, {0, 0, 1, 3}).Light(0, 0, pixels);
    EXPECT_EQ(pixels, before);
}

TEST(SpotLights, CopeWithLightsThatLieOnThePictureOrHaveNoWidth)
{
    SpotLight flat;
    flat.y = 0;
    flat.distance = 0;
    set_direction(flat, 1, 0, 0);
    SpotLight thin = flat;
    thin.distance = 1;
    thin.spread = 0;
    std::vector<uint32_t> pixels(10, 0x808080);
    LitArea({1, {0.5f, 0.5f, 0.5f}, {flat, thin}}, {0, 0, 1, 10}).Light(0, 0, pixels);
    EXPECT_EQ(pixels[5], 0xC0C0C0u) << "the first one touches it";
    EXPECT_EQ(pixels[2], 0x404040u);
}

TEST_F(LightEffects, PutAScreenOverThreeColours)
{
    const std::string colours = " red1 255 green1 0 blue1 0 red2 0 green2 255 blue2 0 red3 0 green3 0 blue3 255\n";
    fill(*document, {0, 0, 400, 600}, 0x808080);
    fill(*document, {0, 0, 400, 300}, 0x101010);
    play_text("apply_screen using 1 threshold1 1.1 threshold2 0.8" + colours);
    EXPECT_EQ(ColourAt(0, 300), 0x0000FFu);
    EXPECT_EQ(ColourAt(0, 301), 0xFF0000u) << "the paper";
    EXPECT_EQ(ColourAt(0, 1), 0x00FF00u);
    play_text("apply_screen using 99 threshold1 1.1 threshold2 0.8" + colours);
    EXPECT_EQ(ColourAt(0, 1), 0x00FF00u) << "there is no such channel";
}

TEST_F(LightEffects, DistressOnlyTheColoursOfLayers)
{
    layer* const above = add_layer({50, 60, 350, 460}, 0x40FF8080);
    fill(*above, {50, 60, 200, 460}, 0x40101010);
    set_current_layer(document.get(), above);
    const auto at = [&](int v, int h) { return above->pixels->GetPixel(v - above->origin_v, h - above->origin_h); };
    play_text("distress edge_size 12 edge_amount 0 smoothing 3 variance 0 threshold 0.5 using 1\n");
    EXPECT_EQ(at(100, 100), 0x40000000u);
    EXPECT_EQ(at(300, 100), 0x40FFFFFFu);

    fill(*above, {50, 60, 350, 460}, 0x40808080);
    play_text("distress edge_size 12 edge_amount 0 smoothing 3 variance 1 threshold 0.5 using 1\n");
    EXPECT_NE(at(100, 100), at(100, 101)) << "the paper";
}

TEST_F(LightEffects, RaiseReliefFromBrightness)
{
    const auto draw = [this] {
        fill(*document, {0, 0, 400, 600}, 0x808080);
        fill(*document, {100, 200, 300, 400}, 0xA0A0A0);
    };
    draw();
    play_text(texture_text("3", newer));
    const uint32_t flat = ColourAt(50, 50), left_edge = ColourAt(200, 199), right_edge = ColourAt(200, 399);
    EXPECT_EQ(ColourAt(10, 590), flat);
    EXPECT_NE(left_edge, flat);
    EXPECT_NE(left_edge > flat, right_edge > flat) << "one is in the light";
    undo_last(false);
    EXPECT_EQ(ColourAt(50, 50), 0x808080u);
    draw();
    play_text(texture_text("3", inverted));
    EXPECT_NE(ColourAt(200, 199) > flat, left_edge > flat);
}

// Its slopes count, wherever they lie.
TEST_F(LightEffects, RaiseReliefWhereLittleIsPainted)
{
    const Owned<canvas> large(new_document(3000, 3000, "", 0x808080, false));
    const EffectTarget target(*large, *large, large->Whole());
    std::vector<float> slopes;
    for (const int16_t top : {int16_t(180), int16_t(700)}) {
        fill(*large, large->Whole(), 0x808080);
        for (int16_t left = 0; left < 3000; left += 20)
            fill(*large, {top, left, int16_t(top + 400), int16_t(left + 10)}, 0xA0A0A0);
        TargetSurface surface(target);
        slopes.push_back(mean_slope(surface, {.source = int16_t(HeightSource::Luminance)}));
    }
    EXPECT_NEAR(slopes[0], 32 * 0.1 * 400 / 3000, 0.02);
    EXPECT_FLOAT_EQ(slopes[0], slopes[1]);
}

TEST_F(LightEffects, ReflectTheCloneSource)
{
    const Owned<canvas> source(new_document(64, 64, "", 0xFF0000, false));
    clone_points().clone_source = source.get();
    play_text(texture_text("1", " refl 4096 soften  0.0 inv 0"));
    EXPECT_EQ(ColourAt(100, 100), 0xFF0000u);
    clone_points().clone_source = nullptr;
}

TEST(LightBall, ShowsLightsWhereTheyWerePut)
{
    const std::unique_ptr<CEmap> map = new_light_map();
    const LightBall ball({10, 20, 131, 141}, *map);
    for (const Point place : {Point{70, 80}, Point{40, 60}, Point{100, 120}, Point{71, 135}}) {
        const auto [x, y, z] = ball.DirectionAt(place);
        MapLight light;
        light.x = x;
        light.y = y;
        light.z = z;
        EXPECT_NEAR(std::hypot(x, y, z), 1, 1e-5);
        EXPECT_NEAR(ball.MarkOf(light).v, place.v, 1);
        EXPECT_NEAR(ball.MarkOf(light).h, place.h, 1);
    }
}

namespace
{

struct LightingLibrary : Contents {
    void SetUp() override
    {
        Contents::SetUp();
        CreateResFileW(to_wide(Shipped("Lights.LIT")));
        ASSERT_TRUE(open_last_lighting_library());
    }
    void TearDown() override
    {
        GetContentsManager().CloseAll();
        Contents::TearDown();
    }
};

} // namespace

TEST_F(LightingLibrary, KeepsLightsByName)
{
    Lighting lighting = {1.5f, {0.1f, 0.2f, 0.3f}, {{}, {}}};
    lighting.lights[1].colour = 0x123456;
    lighting.lights[1].x = 0.25f;
    const NativeBitmap picture(4, 3);
    ASSERT_TRUE(save_lighting_preset("Dusk", {}, picture));
    ASSERT_TRUE(save_lighting_preset("Dusk", lighting, picture));
    EXPECT_EQ(lighting_names(), std::vector<std::string>{"Dusk"});
    GetContentsManager().CloseAll();
    ASSERT_TRUE(open_last_lighting_library());
    EXPECT_EQ(load_lighting_preset("Dusk"), lighting);
    EXPECT_FALSE(load_lighting_preset("Dawn"));
}
