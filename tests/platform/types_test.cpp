#include "platform/toolbox/types.h"

TEST(Rectangles, ThatOnlyTouchShareNothing)
{
    const Rect left = {0, 0, 10, 10};
    const Rect right = {0, 10, 10, 20};
    Rect shared = {1, 2, 3, 4};
    EXPECT_FALSE(SectRect(&left, &right, &shared));
    EXPECT_EQ(shared, Rect{});
}

TEST(Rectangles, SumsAreCutToSixteenBits)
{
    Rect rect = {0, 32767, 1, 32767};
    MacOffsetRect(&rect, 2, 0);
    EXPECT_EQ(rect.left, -32767);
}
