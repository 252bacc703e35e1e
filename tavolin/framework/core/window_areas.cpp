#include "tavolin/framework/core/window_areas.h"

#include "platform/windows/window.h"
#include "tavolin/base/content/app_services.h"
#include "tavolin/base/windows/program_windows.h"

namespace
{

Utility::Bounds bounds_of(const RECT& rect)
{
    return {rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top};
}

} // namespace

Utility::Bounds get_main_screen_rect()
{
    const Rect screen = AppServices::Instance().GetMonitorRect(false);
    return {screen.left, screen.top, screen.right - screen.left, screen.bottom - screen.top};
}

Utility::Bounds get_main_window_rect()
{
    RECT rect = {};
    GetWindowRect(program_windows().main, &rect);
    return bounds_of(rect);
}

Utility::Bounds get_main_client_rect()
{
    RECT rect = {};
    GetClientRect(program_windows().main, &rect);
    return bounds_of(rect);
}

double layout_unit()
{
    return AppServices::Instance().GetMenuHeight();
}

double layout_pixels_per_inch()
{
    constexpr double usual = 96;
    const double dpi = AppServices::Instance().GetScreenDpi();
    return dpi > 0 ? dpi : usual;
}
