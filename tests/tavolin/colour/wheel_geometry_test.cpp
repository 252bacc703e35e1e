#include "tavolin/colour/wheel_geometry.h"

#include "platform/drawing/bitmap.h"
#include "platform/toolbox/events.h"
#include "tavolin/colour/colour_wheel.h"
#include "tavolin/colour/current_colours.h"

namespace
{

constexpr double size = 200, middle = 100;
const WheelGeometry wheel(size, 20);

uint8_t saturation(uint32_t hls)
{
    return uint8_t(hls >> 16);
}
uint8_t lightness(uint32_t hls)
{
    return uint8_t(hls >> 8);
}

} // namespace

TEST(ColourWheel, HuesGrowClockwiseFromBlueBelow)
{
    const double radius = (wheel.inner_radius + wheel.outer_radius) / 2;
    const std::pair<PlanePoint, int> places[] = {{{middle, middle + radius}, 0},
                                                 {{middle - radius, middle}, 64},
                                                 {{middle, middle - radius}, 128},
                                                 {{middle + radius, middle}, 191}};
    for (const auto& [point, hue] : places) {
        EXPECT_TRUE(wheel.IsOnRing(point));
        EXPECT_EQ(wheel.HueAt(point), hue);
    }
    EXPECT_FALSE(wheel.IsOnRing({middle, middle}));
    EXPECT_FALSE(wheel.IsOnRing({0, 0}));
}

TEST(ColourWheel, CornersOfTheTriangleAreWhiteBlackAndPure)
{
    const uint32_t white = wheel.ColourAt({wheel.left, wheel.top}, 85),
                   black = wheel.ColourAt({wheel.left, wheel.bottom}, 85);
    EXPECT_EQ(white, 0x5500FF00u) << "no width there, and no saturation";
    EXPECT_EQ(black, 0x55000000u);
    const uint32_t pure = wheel.ColourAt({wheel.right, middle}, 85);
    EXPECT_EQ(lightness(pure), 128);
}

TEST(ColourWheel, PinsPointsOutsideToTheTriangle)
{
    const PlanePoint apex = wheel.ClampToTriangle({wheel.right + 50, middle});
    EXPECT_DOUBLE_EQ(apex.x, wheel.right);
    EXPECT_DOUBLE_EQ(apex.y, middle);
    for (const PlanePoint outside : {PlanePoint{0, 0}, {190, 20}, {190, 190}, {10, 150}, {middle, 500}})
        EXPECT_TRUE(wheel.IsInTriangle(wheel.ClampToTriangle(outside))) << outside.x << " " << outside.y;
}

TEST(ColourWheel, FindsItsColoursAgain)
{
    for (const uint32_t hls : {0x40808000u, 0x40FF8000u, 0x40204000u, 0x4010F000u}) {
        const uint32_t found = wheel.ColourAt(wheel.PointOf(hls), 0x40);
        EXPECT_NEAR(saturation(found), saturation(hls), 1);
        EXPECT_NEAR(lightness(found), lightness(hls), 1);
    }
}

TEST(ColourWheel, MixesColoursWithoutSteps)
{
    EXPECT_EQ(smooth_hls_to_rgb(0x00FF8000) & 0xFF, 255u);
    EXPECT_EQ(smooth_hls_to_rgb(0x80FF8000) >> 8, 0xFFFFu) << "yellow lies opposite of blue";
    EXPECT_EQ(smooth_hls_to_rgb(0x33007F00), 0x7F7F7Fu);
}

TEST(ColourWheel, MarksTheSameColourInEverySize)
{
    current_colors().selected = &current_colors().main;
    set_selected_color_rgb(0xC04030);
    const auto draw = [](CColorWheelBuddy& panel, int32_t side) {
        NativeBitmap shown(side, side);
        {
            Graphics graphics(shown);
            panel.Draw(graphics, {0, 0, side, side});
        }
        return std::vector<uint32_t>(shown.Row(0), shown.Row(side));
    };
    CColorWheelBuddy panel, fresh;
    draw(panel, 300);
    EventRecord left = {};
    left.message = kLeftArrowCharacter;
    panel.Key(left, {0, 0, 300, 300});
    EXPECT_EQ(draw(panel, 200), draw(fresh, 200));
}
