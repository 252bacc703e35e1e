#include "platform/windows/native_window.h"

#include <algorithm>

// Moving and sizing a window by its frame: a loop of its own until the button is released.

namespace
{
struct Edges {
    bool left, top, right, bottom;
    int code; // of WM_SIZING
};

Edges edges_of(int part)
{
    switch (part) {
    case HTLEFT:
        return {true, false, false, false, WMSZ_LEFT};
    case HTRIGHT:
        return {false, false, true, false, WMSZ_RIGHT};
    case HTTOP:
        return {false, true, false, false, WMSZ_TOP};
    case HTTOPLEFT:
        return {true, true, false, false, WMSZ_TOPLEFT};
    case HTTOPRIGHT:
        return {false, true, true, false, WMSZ_TOPRIGHT};
    case HTBOTTOM:
        return {false, false, false, true, WMSZ_BOTTOM};
    case HTBOTTOMLEFT:
        return {true, false, false, true, WMSZ_BOTTOMLEFT};
    case HTBOTTOMRIGHT:
        return {false, false, true, true, WMSZ_BOTTOMRIGHT};
    default:
        return {true, true, true, true, 0};
    }
}

MINMAXINFO size_limits(NativeWindow& window)
{
    MINMAXINFO limits{};
    limits.min_track = {GetSystemMetrics(SM_CYCAPTION) * 3, GetSystemMetrics(SM_CYCAPTION) + 8};
    limits.max_track = limits.max_size = {32000, 32000};
    SendMessage(&window, WM_GETMINMAXINFO, 0, LPARAM(&limits));
    return limits;
}

RECT dragged(const RECT& start, const Edges& edges, POINT way, const MINMAXINFO& limits)
{
    if (edges.code == 0)
        return moved(start, way.x, way.y);
    RECT rect = start;
    const int width = std::clamp(start.right - start.left +
                                     (edges.left    ? -way.x
                                      : edges.right ? way.x
                                                    : 0),
                                 limits.min_track.x, std::max(limits.min_track.x, limits.max_track.x));
    const int height = std::clamp(start.bottom - start.top +
                                      (edges.top      ? -way.y
                                       : edges.bottom ? way.y
                                                      : 0),
                                  limits.min_track.y, std::max(limits.min_track.y, limits.max_track.y));
    if (edges.left)
        rect.left = rect.right - width;
    else if (edges.right)
        rect.right = rect.left + width;
    if (edges.top)
        rect.top = rect.bottom - height;
    else if (edges.bottom)
        rect.bottom = rect.top + height;
    return rect;
}

void place_on_screen(NativeWindow& window, const RECT& rect)
{
    POINT corner{rect.left, rect.top};
    if (!window.TopLevel())
        ScreenToClient(window.parent, &corner);
    SetWindowPos(&window, HWND_TOP, corner.x, corner.y, rect.right - rect.left, rect.bottom - rect.top,
                 SWP_NOZORDER | SWP_NOACTIVATE);
}
} // namespace

bool next_drag_message(const NativeWindow& window, MSG* message)
{
    while (live_window(const_cast<HWND>(&window)) && GetCapture() == &window) {
        if (PeekMessage(message, nullptr, 0, 0, PM_REMOVE)) {
            if (message->message == WM_QUIT)
                PostQuitMessage(int(message->wParam));
            return message->message != WM_LBUTTONUP && message->message != WM_QUIT;
        }
        if (!(GetAsyncKeyState(VK_LBUTTON) & 0x8000))
            return false;
        WaitMessage();
    }
    return false;
}

void drag_frame(NativeWindow& window, int part)
{
    if (window.restored && part != HTCAPTION)
        return;
    const Edges edges = edges_of(part);
    const MINMAXINFO limits = size_limits(window);
    const RECT start = screen_place(window);
    const POINT from = message_point(GetMessagePos()); // of the press; the pointer may be further by now
    SetCapture(&window);
    SendMessage(&window, WM_ENTERSIZEMOVE, 0, 0);

    MSG message;
    while (next_drag_message(window, &message)) {
        if (message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE) {
            place_on_screen(window, start);
            break;
        }
        if (message.message != WM_MOUSEMOVE) {
            DispatchMessage(&message);
            continue;
        }
        RECT rect = dragged(start, edges, {message.pt.x - from.x, message.pt.y - from.y}, limits);
        SendMessage(&window, edges.code ? WM_SIZING : WM_MOVING, WPARAM(edges.code), LPARAM(&rect));
        if (live_window(&window))
            place_on_screen(window, rect);
    }
    if (!live_window(&window))
        return;
    if (GetCapture() == &window)
        ReleaseCapture();
    SendMessage(&window, WM_EXITSIZEMOVE, 0, 0);
}
