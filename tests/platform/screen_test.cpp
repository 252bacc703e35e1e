#include "platform/drawing/theme.h"
#include "platform/screen/memory_screen.h"
#include "platform/screen/screen.h"

namespace
{
void fill(ScreenWindow& window, uint32_t colour)
{
    const Surface pixels = window.Pixels();
    for (int32_t y = 0; y < pixels.height; ++y)
        std::fill_n(pixels.row(y), pixels.width, colour);
    window.Changed(RECT{0, 0, pixels.width, pixels.height});
}

struct StackedWindows : testing::Test {
    MemoryScreen screen{300, 200};
    ScreenWindow back, front;

    StackedWindows()
    {
        back.Place({0, 0, 300, 200});
        front.Place({50, 50, 100, 100});
        back.Show(true);
        front.Show(true);
        fill(back, 0x204060);
        fill(front, 0xFF0000);
    }
};
} // namespace

TEST_F(StackedWindows, MovingAWindowUncoversWhatLiesBelow)
{
    ASSERT_EQ(screen.Pixel(60, 60), 0xFF0000u);
    front.Place({120, 60, 170, 110});
    EXPECT_EQ(screen.Pixel(60, 60), 0x204060u);
    EXPECT_EQ(screen.Pixel(120, 60), 0xFF0000u);
    EXPECT_EQ(screen.Pixel(169, 109), 0xFF0000u);
    EXPECT_EQ(screen.Pixel(170, 110), 0x204060u);
}

TEST_F(StackedWindows, TheTopByteCountsOnlyInTranslucentWindows)
{
    fill(front, 0x00FF0000);
    EXPECT_EQ(screen.Pixel(60, 60), 0xFF0000u);
    front.SetTranslucent(true);
    fill(front, 0x80800000);
    EXPECT_EQ(screen.Pixel(60, 60), 0x902030u);
}

TEST_F(StackedWindows, OpacityAndShapeLetTheWindowBelowThrough)
{
    front.SetOpacity(0);
    EXPECT_EQ(screen.Pixel(60, 60), 0x204060u);
    front.SetOpacity(255);
    front.SetShape(NativeRegion(RECT{0, 0, 5, 50}));
    EXPECT_EQ(screen.Pixel(54, 60), 0xFF0000u);
    EXPECT_EQ(screen.Pixel(55, 60), 0x204060u);
    EXPECT_FALSE(front.Hit({55, 60}));
}

TEST_F(StackedWindows, OrderDecidesWhoIsSeen)
{
    back.MoveBelow(nullptr);
    EXPECT_EQ(screen.Pixel(60, 60), 0x204060u);
    front.MoveBelow(nullptr);
    EXPECT_EQ(screen.Pixel(60, 60), 0xFF0000u);
    front.MoveToBottom();
    EXPECT_EQ(screen.Pixel(60, 60), 0x204060u);
}

TEST_F(StackedWindows, AGrownWindowKeepsItsPixels)
{
    back.Place({0, 0, 10, 10});
    back.Place({0, 0, 20, 20});
    EXPECT_EQ(screen.Pixel(9, 9), 0x204060u);
    EXPECT_EQ(screen.Pixel(10, 10), theme::face & 0xFFFFFF);
}
