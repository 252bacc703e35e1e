#include "platform/drawing/interface_scale.h"

TEST(InterfaceScale, FollowsTheUsersLettersWhileDialogsStayOnTheMonitor)
{
    const struct {
        double pixels_per_inch;
        int width, height;
        double scale;
    } cases[] = {
        {96, 1280, 800, 1},      {120, 1280, 800, 1.25}, {288, 1280, 800, 1.25},
        {192, 1920, 1080, 1.75}, {288, 3840, 2160, 3},   {192, 3840, 2160, 2},
        {192, 2160, 3840, 2},    {48, 1280, 800, 1},     {192, 800, 600, 1},
    };
    for (const auto& [pixels_per_inch, width, height, scale] : cases)
        EXPECT_EQ(theme::fitting_scale(pixels_per_inch, width, height), scale) << pixels_per_inch << ' ' << width;
}
