#include "tavolin/document/canvas_grid.h"
#include "tests/tavolin/views/document_window_fixture.h"

using GridOnScreen = DocumentOnScreen;

TEST_F(GridOnScreen, ComesAndGoesAtOnce)
{
    current_grid() = {};
    toggle_grid();
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(120, 30), 0x8080FFu);
    toggle_grid();
    screen.RunUntilIdle();
    EXPECT_EQ(Shown(120, 30), 0xFFFFFFu);
}
