#include "platform/screen/back_end.h"
#include "platform/toolbox/text.h"
#include "platform/windows/classes.h"
#include "platform/windows/native_window.h"

#include <algorithm>

// Families of windows, and the plain values that a window carries.

HWND SetParent(HWND window, HWND parent)
{
    if (!live_window(window))
        return nullptr;
    const bool visible = window->Visible();
    if (visible)
        ShowWindow(window, SW_HIDE);
    NativeWindow* before = window->parent;
    std::erase(before->children, window);
    if (live_window(parent)) {
        window->screen.reset();
        window->owner = nullptr;
        window->parent = parent;
    } else {
        window->parent = &window_system().desktop;
        window->screen = std::make_unique<ScreenWindow>();
        window->screen->Place(window->place);
        window->owner = window_system().main_frame != window ? window_system().main_frame : nullptr;
    }
    window->parent->children.insert(window->parent->children.begin(), window);
    restack(*window, HWND_TOP);
    calculate_client(*window);
    if (visible)
        ShowWindow(window, SW_SHOWNOACTIVATE);
    return before == &window_system().desktop ? nullptr : before;
}

HWND GetParent(HWND window)
{
    if (!live_window(window))
        return nullptr;
    return window->TopLevel() ? window->owner : window->parent;
}

HWND GetDesktopWindow()
{
    return nullptr;
}

NativeWindow& top_level_of(NativeWindow& window)
{
    NativeWindow* top = &window;
    while (top->parent && top->parent != &window_system().desktop)
        top = top->parent;
    return *top;
}

HWND GetAncestorFrame(HWND window)
{
    return live_window(window) ? &top_level_of(*window) : nullptr;
}

bool IsChild(HWND parent, HWND window)
{
    if (!live_window(parent) || !live_window(window))
        return false;
    for (const NativeWindow* w = window->parent; w; w = w->parent)
        if (w == parent)
            return true;
    return false;
}

HWND FindWindowExA(HWND parent, HWND after, const char* class_name, const char* title)
{
    const NativeWindow& family = live_window(parent) ? *parent : window_system().desktop;
    const auto type = class_name ? find_window_class(utf8_to_wide(class_name).c_str()) : nullptr;
    if (class_name && !type)
        return nullptr;
    auto from = family.children.begin();
    if (after) {
        from = std::find(from, family.children.end(), after);
        if (from == family.children.end())
            return nullptr;
        ++from;
    }
    const auto found = std::find_if(from, family.children.end(), [&](const NativeWindow* window) {
        return (!type || window->type == type) && (!title || window->title == utf8_to_wide(title));
    });
    return found == family.children.end() ? nullptr : *found;
}

HWND GetWindow(HWND window, int relation)
{
    if (!window && relation == GW_CHILD)
        window = &window_system().desktop;
    else if (!live_window(window))
        return nullptr;
    if (relation == GW_CHILD)
        return window->children.empty() ? nullptr : window->children.front();
    if (relation == GW_OWNER)
        return window->owner;
    const auto& siblings = window->parent->children;
    const auto here = std::find(siblings.begin(), siblings.end(), window);
    switch (relation) {
    case GW_HWNDNEXT:
        return here + 1 == siblings.end() ? nullptr : here[1];
    case GW_HWNDPREV:
        return here == siblings.begin() ? nullptr : here[-1];
    case GW_HWNDFIRST:
        return siblings.front();
    case GW_HWNDLAST:
        return siblings.back();
    default:
        return nullptr;
    }
}

HWND GetDlgItem(HWND parent, int id)
{
    if (!live_window(parent))
        return nullptr;
    const auto found = std::find_if(parent->children.begin(), parent->children.end(),
                                    [id](const NativeWindow* child) { return child->id == id; });
    return found == parent->children.end() ? nullptr : *found;
}

int GetDlgCtrlID(HWND window)
{
    return live_window(window) ? int(window->id) : 0;
}

bool IsWindowVisible(HWND window)
{
    if (!live_window(window))
        return false;
    for (const NativeWindow* w = window; w != &window_system().desktop; w = w->parent)
        if (!w->Visible())
            return false;
    return true;
}

bool IsWindowEnabled(HWND window)
{
    return live_window(window) && window->Enabled();
}

bool IsIconic(HWND window)
{
    return live_window(window) && window->minimized;
}

bool IsZoomed(HWND window)
{
    if (!live_window(window))
        return false;
    return window == window_system().main_frame ? screen_back_end().IsMaximized() : window->restored.has_value();
}

std::wstring GetWindowText(HWND window)
{
    return live_window(window) ? window->title : std::wstring();
}

std::wstring GetClassName(HWND window)
{
    return live_window(window) ? window->type->description.name : std::wstring();
}

bool SetWindowTextW(HWND window, const std::wstring& text)
{
    return live_window(window) && SendMessage(window, WM_SETTEXT, 0, LPARAM(text.c_str()));
}

intptr_t GetWindowLong(HWND window, int at)
{
    if (!live_window(window))
        return 0;
    switch (at) {
    case GWL_STYLE:
        return window->style;
    case GWL_EXSTYLE:
        return window->extended_style;
    case GWL_WNDPROC:
        return intptr_t(window->procedure);
    case GWL_ID:
        return window->id;
    case GWL_HWNDPARENT:
        return intptr_t(GetParent(window));
    default:
        const auto found = window->longs.find(at);
        return found == window->longs.end() ? 0 : found->second;
    }
}

intptr_t SetWindowLong(HWND window, int at, intptr_t value)
{
    if (!live_window(window))
        return 0;
    const intptr_t before = GetWindowLong(window, at);
    switch (at) {
    case GWL_STYLE:
        window->style = (uint32_t(value) & ~WS_VISIBLE) | (window->style & WS_VISIBLE);
        SendMessage(window, WM_STYLECHANGED, WPARAM(at), 0);
        break;
    case GWL_EXSTYLE:
        window->extended_style = uint32_t(value);
        if (window->TopLevel())
            window->screen->SetClickThrough((value & WS_EX_LAYERED) && (value & WS_EX_TRANSPARENT));
        break;
    case GWL_WNDPROC:
        window->procedure = WNDPROC(value);
        break;
    case GWL_ID:
        window->id = value;
        break;
    case GWL_HWNDPARENT:
        if (window->TopLevel()) {
            window->owner = live_window(HWND(value));
            restack(*window, HWND_TOP);
        }
        break;
    default:
        window->longs[at] = value;
    }
    return before;
}

bool SetProp(HWND window, const char* name, void* value)
{
    if (!live_window(window))
        return false;
    window->properties[name] = value;
    return true;
}

void* GetProp(HWND window, const char* name)
{
    if (!live_window(window))
        return nullptr;
    const auto found = window->properties.find(name);
    return found == window->properties.end() ? nullptr : found->second;
}
