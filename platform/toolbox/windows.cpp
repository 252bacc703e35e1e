#include "platform/toolbox/windows.h"

#include "platform/toolbox/event_queue.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/session.h"
#include "platform/toolbox/text.h"
#include "platform/toolbox/window_face.h"
#include "platform/windows/native_window.h"

#include <algorithm>

namespace
{

// Windows of programs that supply no class of their own.
LRESULT plain_procedure(HWND window, UINT message, WPARAM w, LPARAM l)
{
    switch (message) {
    case WM_PAINT:
        return Qmw_EventUpdate(window) ? 0 : default_answer(window, message, w, l);
    case WM_ACTIVATE:
    case WM_CHILDACTIVATE:
    case WM_MOUSEACTIVATE:
        return Qmw_EventActivate(window, message, w, l);
    case WM_SYSCOMMAND:
        return Qmw_SysCommand(false, window, w) ? 0 : default_answer(window, message, w, l);
    case WM_MOUSEWHEEL:
        return Qmw_EventMouseWheel(window, message, w, l);
    case WM_ERASEBKGND:
        return 1;
    default:
        break;
    }
    if (message >= WM_KEYDOWN && message <= WM_SYSKEYUP)
        return Qmw_EventKey(window, message, w, l);
    if ((message >= WM_MOUSEFIRST && message < WM_MOUSEWHEEL) || message == WM_SETCURSOR || message == WM_NCHITTEST ||
        message == WM_NCLBUTTONDOWN || message == WM_NCLBUTTONUP)
        return Qmw_EventMouse(window, message, w, l);
    return default_answer(window, message, w, l);
}

std::wstring plain_class()
{
    static const std::wstring s_name = [] {
        WindowClass description;
        description.name = L"toolbox window";
        description.procedure = plain_procedure;
        RegisterClass(description);
        return description.name;
    }();
    return s_name;
}

struct NativeLook {
    uint32_t style, extended_style;
};

NativeLook look_of(int16_t definition, bool close_box)
{
    const uint32_t closes = close_box ? uint32_t(WS_SYSMENU) : 0;
    switch (definition) {
    case kDocumentWindow:
    case kHiddenDocumentWindow:
        return {WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN, 0};
    case kPaletteWindow:
    case kNewPaletteWindow:
        return {WS_POPUP | WS_CAPTION | WS_CLIPCHILDREN | closes, WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE};
    case kDialogWindow:
        return {WS_POPUP | WS_CAPTION | WS_DLGFRAME | WS_CLIPCHILDREN | closes, WS_EX_DLGMODALFRAME};
    case kDockedPaletteWindow: // lies flat beside the documents
        return {WS_POPUP | WS_CLIPCHILDREN, WS_EX_NOACTIVATE};
    case kBorderlessWindow:
        return {WS_POPUP | WS_BORDER | WS_CLIPCHILDREN, WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE | WS_EX_TOPMOST};
    default:
        return {WS_POPUP, WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE};
    }
}

RECT framed(const Rect& content, const NativeLook& look)
{
    RECT place = native_rect(content);
    AdjustWindowRectEx(&place, look.style, false, look.extended_style);
    return place;
}

HWND create_document(const Rect& content, const std::wstring& title, bool visible, const NativeLook& look)
{
    const SessionInit& session = current_session();
    RECT place = framed(content, look);
    POINT corner = {place.left, place.top};
    ScreenToClient(session.client_window, &corner);
    const MDICREATESTRUCT wanted{session.document_class.c_str(),
                                 title.c_str(),
                                 corner.x,
                                 corner.y,
                                 place.right - place.left,
                                 place.bottom - place.top,
                                 look.style | (visible ? uint32_t(WS_VISIBLE) : 0),
                                 nullptr};
    return HWND(SendMessage(session.client_window, WM_MDICREATE, 0, LPARAM(&wanted)));
}

HWND create_native(const Rect& content, const std::wstring& title, int16_t definition, bool close_box)
{
    const SessionInit& session = current_session();
    const NativeLook look = look_of(definition, close_box);
    const bool is_document = definition == kDocumentWindow || definition == kHiddenDocumentWindow;
    if (is_document && session.client_window && session.window_mode & 1)
        return create_document(content, title, false, look);
    const RECT place = framed(content, look);
    const std::wstring name = session.sub_class.empty() ? plain_class() : session.sub_class;
    return CreateWindowExW(look.extended_style, name.c_str(), title.c_str(), look.style, place.left, place.top,
                           place.right - place.left, place.bottom - place.top, session.main_window, 0, nullptr,
                           nullptr);
}

void place_behind(WindowPtr window, WindowPtr behind)
{
    if (behind && behind != WindowPtr(-1) && details_of(behind))
        SetWindowPos(window->native, behind->native, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

// Reference values by id: ids go on standing for a value that was replaced.
std::vector<Ref>& known_references()
{
    static std::vector<Ref> s_references;
    return s_references;
}

} // namespace

void InitWindows()
{
    window_system().layout_changed = follow_layout;
}

WindowPtr NewCWindow(void* storage, const Rect* bounds, ConstPascal title, bool visible, int16_t definition,
                     WindowPtr behind, bool close_box, Ref ref_con)
{
    InitWindows();
    const HWND native = create_native(*bounds, pascal_to_wide(title), definition, close_box);
    if (!native)
        return nullptr;
    const WindowPtr window = storage ? static_cast<WindowPtr>(storage) : new WindowRecord{};
    GrafPort* const port = qd.thePort;
    OpenCPort(window);
    qd.thePort = port;
    window->drawn = port_was_drawn;
    window->portRect = {0, 0, 0, 0};
    window->windowKind = definition;
    window->goAwayFlag = close_box;
    window->hilited = false;
    window->strucRgn = NewRgn();
    window->contRgn = NewRgn();
    window->updateRgn = NewRgn();
    window->userRect = *bounds;
    window->refCon = ref_con;
    window->native = native;
    toolbox_windows()[window].owns_record = !storage;
    set_toolbox_window(native, window);
    refresh_window_faces();
    place_behind(window, behind);
    if (visible)
        MacShowWindow(window);
    return window;
}

void DisposeWindow(WindowPtr window)
{
    const auto found = toolbox_windows().find(window);
    if (found == toolbox_windows().end())
        return;
    const bool owns_record = found->second.owns_record;
    ToolboxEventQueue::Instance().Forget(window);
    set_toolbox_window(window->native, nullptr);
    toolbox_windows().erase(found);
    DestroyWindow(window->native);
    for (const RgnHandle region : {window->strucRgn, window->contRgn, window->updateRgn})
        DisposeRgn(region);
    CloseCPort(window);
    window->drawn = nullptr;
    if (owns_record)
        delete window;
    refresh_window_faces();
}

void SetWRefCon(WindowPtr window, Ref value)
{
    window->refCon = value;
}

Ref GetWRefCon(WindowPtr window)
{
    return window->refCon;
}

uint32_t GetRefConId(WindowPtr window)
{
    std::vector<Ref>& known = known_references();
    auto found = std::ranges::find(known, window->refCon);
    if (found == known.end())
        found = known.insert(found, window->refCon);
    return uint32_t(found - known.begin()) + 1;
}

Ref ResolveRefCon(uint32_t id)
{
    const std::vector<Ref>& known = known_references();
    return id >= 1 && id <= known.size() ? known[id - 1] : 0;
}

// Order and visibility

void ShowHide(WindowPtr window, bool show)
{
    if (details_of(window))
        ShowWindow(window->native, show ? SW_SHOWNOACTIVATE : SW_HIDE);
}

void MacShowWindow(WindowPtr window)
{
    if (!details_of(window))
        return;
    const bool activates = !(window->native->extended_style & WS_EX_NOACTIVATE);
    ShowWindow(window->native, activates ? SW_SHOW : SW_SHOWNOACTIVATE);
    const CurrentPort current(window);
    EraseRect(&window->portRect); // nothing else shows until its first update
    if (activates && !window->native->TopLevel())
        SendMessage(window->native->parent, WM_MDIACTIVATE, WPARAM(window->native), 0);
}

void HideWindow(WindowPtr window)
{
    ShowHide(window, false);
}

void HiliteWindow(WindowPtr window, bool hilite)
{
    if (!details_of(window))
        return;
    window->hilited = hilite;
    SendMessage(window->native, WM_NCACTIVATE, hilite, 0);
}

void BringToFront(WindowPtr window)
{
    if (details_of(window))
        SetWindowPos(window->native, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void SelectWindow(WindowPtr window)
{
    if (!details_of(window))
        return;
    BringToFront(window);
    if (window->native->extended_style & WS_EX_NOACTIVATE)
        return;
    if (!window->native->TopLevel())
        SendMessage(window->native->parent, WM_MDIACTIVATE, WPARAM(window->native), 0);
    SetActiveWindow(GetAncestorFrame(window->native));
}

WindowPtr FrontWindow()
{
    const std::vector<WindowPtr> order = window_order();
    const auto found = std::ranges::find_if(order, [](WindowPtr window) {
        const bool passing = window->windowKind == kBorderlessWindow || window->windowKind == kHiddenRootWindow;
        return !passing && IsWindowVisible(window->native);
    });
    return found == order.end() ? nullptr : *found;
}

// Place and title

void MacMoveWindow(WindowPtr window, int16_t h, int16_t v, bool to_front)
{
    if (!details_of(window))
        return;
    const POINT now = client_corner(*window->native);
    const RECT& place = window->native->place;
    SetWindowPos(window->native, HWND_TOP, place.left + h - now.x, place.top + v - now.y, 0, 0,
                 SWP_NOSIZE | SWP_NOACTIVATE | (to_front ? 0 : uint32_t(SWP_NOZORDER)));
    if (to_front)
        SelectWindow(window);
}

void SizeWindow(WindowPtr window, int16_t width, int16_t height, bool)
{
    if (!details_of(window))
        return;
    const NativeWindow& native = *window->native;
    const int32_t frame_width = native.Width() - (native.client.right - native.client.left);
    const int32_t frame_height = native.Height() - (native.client.bottom - native.client.top);
    SetWindowPos(window->native, HWND_TOP, 0, 0, width + frame_width, height + frame_height,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void SetWTitle(WindowPtr window, ConstPascal title)
{
    if (details_of(window))
        SetWindowTextW(window->native, pascal_to_wide(title));
}

void GetWTitle(WindowPtr window, PascalBuffer title)
{
    wide_to_pascal(details_of(window) ? GetWindowText(window->native) : std::wstring(), title);
}

// The mouse on a window's frame

int16_t MacFindWindow(Point screen_point, WindowPtr* found)
{
    for (auto& [window, details] : toolbox_windows())
        if (details.close_requested && live_window(window->native)) {
            *found = window;
            return inGoAway;
        }
    const WindowHit hit = hit_window({screen_point.h, screen_point.v});
    *found = toolbox_window_around(hit.window);
    if (!*found)
        return hit.part == HTMENU ? inMenuBar : inDesk;
    if (hit.window != (*found)->native)
        return inContent;
    switch (hit.part) {
    case HTCAPTION:
        return inDrag;
    case HTCLOSE:
        return inGoAway;
    case HTMAXBUTTON:
        return IsZoomed(hit.window) ? inZoomIn : inZoomOut;
    case HTCLIENT:
    case HTBORDER:
        return inContent;
    default:
        return hit.part >= HTLEFT && hit.part <= HTBOTTOMRIGHT ? inGrow : inContent;
    }
}

void DragWindow(WindowPtr window, Point, const Rect*)
{
    if (details_of(window))
        drag_frame(*window->native, HTCAPTION);
}

bool TrackGoAway(WindowPtr window, Point)
{
    WindowDetails* details = details_of(window);
    if (!details)
        return false;
    return std::exchange(details->close_requested, false) || track_frame_button(*window->native, HTCLOSE);
}

bool TrackBox(WindowPtr window, Point, int16_t)
{
    return details_of(window) && track_frame_button(*window->native, HTMAXBUTTON);
}

// The session's view of windows

HWND Qmw_GethWnd(WindowPtr window)
{
    return window ? window->native : nullptr;
}

WindowPtr Qmw_GetwPtr(HWND window)
{
    return toolbox_window(window);
}

WindowPtr Qmw_TopMainWnd()
{
    const std::vector<WindowPtr> order = window_order();
    const auto found = std::ranges::find_if(
        order, [](WindowPtr window) { return window->visible && window->windowKind == kDocumentWindow; });
    if (found == order.end())
        return nullptr;
    SetForegroundWindow(GetAncestorFrame((*found)->native));
    return *found;
}

void Qmw_UpdateWindows(int)
{
    refresh_window_faces();
}
