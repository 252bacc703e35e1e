#include "platform/screen/x11/pens.h"

#include "platform/screen/x11/file_drops.h"

namespace
{
PenSample press(x11::PointerDevice& device, double pressure, bool down = true)
{
    device.pressure.value = pressure;
    device.buttons = down;
    PenSample sample;
    device.Measure(&sample);
    return sample;
}

x11::PointerDevice tablet()
{
    x11::PointerDevice device;
    device.pressure = {2, 0, 2047, 0};
    return device;
}
} // namespace

TEST(Pens, PressFromNothingToOne)
{
    x11::PointerDevice device = tablet();
    EXPECT_EQ(press(device, 0, false).pressure, 0);
    EXPECT_EQ(press(device, 2047).pressure, 1);
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(press(device, 0).pressure, 0) << "a tablet that can press may also press with nothing";
}

TEST(Pens, ADeadPressureAxisPaintsLikeAMouse)
{
    x11::PointerDevice device = tablet();
    for (int i = 0; i < 3; ++i)
        press(device, 0);
    const PenSample sample = press(device, 0);
    EXPECT_EQ(sample.pressure, 1);
    EXPECT_FALSE(sample.values & PEN_PRESSURE);
    EXPECT_EQ(press(device, 1024).pressure, 1024 / 2047.f) << "until it proves to be alive";
}

TEST(Pens, TiltIsInDegreesWhateverTheDeviceCountsIn)
{
    x11::PointerDevice device = tablet();
    device.tilt_x = {3, -64, 63, 30};
    device.tilt_y = {4, -9000, 9000, -4500};
    const PenSample sample = press(device, 100);
    EXPECT_FLOAT_EQ(sample.tilt_x, 30);
    EXPECT_FLOAT_EQ(sample.tilt_y, -32);
    EXPECT_EQ(sample.values, uint32_t(PEN_PRESSURE | PEN_TILT));
}

TEST(Pens, AreTiltedAndTurnedOnlyWhenTheirAxesMove)
{
    x11::PointerDevice device = tablet();
    device.tilt_x = {3, -64, 63, 0};
    device.tilt_y = {4, -64, 63, 0};
    device.turn_or_wheel = {5, -900, 899, 0};
    EXPECT_EQ(press(device, 100).values, uint32_t(PEN_PRESSURE)) << "most pens cannot be turned, some not tilted";
    device.tilt_x.value = -10;
    EXPECT_EQ(press(device, 100).values, uint32_t(PEN_PRESSURE | PEN_TILT));
    device.tilt_x.value = 0;
    EXPECT_EQ(press(device, 100).values, uint32_t(PEN_PRESSURE | PEN_TILT)) << "held upright";
    device.is_tilted = false;
    device.turn_or_wheel.value = 450;
    EXPECT_NEAR(press(device, 100).twist, 0.75, 0.001);
    device.turn_or_wheel.value = 0;
    EXPECT_TRUE(press(device, 100).values & PEN_TWIST);
    device.is_airbrush = true;
    const PenSample sample = press(device, 100);
    EXPECT_EQ(sample.values, uint32_t(PEN_PRESSURE | PEN_WHEEL));
    EXPECT_NEAR(sample.wheel, 0.5, 0.001);
}

TEST(FileDrops, AddressesBecomePaths)
{
    EXPECT_THAT(x11::paths_of_uri_list("# list\r\nfile:///home/a%20b/%C3%B6.png\r\nhttp://x/y\r\nfile://host/c\r\n"),
                testing::ElementsAre(L"/home/a b/ö.png", L"/c"));
}
