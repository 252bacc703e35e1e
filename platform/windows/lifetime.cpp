#include "platform/drawing/bitmap.h"
#include "platform/drawing/theme.h"
#include "platform/screen/back_end.h"
#include "platform/toolbox/text.h"
#include "platform/windows/classes.h"
#include "platform/windows/native_window.h"

#include <deque>

// Making and destroying windows.

namespace
{
// A window that is destroyed by one of its own messages still stands on the stack of calls; its memory, and with it
// its address, is used again much later.
constexpr size_t remembered_windows = 512;

void retire(NativeWindow* window)
{
    static std::deque<std::unique_ptr<NativeWindow>> retired;
    window->screen.reset();
    window->shape.reset();
    window->properties.clear();
    retired.emplace_back(window);
    if (retired.size() > remembered_windows)
        retired.pop_front();
}

bool covers_desktop(const RECT& place)
{
    const SIZE desktop = screen_size();
    return place.left <= 0 && place.top <= 0 && place.right >= desktop.cx && place.bottom >= desktop.cy;
}

// The main frame's title and icon are those of the program.
void show_identity(const NativeWindow& frame)
{
    screen_back_end().SetTitle(frame.title);
    if (const HICON icon = frame.type->description.icon)
        screen_back_end().SetIcon(icon->Pixels());
}

RECT first_place(int x, int y, int width, int height, const NativeWindow& parent)
{
    const RECT room = parent.client;
    if (x == CW_USEDEFAULT) {
        static int cascade = 0;
        x = y = 24 * (cascade++ % 10);
    }
    if (y == CW_USEDEFAULT)
        y = x;
    if (width == CW_USEDEFAULT)
        width = (room.right - room.left) * 2 / 3;
    if (height == CW_USEDEFAULT)
        height = (room.bottom - room.top) * 2 / 3;
    return {x, y, x + std::max(width, 0), y + std::max(height, 0)};
}

void join_family(NativeWindow& window, HWND parent)
{
    WindowSystem& system = window_system();
    if (window.style & WS_CHILD) {
        window.parent = parent;
    } else {
        window.parent = &system.desktop;
        window.owner = parent ? &top_level_of(*parent) : nullptr;
        window.screen = std::make_unique<ScreenWindow>();
        window.screen->SetClickThrough((window.extended_style & (WS_EX_LAYERED | WS_EX_TRANSPARENT)) ==
                                       (WS_EX_LAYERED | WS_EX_TRANSPARENT));
    }
    auto& siblings = window.parent->children;
    siblings.insert(siblings.begin(), &window);
}

void leave_family(NativeWindow& window)
{
    std::erase(window.parent->children, &window);
    for (NativeWindow* other : window_system().desktop.children)
        if (other->owner == &window)
            other->owner = nullptr;
}

void destroy_children(NativeWindow& window)
{
    while (!window.children.empty()) {
        NativeWindow* child = window.children.front();
        DestroyWindow(child);
        if (!window.children.empty() && window.children.front() == child)
            std::erase(window.children, child);
    }
}

void destroy_owned(const NativeWindow& window)
{
    const std::vector<NativeWindow*> others = window_system().desktop.children;
    for (NativeWindow* other : others)
        if (live_window(other) && other->owner == &window)
            DestroyWindow(other);
}
} // namespace

WindowSystem& window_system()
{
    static WindowSystem system;
    return system;
}

NativeWindow* live_window(HWND window)
{
    return window && window_system().live.contains(window) ? window : nullptr;
}

bool IsWindow(HWND window)
{
    return live_window(window);
}

HWND CreateWindowExW(uint32_t extended_style, const wchar_t* class_name, const wchar_t* title, uint32_t style, int x,
                     int y, int width, int height, HWND parent, intptr_t menu_or_id, void*, void* data)
{
    WindowSystem& system = window_system();
    const auto type = find_window_class(class_name);
    parent = live_window(parent);
    if (!type || ((style & WS_CHILD) && !parent))
        return nullptr;
    const SIZE desktop = screen_size();
    system.desktop.place = system.desktop.client = {0, 0, desktop.cx, desktop.cy};

    auto made = std::make_unique<NativeWindow>();
    system.live.insert(made.get()); // may find no memory
    NativeWindow* const window = made.release();
    window->type = type;
    ++type->users;
    window->procedure = type->description.procedure;
    window->style = style & ~WS_VISIBLE;
    window->extended_style = extended_style;
    window->title = title ? title : L"";
    if (style & WS_CHILD)
        window->id = menu_or_id;
    else
        window->menu = reinterpret_cast<HMENU>(menu_or_id);
    join_family(*window, parent);
    window->place = first_place(x, y, width, height, *window->parent);
    if (window->TopLevel()) {
        const bool full = !system.main_frame && !(extended_style & WS_EX_TOOLWINDOW) && covers_desktop(window->place);
        if (full) {
            system.main_frame = window;
            window->place = system.desktop.place;
            show_identity(*window);
        }
        window->screen->Place(window->place);
        const uint32_t pop_up = WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE; // menus and open lists
        const bool raised =
            style & (WS_CAPTION | WS_BORDER | WS_DLGFRAME | WS_THICKFRAME) || (extended_style & pop_up) == pop_up;
        if (raised && !full && !(extended_style & WS_EX_LAYERED))
            window->screen->SetShadow(theme::scaled(10));
    }
    restack(*window, HWND_TOP);
    calculate_client(*window);

    CREATESTRUCT creation{
        data,  parent,         window->place.left,    window->place.top, window->Width(), window->Height(),
        style, extended_style, window->title.c_str(), class_name,        menu_or_id};
    if (SendMessage(window, WM_CREATE, 0, LPARAM(&creation)) == -1) {
        DestroyWindow(window);
        return nullptr;
    }
    if (!live_window(window))
        return nullptr;
    SendMessage(
        window, WM_SIZE, SIZE_RESTORED,
        LPARAM(pack_words(window->client.right - window->client.left, window->client.bottom - window->client.top)));
    SendMessage(window, WM_MOVE, 0, LPARAM(pack_words(window->place.left, window->place.top)));
    if ((style & WS_CHILD) && !(extended_style & WS_EX_NOPARENTNOTIFY))
        SendMessage(window->parent, WM_PARENTNOTIFY, pack_words(WM_CREATE, int(window->id)), LPARAM(window));
    if (live_window(window) && (style & WS_VISIBLE))
        ShowWindow(window, SW_SHOW);
    return live_window(window);
}

HWND CreateWindowExA(uint32_t extended_style, const char* class_name, const char* title, uint32_t style, int x, int y,
                     int width, int height, HWND parent, intptr_t menu_or_id, void* module, void* data)
{
    return CreateWindowExW(extended_style, utf8_to_wide(class_name ? class_name : "").c_str(),
                           utf8_to_wide(title ? title : "").c_str(), style, x, y, width, height, parent, menu_or_id,
                           module, data);
}

bool DestroyWindow(HWND window)
{
    if (!live_window(window))
        return false;
    WindowSystem& system = window_system();
    if (window->TopLevel())
        destroy_owned(*window);
    if (window->Visible())
        ShowWindow(window, SW_HIDE);
    if (!live_window(window))
        return true;
    SendMessage(window, WM_DESTROY, 0, 0);
    if (!live_window(window))
        return true;
    destroy_children(*window);
    SendMessage(window, WM_NCDESTROY, 0, 0);
    if (!live_window(window))
        return true;
    document_is_going(*window);
    forget_window(*window);
    leave_family(*window);
    if (system.main_frame == window)
        system.main_frame = nullptr;
    --window->type->users;
    system.live.erase(window);
    retire(window);
    return true;
}
