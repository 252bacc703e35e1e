#include "tests/platform/toolbox/offscreen_port.h"

namespace
{
struct RegionOwner {
    RgnHandle region = NewRgn();
    ~RegionOwner() { DisposeRgn(region); }
    operator RgnHandle() const { return region; }
};
} // namespace

TEST(Regions, RecordTheInsideOfADiamond)
{
    OffscreenPort port;
    const auto before = port.Copy();
    RegionOwner diamond;
    OpenRgn();
    MoveTo(10, 0);
    MacLineTo(20, 10);
    MacLineTo(10, 20);
    MacLineTo(0, 10);
    MacLineTo(10, 0);
    CloseRgn(diamond);
    EXPECT_EQ(port.Copy(), before);
    EXPECT_TRUE(PtInRgn({10, 10}, diamond));
    EXPECT_FALSE(PtInRgn({2, 2}, diamond));
    EXPECT_EQ((*diamond.region)->bounds.bottom, 20);
}

TEST(Regions, LeaveOutWhatIsFramedTwice)
{
    OffscreenPort port;
    RegionOwner ring;
    const Rect outer = {0, 0, 20, 20}, inner = {5, 5, 15, 15};
    OpenRgn();
    MacFrameRect(&outer);
    MacFrameRect(&inner);
    CloseRgn(ring);
    EXPECT_TRUE(PtInRgn({4, 4}, ring));
    EXPECT_FALSE(PtInRgn({5, 5}, ring));
}

TEST(Regions, ShrinkAndGrowByPixels)
{
    RegionOwner region, hole, expected;
    SetRectRgn(region, 0, 0, 30, 30);
    SetRectRgn(hole, 10, 10, 20, 20);
    DiffRgn(region, hole, region);
    InsetRgn(region, 2, 1);
    SetRectRgn(expected, 2, 1, 28, 29);
    SetRectRgn(hole, 8, 9, 22, 21);
    DiffRgn(expected, hole, expected);
    EXPECT_TRUE(EqualRgn(region, expected));
    InsetRgn(region, -2, -1);
    SetRectRgn(expected, 0, 0, 30, 30);
    SetRectRgn(hole, 10, 10, 20, 20);
    DiffRgn(expected, hole, expected);
    EXPECT_TRUE(EqualRgn(region, expected));
}

TEST(Regions, FrameLiesInside)
{
    OffscreenPort port;
    RegionOwner region;
    SetRectRgn(region, 5, 5, 15, 15);
    FrameRgn(region);
    EXPECT_EQ(port.Pixel(5, 5), 0u);
    EXPECT_EQ(port.Pixel(14, 14), 0u);
    EXPECT_EQ(port.Pixel(6, 6), 0xFFFFFFu);
    EXPECT_EQ(port.Pixel(15, 15), 0xFFFFFFu);
}
