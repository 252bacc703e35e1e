#include "tavolin/shapes/span_compositing.h"

#include "tavolin/shapes/coverage_bitmap.h"
#include "tavolin/shapes/shape_drawing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <vector>

namespace
{

constexpr int32_t whole = 65536, half = 32768;

TEST(SpanCompositing, MethodsMakeTheirColours)
{
    using enum SpanMethod;
    struct Case {
        SpanMethod method;
        uint32_t below, above, made;
    };
    constexpr uint32_t grey = 0x808080, red = 0xFF0000, blue = 0x0000FF, dark_red = 0x800000;
    const Case cases[] = {
        {Normal, grey, red, red},
        {ColourOfLightness, dark_red, blue, 0x000080},
        {Invert, 0xFF123456, 0, 0x00EDCBA9},
        {Lighter, grey, 0x202020, grey},
        {Lighter, 0x202020, grey, grey},
        {Dissolve, grey, red, red},
        {Multiply, 0xFF8040, 0x808080, 0x7F4020},
        {Screen, 0x804000, 0x808080, 0xC0A080},
        {Overlay, 0xC04080, 0x404040, 0xA02040},
        {SoftLight, 0x808080, 0xFF8000, 0x9F8060},
        {HardLight, 0x404040, 0xC04080, 0xA02040},
        {Darken, 0x10F020, 0x8080F0, 0x108020},
        {Lighten, 0x10F020, 0x8080F0, 0x80F0F0},
        {Difference, 0x10F020, 0x8080F0, 0x7070D0},
        {Hue, dark_red, blue, 0x000080},
        {Saturation, dark_red, grey, dark_red},
        {Colour, grey, blue, 0x000080},
        {Value, dark_red, blue, red},
    };
    for (const Case& one : cases) {
        uint32_t by_colour = one.below, by_pixels = one.below, run = one.below;
        composite_colour_cov(one.method, whole, &by_colour, one.above, {&whole, 1});
        composite_pixels_cov(one.method, whole, &by_pixels, &one.above, {&whole, 1});
        composite_colour_run(one.method, whole, {&run, 1}, one.above);
        for (const uint32_t made : {by_colour, by_pixels, run})
            EXPECT_EQ(made, one.made) << int(one.method);
    }
}

// The top byte changes only where a pixel is replaced as a whole, and not by colours through 8 bits.
TEST(SpanCompositing, PixelsKeepTheirTransparencyBelowAFullWeight)
{
    using enum SpanMethod;
    constexpr uint32_t below = 0x40000000;
    const uint32_t above = 0x10FFFFFF;
    const uint8_t full_byte = 255, no_byte = 0;
    uint32_t laid[6];
    std::ranges::fill(laid, below);
    composite_colour_cov(Normal, whole, &laid[0], above, {&half, 1});
    composite_colour_cov(Normal, half, &laid[1], above, {&whole, 1});
    composite_pixels_cov8(Normal, whole, &laid[2], &above, {&full_byte, 1});
    composite_colour_cov8(Normal, whole, &laid[3], above, {&full_byte, 1});
    composite_colour_cov8(Normal, whole, &laid[4], above, {&no_byte, 1});
    composite_colour_run(Invert, 0, {&laid[5], 1}, above);
    EXPECT_THAT(laid, testing::ElementsAre(0x407F7F7F, 0x40808080, above, 0x40FFFFFF, below, below));
}

TEST(SpanCompositing, DissolveReplacesAsManyPixelsAsItsWeight)
{
    std::vector<uint32_t> run(10000);
    composite_colour_run(SpanMethod::Dissolve, whole / 4, run, 1);
    EXPECT_NEAR(std::accumulate(run.begin(), run.end(), 0), 2500, 250);
}

TEST(SpanCompositing, MasksAreOnlyLaidWhereTheyMeetTheBuffer)
{
    std::vector<uint32_t> pixels(16);
    CoverageBitmap covered({-2, -2, 2, 2});
    const std::vector<int32_t> row(4, whole);
    for (int v = -2; v < 2; ++v)
        covered.Add(v, -2, row);
    composite_coverage_bitmap(covered, {pixels.data(), 4, 4}, 1, SpanMethod::Normal, whole);
    EXPECT_EQ(pixels, (std::vector<uint32_t>{1, 1, 0, 0, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
}

TEST(SpanCompositing, EllipsesFillTheirRectangle)
{
    constexpr int side = 100;
    const auto covered = [](const TNxRect& place, const Rect& clip) {
        std::vector<uint32_t> pixels(side * side);
        DrawingTransform doubled;
        doubled.a = doubled.d = 2;
        fill_ellipse(place, 100, SpanMethod::Normal, whole, {pixels.data(), side, side}, doubled, clip);
        return std::accumulate(pixels.begin(), pixels.end(), 0) / 100.0;
    };
    const TNxRect place = {5 * whole, 10 * whole, 45 * whole, 30 * whole};
    constexpr double area = 3.14159 * 40 * 20;
    EXPECT_NEAR(covered(place, {0, 0, side, side}), area, area / 100);
    EXPECT_NEAR(covered(place, {0, 0, side, side / 2}), area / 2, area / 100);
    EXPECT_EQ(covered(place, {70, 0, side, side}), 0);
}

} // namespace
