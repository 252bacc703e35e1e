#include "tavolin/base/windows/monitor_manager.h"

#include "platform/screen/memory_screen.h"

namespace
{

TEST(Monitors, BringWindowsIntoView)
{
    const MemoryScreen screen(1280, 800);
    MonitorManager& monitors = MonitorManager::Instance();
    monitors.Refresh();
    Rect rect = {100, 1210, 200, 1310}; // 30 pixels beyond the right edge
    EXPECT_FALSE(monitors.FitRectToDesktop(rect, false));
    EXPECT_TRUE(monitors.FitRectToDesktop(rect, true));
    EXPECT_EQ(rect, (Rect{100, 1180, 200, 1280}));
    rect = {-500, 2000, -400, 2100};
    EXPECT_TRUE(monitors.FitRectToDesktop(rect, false));
    EXPECT_EQ(rect, (Rect{0, 1180, 100, 1280}));
    EXPECT_EQ(monitors.ProfileName(monitors.Count()), L"");
}

} // namespace
