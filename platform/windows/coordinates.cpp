#include "platform/windows/native_window.h"

POINT window_corner(const NativeWindow& window)
{
    POINT corner{window.place.left, window.place.top};
    for (const NativeWindow* w = window.parent; w; w = w->parent) {
        corner.x += w->place.left + w->client.left;
        corner.y += w->place.top + w->client.top;
    }
    return corner;
}

POINT client_corner(const NativeWindow& window)
{
    const POINT corner = window_corner(window);
    return {corner.x + window.client.left, corner.y + window.client.top};
}

RECT screen_place(const NativeWindow& window)
{
    const POINT corner = window_corner(window);
    return {corner.x, corner.y, corner.x + window.Width(), corner.y + window.Height()};
}

bool GetWindowRect(HWND window, RECT* screen_rect)
{
    if (!live_window(window))
        return false;
    *screen_rect = screen_place(*window);
    return true;
}

bool GetClientRect(HWND window, RECT* rect)
{
    if (!window) {
        const SIZE size = screen_size();
        *rect = {0, 0, size.cx, size.cy};
        return true;
    }
    if (!live_window(window))
        return false;
    *rect = moved(window->client, -window->client.left, -window->client.top);
    return true;
}

bool ScreenToClient(HWND window, POINT* point)
{
    if (!live_window(window))
        return !window;
    const POINT corner = client_corner(*window);
    *point = {point->x - corner.x, point->y - corner.y};
    return true;
}

bool ClientToScreen(HWND window, POINT* point)
{
    if (!live_window(window))
        return !window;
    const POINT corner = client_corner(*window);
    *point = {point->x + corner.x, point->y + corner.y};
    return true;
}

bool EnumDisplayMonitors(HDC context, const RECT* clip, MonitorProc procedure, LPARAM data)
{
    for (const MonitorInfo& info : screen_monitors()) {
        if (clip && is_empty(intersection(*clip, info.bounds)))
            continue;
        if (!procedure({info.bounds, info.work_area, info.primary}, context, data))
            return false;
    }
    return true;
}
