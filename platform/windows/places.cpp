#include "platform/screen/back_end.h"
#include "platform/windows/native_window.h"

#include <algorithm>

// Where windows stand: place, size, order, visibility.

namespace
{
RECT place_of(const WINDOWPOS& position)
{
    return {position.x, position.y, position.x + std::max(position.width, 0),
            position.y + std::max(position.height, 0)};
}

// The window with everything it owns, from top to bottom.
std::vector<NativeWindow*> owned_group(const NativeWindow& window)
{
    std::vector<NativeWindow*> group;
    for (NativeWindow* other : window_system().desktop.children) {
        const NativeWindow* ancestor = other;
        while (ancestor && ancestor != &window)
            ancestor = ancestor->owner;
        if (ancestor)
            group.push_back(other);
    }
    return group;
}

bool is_topmost(const NativeWindow& window)
{
    for (const NativeWindow* w = &window; w; w = w->owner)
        if (w->extended_style & WS_EX_TOPMOST)
            return true;
    return false;
}

size_t index_of(const std::vector<NativeWindow*>& windows, const NativeWindow* window)
{
    return size_t(std::find(windows.begin(), windows.end(), window) - windows.begin());
}

size_t wanted_index(const std::vector<NativeWindow*>& windows, HWND after)
{
    if (after == HWND_TOP || after == HWND_TOPMOST || after == HWND_NOTOPMOST)
        return 0;
    if (after == HWND_BOTTOM)
        return windows.size();
    const size_t found = index_of(windows, after);
    return found == windows.size() ? 0 : found + 1;
}

void restack_child(NativeWindow& window, HWND after)
{
    auto& siblings = window.parent->children;
    const std::vector<NativeWindow*> before = siblings;
    std::erase(siblings, &window);
    siblings.insert(siblings.begin() + ptrdiff_t(wanted_index(siblings, after)), &window);
    if (siblings != before && window.Visible())
        uncover(*window.parent, screen_place(window));
}

void restack_top_level(NativeWindow& window, HWND after)
{
    WindowSystem& system = window_system();
    auto& order = system.desktop.children;
    const std::vector<NativeWindow*> group = owned_group(window);
    std::erase_if(order, [&](NativeWindow* other) { return index_of(group, other) < group.size(); });

    size_t at = wanted_index(order, after);
    if (!is_topmost(window))
        while (at < order.size() && is_topmost(*order[at]))
            ++at;
    if (window.owner)
        at = std::min(at, index_of(order, window.owner));
    if (&window == system.main_frame) // it fills the desktop: nothing may get lost behind it
        at = order.size();
    else if (system.main_frame)
        at = std::min(at, index_of(order, system.main_frame));
    order.insert(order.begin() + ptrdiff_t(at), group.begin(), group.end());

    // The first one stays where it is: open menus, which are no native windows, lie above it.
    const ScreenWindow* above = nullptr;
    for (const NativeWindow* other : order) {
        if (above)
            other->screen->MoveBelow(above);
        above = other->screen.get();
    }
}

void take_place(NativeWindow& window, const RECT& place)
{
    const RECT before = screen_place(window);
    const bool visible = window.Visible();
    window.place = place;
    if (window.TopLevel())
        window.screen->Place(place);
    else if (visible)
        uncover(*window.parent, before);
    tell_layout_changed(window);
}

void send_size(NativeWindow& window)
{
    const int kind = window.minimized ? SIZE_MINIMIZED : window.restored ? SIZE_MAXIMIZED : SIZE_RESTORED;
    const RECT& client = window.client;
    SendMessage(&window, WM_SIZE, WPARAM(kind),
                LPARAM(pack_words(client.right - client.left, client.bottom - client.top)));
}

// The program limits the size of its frame in WM_SIZING, but the frame is sized by the window manager: it has to know
// the limit beforehand.
void limit_desktop_size(NativeWindow& frame)
{
    RECT smallest{0, 0, 1, 1};
    SendMessage(&frame, WM_SIZING, WMSZ_BOTTOMRIGHT, LPARAM(&smallest));
    screen_back_end().SetMinimumSize(std::max(smallest.right - smallest.left, 200),
                                     std::max(smallest.bottom - smallest.top, 150));
}

void change_visibility(NativeWindow& window, bool visible)
{
    if (visible == window.Visible())
        return;
    if (visible) {
        window.style |= WS_VISIBLE;
        window.shown_at = GetTickCount();
    } else {
        window.style &= ~WS_VISIBLE;
    }
    if (window.TopLevel())
        window.screen->Show(visible);
    if (&window == window_system().main_frame) {
        if (visible)
            limit_desktop_size(window);
        screen_back_end().ShowDesktop(visible);
    }
    if (visible)
        invalidate_whole(window);
    else if (!window.TopLevel())
        uncover(*window.parent, screen_place(window));
    tell_layout_changed(window);
}

bool same_place(const RECT& a, const RECT& b)
{
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

void leave_hidden_window(NativeWindow& window)
{
    WindowSystem& system = window_system();
    if (system.capture == &window || IsChild(&window, system.capture))
        ReleaseCapture();
    if (system.active == &window)
        activate_next_window(window);
    else if (system.focus && (system.focus == &window || IsChild(&window, system.focus)))
        SetFocus(window.TopLevel() ? nullptr : window.parent);
}

// The extent of a maximised window: the desktop's work area or the client area of the documents.
RECT full_place(NativeWindow& window)
{
    if (!window.TopLevel())
        return {0, 0, window.parent->client.right - window.parent->client.left,
                window.parent->client.bottom - window.parent->client.top};
    return screen_monitors().front().work_area;
}

void maximize(NativeWindow& window)
{
    if (&window == window_system().main_frame) {
        screen_back_end().SetMaximized(true);
        return;
    }
    if (!window.restored)
        window.restored = window.place;
    window.minimized = false;
    const RECT full = full_place(window);
    SetWindowPos(&window, HWND_TOP, full.left, full.top, full.right - full.left, full.bottom - full.top,
                 SWP_FRAMECHANGED | SWP_NOACTIVATE);
}

void restore(NativeWindow& window)
{
    if (&window == window_system().main_frame) {
        screen_back_end().SetMinimized(false);
        screen_back_end().SetMaximized(false);
    }
    window.minimized = false;
    if (!window.restored)
        return;
    const RECT before = *window.restored;
    window.restored.reset();
    SetWindowPos(&window, HWND_TOP, before.left, before.top, before.right - before.left, before.bottom - before.top,
                 SWP_FRAMECHANGED | SWP_NOACTIVATE);
}
} // namespace

void restack(NativeWindow& window, HWND after)
{
    if (window.TopLevel())
        restack_top_level(window, after);
    else
        restack_child(window, after);
    tell_layout_changed(window);
}

void tell_layout_changed(NativeWindow& window)
{
    if (window_system().layout_changed)
        window_system().layout_changed(window);
}

bool SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags)
{
    if (!live_window(window))
        return false;
    WINDOWPOS position{window, after, x, y, width, height, flags};
    if (flags & SWP_NOMOVE) {
        position.x = window->place.left;
        position.y = window->place.top;
    }
    if (flags & SWP_NOSIZE) {
        position.width = window->Width();
        position.height = window->Height();
    }
    if (!(flags & SWP_NOSENDCHANGING))
        SendMessage(window, WM_WINDOWPOSCHANGING, 0, LPARAM(&position));
    if (!live_window(window))
        return false;
    if (after == HWND_TOPMOST)
        window->extended_style |= WS_EX_TOPMOST;
    else if (after == HWND_NOTOPMOST)
        window->extended_style &= ~WS_EX_TOPMOST;
    if (!(position.flags & SWP_NOZORDER))
        restack(*window, position.after);

    const RECT before = window->place;
    const RECT place = window == window_system().main_frame ? before : place_of(position);
    const bool moved = place.left != before.left || place.top != before.top;
    const bool sized = place.right - place.left != before.right - before.left ||
                       place.bottom - place.top != before.bottom - before.top;
    if (!same_place(place, before))
        take_place(*window, place);
    if (sized || position.flags & SWP_FRAMECHANGED)
        calculate_client(*window);
    if (position.flags & SWP_SHOWWINDOW)
        change_visibility(*window, true);
    if (position.flags & SWP_HIDEWINDOW)
        change_visibility(*window, false);
    const bool redraw = sized || position.flags & SWP_FRAMECHANGED || (moved && !window->TopLevel());
    if (redraw && !(position.flags & SWP_NOREDRAW))
        invalidate_whole(*window);

    position.x = place.left;
    position.y = place.top;
    position.width = place.right - place.left;
    position.height = place.bottom - place.top;
    if (!moved)
        position.flags |= SWP_NOMOVE;
    if (!sized)
        position.flags |= SWP_NOSIZE;
    SendMessage(window, WM_WINDOWPOSCHANGED, 0, LPARAM(&position));
    if (position.flags & SWP_HIDEWINDOW && live_window(window))
        leave_hidden_window(*window);
    const bool may_activate = !(position.flags & (SWP_NOACTIVATE | SWP_HIDEWINDOW | SWP_NOZORDER));
    if (!may_activate || !live_window(window) || !window->Visible() || window->extended_style & WS_EX_NOACTIVATE)
        return true;
    if (window->TopLevel())
        activate_window(window, WA_ACTIVE);
    else if (document_of(*window) == window)
        activate_document(*window);
    return true;
}

// The default answer to WM_WINDOWPOSCHANGED.
void send_move_and_size(NativeWindow& window, const WINDOWPOS& position)
{
    if (!(position.flags & SWP_NOMOVE)) {
        const POINT corner{window.place.left + window.client.left, window.place.top + window.client.top};
        SendMessage(&window, WM_MOVE, 0, LPARAM(pack_words(corner.x, corner.y)));
    }
    if (live_window(&window) && (!(position.flags & SWP_NOSIZE) || position.flags & SWP_FRAMECHANGED))
        send_size(window);
}

bool MoveWindow(HWND window, int x, int y, int width, int height, bool redraw)
{
    const UINT quiet = SWP_NOZORDER | SWP_NOACTIVATE;
    return SetWindowPos(window, HWND_TOP, x, y, width, height, redraw ? quiet : quiet | SWP_NOREDRAW);
}

bool BringWindowToTop(HWND window)
{
    return SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
}

bool ShowWindow(HWND window, int how)
{
    if (!live_window(window))
        return false;
    const bool was_visible = window->Visible();
    if (how == SW_HIDE) {
        if (was_visible) {
            SendMessage(window, WM_SHOWWINDOW, false, 0);
            SetWindowPos(window, HWND_TOP, 0, 0, 0, 0,
                         SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_HIDEWINDOW);
        }
        return was_visible;
    }
    if (how == SW_SHOWMINIMIZED) {
        window->minimized = true;
        if (window == window_system().main_frame)
            screen_back_end().SetMinimized(true);
        return was_visible;
    }
    if (how == SW_SHOWMAXIMIZED)
        maximize(*window);
    else if (how == SW_SHOWNORMAL || how == SW_RESTORE)
        restore(*window);
    if (!was_visible && live_window(window)) {
        SendMessage(window, WM_SHOWWINDOW, true, 0);
        const bool quiet = how == SW_SHOWNOACTIVATE || window->extended_style & WS_EX_NOACTIVATE || !window->TopLevel();
        const UINT show = SWP_NOMOVE | SWP_NOSIZE | SWP_SHOWWINDOW;
        SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, quiet ? show | SWP_NOZORDER | SWP_NOACTIVATE : show);
    }
    if (how != SW_SHOWNOACTIVATE && live_window(window) && document_of(*window) == window)
        activate_document(*window);
    return was_visible;
}

bool EnableWindow(HWND window, bool enable)
{
    if (!live_window(window))
        return false;
    const bool was_disabled = !window->Enabled();
    if (enable != was_disabled)
        return was_disabled;
    if (enable)
        window->style &= ~WS_DISABLED;
    else
        window->style |= WS_DISABLED;
    WindowSystem& system = window_system();
    if (!enable && system.capture == window)
        ReleaseCapture();
    if (!enable && system.focus == window && !window->TopLevel())
        SetFocus(nullptr);
    SendMessage(window, WM_ENABLE, enable, 0);
    return was_disabled;
}

class WindowPositions
{
public:
    std::vector<WINDOWPOS> all;
};

HDWP BeginDeferWindowPos(int expected)
{
    auto* positions = new WindowPositions;
    positions->all.reserve(size_t(std::clamp(expected, 0, 1000)));
    return positions;
}

HDWP DeferWindowPos(HDWP positions, HWND window, HWND after, int x, int y, int width, int height, UINT flags)
{
    if (positions)
        positions->all.push_back({window, after, x, y, width, height, flags});
    return positions;
}

bool EndDeferWindowPos(HDWP positions)
{
    const std::unique_ptr<WindowPositions> owned(positions);
    if (!owned)
        return false;
    for (const WINDOWPOS& p : owned->all)
        SetWindowPos(p.window, p.after, p.x, p.y, p.width, p.height, p.flags);
    return true;
}
