#include "platform/drawing/theme.h"
#include "platform/screen/pen.h"
#include "platform/screen/screen.h"
#include "platform/windows/window.h"

#include <cstdlib>

namespace
{
// Hands don't come down twice on the same place.
int double_click_reach(PenDevice device)
{
    return device == PenDevice::Touch ? 24 : device == PenDevice::Pen ? 10 : 4;
}

// Nor do they keep still while they are down.
int drift_of_click(PenDevice device)
{
    return device == PenDevice::Touch ? 12 : device == PenDevice::Pen ? 8 : 4;
}
} // namespace

int GetSystemMetrics(int which)
{
    switch (which) {
    case SM_CXSCREEN:
        return screen_size().cx;
    case SM_CYSCREEN:
        return screen_size().cy;
    case SM_CYMENU:
        return theme::scaled(20); // the unit of all layouts
    case SM_CXEDGE:
    case SM_CYEDGE:
    case SM_CXBORDER:
    case SM_CYBORDER:
        return 1;
    case SM_CXFRAME:
    case SM_CYFRAME:
        return theme::scaled(4);
    case SM_CXDOUBLECLK:
    case SM_CYDOUBLECLK:
        return theme::scaled(double_click_reach(latest_pen_sample().device));
    case SM_CXDRAG:
        return theme::scaled(drift_of_click(latest_pen_sample().device));
    case SM_CYCAPTION:
    case SM_CYSMCAPTION:
        return theme::scaled(theme::caption_height);
    case SM_CXVSCROLL:
    case SM_CYHSCROLL:
        return theme::scaled(theme::scroll_bar_width);
    case SM_CXICON:
    case SM_CYICON:
    case SM_CXCURSOR:
    case SM_CYCURSOR:
        return theme::scaled(32);
    default:
        return 0;
    }
}

bool still_clicks(int across, int down)
{
    const int reach = GetSystemMetrics(SM_CXDRAG);
    return std::abs(across) <= reach && std::abs(down) <= reach;
}
