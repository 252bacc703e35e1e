#include "tests/tavolin/views/document_window_fixture.h"

using PaintingInWindow = DocumentOnScreen;

TEST_F(PaintingInWindow, ShowsTheStrokeWhereTheMouseWent)
{
    Drag({150, 100}, {150, 500});
    EXPECT_EQ(Pixel(300, 150), 0u);
    EXPECT_EQ(Pixel(300, 200), 0xFFFFFFu);
    EXPECT_EQ(Shown(300, 150), 0u);
    EXPECT_EQ(Shown(300, 200), 0xFFFFFFu);
}
