#include "platform/toolbox/resources.h"
#include "tavolin/effects/mosaic/tesselation.h"
#include "tests/tavolin/views/document_window_fixture.h"

#include <filesystem>

TEST_F(DocumentOnScreen, TheSpaceBarPushesThePageAsFarAsThePointerGoesWhileADialogWorksOnIt)
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const int16_t file = OpenResFileW((program / "Resources/11.2/EN/Tavolin.rsr").wstring(), kReadResources);
    ASSERT_NE(file, -1);
    const Point corner = document->PictureToWindowPoint({0, 0});
    Point pushed = corner;
    screen.WhenWaiting([&, step = 0]() mutable {
        const POINT from = OnScreen(40, 200);
        switch (step++) {
        case 0:
            screen.PressKey(VK_SPACE);
            screen.Advance(1000);
            screen.Drag({from.x, from.y}, {from.x + 50, from.y + 20}, 5);
            return true;
        case 1:
            pushed = document->PictureToWindowPoint({0, 0});
            screen.ReleaseKey(VK_SPACE);
            screen.TypeKey(VK_RETURN);
            return true;
        }
        return false;
    });
    make_tesselation();
    CloseResFile(file);
    EXPECT_EQ(pushed.h - corner.h, 50);
    EXPECT_EQ(pushed.v - corner.v, 20);
}
