#pragma once

#include "platform/screen/surface.h"
#include "platform/windows/handles.h"

#include <cstdint>
#include <string>

// Native windows: top-level windows on the desktop and the child windows inside them. Coordinates of a child
// count from its parent's client area, all others from the screen. The first window that covers the whole
// desktop becomes the main frame: it follows the desktop's size and has no caption of its own.

using WNDPROC = LRESULT (*)(HWND, UINT, WPARAM, LPARAM);

constexpr uint32_t WS_POPUP = 0x80000000;
constexpr uint32_t WS_CHILD = 0x40000000;
constexpr uint32_t WS_VISIBLE = 0x10000000;
constexpr uint32_t WS_CLIPSIBLINGS = 0x4000000;
constexpr uint32_t WS_DISABLED = 0x2000000;
constexpr uint32_t WS_CLIPCHILDREN = 0x1000000;
constexpr uint32_t WS_CAPTION = 0x800000;
constexpr uint32_t WS_BORDER = 0x400000;
constexpr uint32_t WS_DLGFRAME = 0x200000;
constexpr uint32_t WS_SYSMENU = 0x100000;
constexpr uint32_t WS_THICKFRAME = 0x80000;
constexpr uint32_t WS_MINIMIZEBOX = 0x40000;
constexpr uint32_t WS_MAXIMIZEBOX = 0x20000;
constexpr uint32_t WS_TABSTOP = 0x10000;
constexpr uint32_t WS_GROUP = 0x8000000;
constexpr uint32_t WS_HSCROLL = 0x20000000;
constexpr uint32_t WS_VSCROLL = 0x8000; // the lower 15 bits belong to the classes
constexpr uint32_t WS_OVERLAPPEDWINDOW = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
constexpr uint32_t WS_POPUPWINDOW = WS_POPUP | WS_BORDER | WS_SYSMENU;

constexpr uint32_t WS_EX_LEFT = 0;
constexpr uint32_t WS_EX_TOPMOST = 1;
constexpr uint32_t WS_EX_TOOLWINDOW = 2;
constexpr uint32_t WS_EX_LAYERED = 4;
constexpr uint32_t WS_EX_TRANSPARENT = 8;
constexpr uint32_t WS_EX_NOACTIVATE = 0x10;
constexpr uint32_t WS_EX_NOPARENTNOTIFY = 0x20;
constexpr uint32_t WS_EX_CONTROLPARENT = 0x40;
constexpr uint32_t WS_EX_CLIENTEDGE = 0x80;
constexpr uint32_t WS_EX_WINDOWEDGE = 0x100;
constexpr uint32_t WS_EX_DLGMODALFRAME = 0x200;
constexpr uint32_t WS_EX_COMPOSITED = 0x400;

constexpr uint32_t CS_HREDRAW = 1;
constexpr uint32_t CS_VREDRAW = 2;
constexpr uint32_t CS_OWNDC = 4;
constexpr uint32_t CS_SAVEBITS = 8;
constexpr uint32_t CS_BYTEALIGNCLIENT = 0x10;
constexpr uint32_t CS_DBLCLKS = 0x20;

struct WindowClass {
    std::wstring name; // case doesn't matter
    WNDPROC procedure = nullptr;
    uint32_t style = 0;
    int extra_bytes = 0;
    HBRUSH background = nullptr; // none: WM_ERASEBKGND leaves the pixels
    HCURSOR cursor = nullptr;
    HICON icon = nullptr;
};

bool RegisterClass(const WindowClass& description); // false when the name is taken
bool UnregisterClass(const wchar_t* name);

// What WM_CREATE brings in its LPARAM.
struct CREATESTRUCT {
    void* data;
    HWND parent;
    int x, y, width, height;
    uint32_t style, extended_style;
    const wchar_t* title;
    const wchar_t* class_name;
    intptr_t menu_or_id;
};

// A place or size that stands for the window system's choice.
constexpr int CW_USEDEFAULT = INT32_MIN;

HWND CreateWindowExW(uint32_t extended_style, const wchar_t* class_name, const wchar_t* title, uint32_t style, int x,
                     int y, int width, int height, HWND parent, intptr_t menu_or_id, void* module, void* data);
HWND CreateWindowExA(uint32_t extended_style, const char* class_name, const char* title, uint32_t style, int x, int y,
                     int width, int height, HWND parent, intptr_t menu_or_id, void* module, void* data);
bool DestroyWindow(HWND window);

LRESULT DefWindowProcW(HWND window, UINT message, WPARAM w, LPARAM l);
LRESULT DefMDIChildProcW(HWND window, UINT message, WPARAM w, LPARAM l);
LRESULT DefFrameProcW(HWND window, HWND client, UINT message, WPARAM w, LPARAM l);
LRESULT CallWindowProc(WNDPROC procedure, HWND window, UINT message, WPARAM w, LPARAM l);

inline LRESULT DefWindowProc(HWND window, UINT message, WPARAM w, LPARAM l)
{
    return DefWindowProcW(window, message, w, l);
}
inline LRESULT DefWindowProcA(HWND window, UINT message, WPARAM w, LPARAM l)
{
    return DefWindowProcW(window, message, w, l);
}
inline LRESULT DefMDIChildProc(HWND window, UINT message, WPARAM w, LPARAM l)
{
    return DefMDIChildProcW(window, message, w, l);
}
inline LRESULT DefFrameProc(HWND window, HWND client, UINT message, WPARAM w, LPARAM l)
{
    return DefFrameProcW(window, client, message, w, l);
}
inline LRESULT DefFrameProcA(HWND window, HWND client, UINT message, WPARAM w, LPARAM l)
{
    return DefFrameProcW(window, client, message, w, l);
}

constexpr int SW_HIDE = 0;
constexpr int SW_SHOWNORMAL = 1;
constexpr int SW_SHOWMINIMIZED = 2;
constexpr int SW_SHOWMAXIMIZED = 3;
constexpr int SW_SHOW = 4;
constexpr int SW_SHOWNOACTIVATE = 5;
constexpr int SW_RESTORE = 6;

constexpr uint32_t SWP_NOMOVE = 1;
constexpr uint32_t SWP_NOSIZE = 2;
constexpr uint32_t SWP_NOZORDER = 4;
constexpr uint32_t SWP_NOOWNERZORDER = 8;
constexpr uint32_t SWP_NOACTIVATE = 0x10;
constexpr uint32_t SWP_NOREDRAW = 0x20;
constexpr uint32_t SWP_NOSENDCHANGING = 0x40;
constexpr uint32_t SWP_SHOWWINDOW = 0x80;
constexpr uint32_t SWP_HIDEWINDOW = 0x100;
constexpr uint32_t SWP_FRAMECHANGED = 0x200;

// Places in the stacking order, for the `after` of SetWindowPos.
inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_BOTTOM = reinterpret_cast<HWND>(1);
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(2);
inline const HWND HWND_NOTOPMOST = reinterpret_cast<HWND>(3);

// Comes with WM_WINDOWPOSCHANGING, where every field may be changed, and WM_WINDOWPOSCHANGED.
struct WINDOWPOS {
    HWND window;
    HWND after;
    int x, y, width, height;
    uint32_t flags;
};

// Comes with WM_GETMINMAXINFO.
struct MINMAXINFO {
    POINT max_position, max_size;
    POINT min_track, max_track;
};

bool ShowWindow(HWND window, int how); // whether it was visible before
bool EnableWindow(HWND window, bool enable);
bool MoveWindow(HWND window, int x, int y, int width, int height, bool redraw);
bool SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);
bool BringWindowToTop(HWND window);
bool SetForegroundWindow(HWND window); // null: the one that was active when the program was left
HWND GetForegroundWindow();
HWND SetActiveWindow(HWND window);
HWND GetActiveWindow();

// Several windows placed in one go.
class WindowPositions;
using HDWP = WindowPositions*;
HDWP BeginDeferWindowPos(int expected);
HDWP DeferWindowPos(HDWP positions, HWND window, HWND after, int x, int y, int width, int height, UINT flags);
bool EndDeferWindowPos(HDWP positions);

HWND SetParent(HWND window, HWND parent); // the parent it had
HWND GetParent(HWND window);              // parent of a child, owner of a top-level window
HWND GetDesktopWindow();                  // null: the desktop itself
HWND GetAncestorFrame(HWND window);       // the top-level window that holds it
bool IsChild(HWND parent, HWND window);
HWND WindowFromPoint(POINT screen_point);
HWND FindWindowExA(HWND parent, HWND after, const char* class_name, const char* title);

constexpr int GW_CHILD = 1, GW_HWNDNEXT = 2, GW_HWNDPREV = 3, GW_HWNDFIRST = 4, GW_HWNDLAST = 5, GW_OWNER = 6;
HWND GetWindow(HWND window, int relation);
HWND GetDlgItem(HWND parent, int id);
int GetDlgCtrlID(HWND window);

bool IsWindow(HWND window);
bool IsWindowVisible(HWND window); // together with all its parents
bool IsWindowEnabled(HWND window);
bool IsIconic(HWND window);
bool IsZoomed(HWND window);
std::wstring GetWindowText(HWND window);
std::wstring GetClassName(HWND window);
bool SetWindowTextW(HWND window, const std::wstring& text);

bool GetWindowRect(HWND window, RECT* screen_rect);
bool GetClientRect(HWND window, RECT* rect); // null: the desktop
bool ScreenToClient(HWND window, POINT* point);
bool ClientToScreen(HWND window, POINT* point);
bool AdjustWindowRectEx(RECT* client, uint32_t style, bool menu, uint32_t extended_style);

constexpr uint32_t RDW_INVALIDATE = 1;
constexpr uint32_t RDW_VALIDATE = 2;
constexpr uint32_t RDW_ERASE = 4;
constexpr uint32_t RDW_ALLCHILDREN = 8;
constexpr uint32_t RDW_NOCHILDREN = 0x10;
constexpr uint32_t RDW_UPDATENOW = 0x20;
constexpr uint32_t RDW_FRAME = 0x40;

// The null rectangle is the whole client area.
bool InvalidateRect(HWND window, const RECT* rect, bool erase);
bool InvalidateRgn(HWND window, HRGN region, bool erase);
bool ValidateRect(HWND window, const RECT* rect);
bool GetUpdateRect(HWND window, RECT* rect, bool erase);
bool UpdateWindow(HWND window);
bool RedrawWindow(HWND window, const RECT* rect, HRGN region, UINT flags);
bool ScrollWindow(HWND window, int dx, int dy, const RECT* part, const RECT* clip);

constexpr uint32_t LWA_ALPHA = 2, ULW_ALPHA = 2;

// The region, in window coordinates, clips drawing and hits. The window owns it from then on; null ends it.
bool SetWindowRgn(HWND window, HRGN region, bool redraw);
bool SetLayeredWindowAttributes(HWND window, COLORREF key, uint8_t alpha, UINT flags);

// Puts up a premultiplied picture at a place, either of which may be null to stay as it is.
bool UpdateLayeredWindow(HWND window, const POINT* place, const Surface* picture, uint8_t alpha);

constexpr int GWL_USERDATA = -1;
constexpr int GWL_STYLE = -2;
constexpr int GWL_EXSTYLE = -3;
constexpr int GWL_WNDPROC = -4;
constexpr int GWL_ID = -5;
constexpr int GWL_HWNDPARENT = -6;

// Offsets from 0 up are slots of their own, each wide enough for a pointer, 0 until set.
intptr_t GetWindowLong(HWND window, int at);
intptr_t SetWindowLong(HWND window, int at, intptr_t value); // the value before

// Named data; null when there is none.
bool SetProp(HWND window, const char* name, void* value);
void* GetProp(HWND window, const char* name);

constexpr int SB_HORZ = 0, SB_VERT = 1, SB_CTL = 2;
constexpr uint32_t SIF_RANGE = 1;
constexpr uint32_t SIF_PAGE = 2;
constexpr uint32_t SIF_POS = 4;
constexpr uint32_t SIF_TRACKPOS = 8;
constexpr uint32_t SIF_DISABLENOSCROLL = 0x10;
constexpr uint32_t SIF_ALL = 15;

struct ScrollInfo {
    uint32_t mask = SIF_ALL;
    int min = 0, max = 0; // 0..32767
    uint32_t page = 0;
    int position = 0;
    int track_position = 0;
};

int SetScrollInfo(HWND window, int bar, const ScrollInfo* info, bool redraw); // the position
bool GetScrollInfo(HWND window, int bar, ScrollInfo* info);
bool ShowScrollBar(HWND window, int bar, bool show);

constexpr int SM_CXSCREEN = 0;
constexpr int SM_CYSCREEN = 1;
constexpr int SM_CYMENU = 2; // 20: the unit of all layouts
constexpr int SM_CXEDGE = 3;
constexpr int SM_CYEDGE = 4;
constexpr int SM_CXBORDER = 5;
constexpr int SM_CYBORDER = 6;
constexpr int SM_CXFRAME = 7;
constexpr int SM_CYFRAME = 8;
constexpr int SM_CYCAPTION = 9;
constexpr int SM_CYSMCAPTION = 10;
constexpr int SM_CXVSCROLL = 11;
constexpr int SM_CYHSCROLL = 12;
constexpr int SM_SWAPBUTTON = 13;
constexpr int SM_CXDOUBLECLK = 14;
constexpr int SM_CYDOUBLECLK = 15;
constexpr int SM_CXICON = 16;
constexpr int SM_CYICON = 17;
constexpr int SM_CXCURSOR = 18;
constexpr int SM_CYCURSOR = 19;
constexpr int SM_CXDRAG = 20; // no farther moves a click, in either direction
int GetSystemMetrics(int which);
bool still_clicks(int across, int down); // a pointer that moved so far, in pixels

struct Monitor {
    RECT bounds, work_area;
    bool primary;
};
using MonitorProc = bool (*)(const Monitor& monitor, HDC context, LPARAM data); // false ends the walk
bool EnumDisplayMonitors(HDC context, const RECT* clip, MonitorProc procedure, LPARAM data);

// Menus of native windows hold only ids and states; the toolbox draws and opens the bar.
constexpr uint32_t MF_BYPOSITION = 0x400, MF_GRAYED = 1, MF_DISABLED = 2;
HMENU CreateMenu();
HMENU GetMenu(HWND window);
bool SetMenu(HWND window, HMENU menu);
int GetMenuItemCount(HMENU menu);
bool EnableMenuItem(HMENU menu, UINT item, UINT state);
bool DrawMenuBar(HWND window);
bool DestroyMenu(HMENU menu);

inline bool SetMessageQueue(int)
{
    return true;
}
inline bool SetHandleCount(int)
{
    return true;
}

// The client window of a frame with documents inside. Its data is an MDICREATECLIENT, or null.
struct MDICREATECLIENT {
    HMENU window_menu = nullptr;
    int first_child_id = 0;
};

// What WM_MDICREATE brings.
struct MDICREATESTRUCT {
    const wchar_t* class_name;
    const wchar_t* title;
    int x, y, width, height;
    uint32_t style;
    void* data;
};
