#include <gtest/gtest.h>

#include "tavolin/colour/fine_hues.h"
#include "tavolin/document/pixels/colour_blending.h"
#include "tavolin/effects/surface/paint_mixing.h"

TEST(ColourBlending, TreatsTheTopByteAsAChannelOnlyWhenAsked)
{
    EXPECT_EQ(blend_pixels(0x80102030, 0x00FFFFFF, 0), 0x00102030u);
    EXPECT_EQ(blend_pixels_argb(0x80102030, 0x00FFFFFF, 0), 0x80102030u);
    EXPECT_EQ(blend_pixels_argb(0x80102030, 0xFF405060, 0xFFFF), 0xFF405060u);
}

TEST(ColourBlending, TakesNoColourFromClearPixels)
{
    constexpr uint32_t red = 0x00FF0000, clear = 0xFF000000, half_blue = 0x800000FF;
    EXPECT_EQ(mix_layer_pixels(red, clear, 0x8000), 0x7FFF0000u);
    EXPECT_EQ(mix_layer_pixels(clear, red, 0x8000) & 0xFFFFFF, 0xFF0000u);
    EXPECT_EQ(mix_layer_pixels(red, clear, 0xFFFF), clear);
    EXPECT_EQ(mix_layer_pixels(red, half_blue, 0), red);
    EXPECT_EQ(mix_layer_pixels(red, half_blue, 0xFFFF), half_blue);
    EXPECT_NEAR(int(mix_layer_pixels(red, half_blue, 0x8000) >> 16 & 0xFF), 170, 1);
}

TEST(ColourBlending, MovesColoursApartWithinTheirRange)
{
    EXPECT_EQ(extrapolate_pixels(0x808080, 0x408080, 0x8000), 0xA08080u);
    EXPECT_EQ(extrapolate_pixels(0xF01080, 0x00FF80, 0xFFFF), 0xFF0080u);
}

TEST(ColourBlending, CutsGreysDown)
{
    EXPECT_EQ(luminance_gray(0xFF808080), 0x7F7F7Fu);
    EXPECT_EQ(luminance_gray(0x646464), 0x646464u);
}

TEST(FineHues, BringColoursBack)
{
    struct Case {
        uint32_t rgb;
        int hue, saturation, lightness;
    };
    for (const Case& colour : {Case{0xFF0000, 1365, 4095, 2048}, Case{0xFFFFFF, 0, 0, 4095}, Case{0x808080, 0, 0, 2056},
                               Case{0xFFFF00, 2047, 4095, 2048}}) {
        const hls12_color fine = rgb_to_hls12(colour.rgb);
        EXPECT_EQ(fine.hue, colour.hue);
        EXPECT_EQ(fine.saturation, colour.saturation);
        EXPECT_EQ(fine.lightness, colour.lightness);
    }
    for (uint32_t rgb = 0; rgb < 0x1000000; rgb += 0x0F0D0B) {
        const uint32_t back = hls12_to_rgb(rgb_to_hls12(rgb));
        for (int shift = 0; shift < 24; shift += 8)
            EXPECT_NEAR(int(back >> shift & 0xFF), int(rgb >> shift & 0xFF), 2) << std::hex << rgb;
    }
}

TEST(PaintMixing, DarkensLikeLayersOfInk)
{
    const uint32_t on_white = absorb_mix(0xFFFFFF, 0x336699, 0xFFFF);
    for (int shift = 0; shift < 24; shift += 8)
        EXPECT_NEAR(int(on_white >> shift & 0xFF), 0x336699 >> shift & 0xFF, 1);
    EXPECT_EQ(absorb_mix(0x808080, 0xFFFFFF, 0xFFFF), 0x808080u);
    EXPECT_EQ(absorb_mix_strong(0x000000, 0x000000, 0xFFFF), 0u);
    EXPECT_LT(absorb_mix_strong(0xFFFFFF, 0xC0C0C0, 0xFFFF), absorb_mix(0xFFFFFF, 0xC0C0C0, 0xFFFF));
}
