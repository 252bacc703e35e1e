#pragma once

#include "platform/windows/handles.h"

#include <cstdint>

// The messages of native windows and the queue that brings them. Input comes before WM_PAINT, WM_PAINT before
// WM_TIMER. Every function that looks into the queue fetches waiting input from the screen first.

enum : UINT {
    WM_NULL = 0,
    WM_CREATE = 1,
    WM_DESTROY = 2,
    WM_MOVE = 3,
    WM_CLOSE = 4,
    WM_SIZE = 5,
    WM_ACTIVATE = 6,
    WM_SETFOCUS = 7,
    WM_KILLFOCUS = 8,
    WM_ENABLE = 9,
    WM_SHOWWINDOW = 10,
    WM_SETTEXT = 11,
    WM_PAINT = 12,
    WM_ERASEBKGND = 13,
    WM_QUIT = 14,
    WM_QUERYENDSESSION = 15,
    WM_ENDSESSION = 16,
    WM_DISPLAYCHANGE = 17,
    WM_SETCURSOR = 18,
    WM_MOUSEACTIVATE = 19,
    WM_CHILDACTIVATE = 20,
    WM_GETMINMAXINFO = 21,
    WM_WINDOWPOSCHANGING = 22,
    WM_WINDOWPOSCHANGED = 23,
    WM_DRAWITEM = 24,
    WM_MEASUREITEM = 25,
    WM_SETFONT = 26,
    WM_GETFONT = 27,
    WM_ACTIVATEAPP = 28,
    WM_NOTIFY = 29,
    WM_PARENTNOTIFY = 30,
    WM_NCDESTROY = 31,
    WM_NCCALCSIZE = 32,
    WM_NCHITTEST = 33,
    WM_NCPAINT = 34,
    WM_NCACTIVATE = 35,
    WM_GETDLGCODE = 36,
    WM_POWERBROADCAST = 37,
    WM_INPUTLANGCHANGE = 38,
    WM_STYLECHANGED = 39,
    WM_CANCELMODE = 40,
    WM_CAPTURECHANGED = 41,
    WM_NCLBUTTONDOWN = 48,
    WM_NCLBUTTONUP = 49,
    WM_NCLBUTTONDBLCLK = 50,
    WM_NCMOUSEMOVE = 51,

    WM_KEYDOWN = 0x100,
    WM_KEYUP = 0x101,
    WM_CHAR = 0x102,
    WM_DEADCHAR = 0x103,
    WM_SYSKEYDOWN = 0x104,
    WM_SYSKEYUP = 0x105,
    WM_SYSCHAR = 0x106,
    WM_UNICHAR = 0x109,
    WM_IME_COMPOSITION = 0x10A,
    WM_INITDIALOG = 0x110,
    WM_COMMAND = 0x111,
    WM_SYSCOMMAND = 0x112,
    WM_TIMER = 275,
    WM_HSCROLL = 0x114,
    WM_VSCROLL = 0x115,
    WM_INITMENU = 0x116,
    WM_INITMENUPOPUP = 0x117,
    WM_MENUSELECT = 0x118,
    WM_ENTERIDLE = 0x119,
    WM_CTLCOLORMSGBOX = 0x120,
    WM_CTLCOLOREDIT,
    WM_CTLCOLORLISTBOX,
    WM_CTLCOLORBTN,
    WM_CTLCOLORDLG,
    WM_CTLCOLORSCROLLBAR,
    WM_CTLCOLORSTATIC,

    WM_MOUSEFIRST = 0x200,
    WM_MOUSEMOVE = WM_MOUSEFIRST,
    WM_LBUTTONDOWN,
    WM_LBUTTONUP,
    WM_LBUTTONDBLCLK,
    WM_RBUTTONDOWN,
    WM_RBUTTONUP,
    WM_RBUTTONDBLCLK,
    WM_MBUTTONDOWN,
    WM_MBUTTONUP,
    WM_MBUTTONDBLCLK,
    WM_MOUSEWHEEL,
    WM_MOUSELAST = WM_MOUSEWHEEL,
    WM_MOUSELEAVE,
    WM_MOVING,
    WM_SIZING,
    WM_ENTERSIZEMOVE,
    WM_EXITSIZEMOVE,
    WM_DROPFILES,
    WM_MDICREATE,
    WM_MDIDESTROY,
    WM_MDIACTIVATE,
    WM_MDIMAXIMIZE,
    WM_MDIRESTORE,
    WM_MDINEXT,
    WM_MDIGETACTIVE,
    WM_TABLET_QUERYSYSTEMGESTURESTATUS = 0x2CC,

    // Never sent.
    WM_CHANGECBCHAIN = 0x300,
    WM_DRAWCLIPBOARD,
    WM_CHANGEUISTATE,
    WM_GESTURE,
    WM_GESTURENOTIFY,
    WM_TOUCH,
    WM_PALETTECHANGED,
    WM_QUERYNEWPALETTE,
    WM_SYSCOLORCHANGE,
    WM_THEMECHANGED,
    WM_WININICHANGE,

    WM_CUT = 0x310,
    WM_COPY,
    WM_PASTE,
    WM_CLEAR,
    WM_UNDO,
    WM_GETTEXT, // WPARAM: room in characters, LPARAM: where to
    WM_GETTEXTLENGTH,

    WM_USER = 1024,
};

constexpr uint16_t low_word(uintptr_t value)
{
    return uint16_t(value);
}
constexpr uint16_t high_word(uintptr_t value)
{
    return uint16_t(value >> 16);
}
constexpr uintptr_t pack_words(int low, int high)
{
    return uint32_t(uint16_t(low)) | uint32_t(uint16_t(high)) << 16;
}

// The place in a mouse message: client coordinates, or the screen's in hit tests, wheel and frame messages.
constexpr POINT message_point(LPARAM l)
{
    return {int16_t(low_word(uintptr_t(l))), int16_t(high_word(uintptr_t(l)))};
}

// LPARAM of WM_KEYDOWN and its kin: bit 30 tells a repeated press, the upper half holds the character that the key
// types, 0 for none.
constexpr LPARAM KEY_REPEATS = LPARAM(1) << 30;
constexpr wchar_t typed_character(LPARAM l)
{
    return wchar_t(uint64_t(l) >> 32);
}

// WM_NCCALCSIZE brings a RECT in its LPARAM: the window's place, which becomes that of its client area.

// Answers of WM_GETDLGCODE: what a control does with its keys itself.
enum : int {
    DLGC_WANTARROWS = 1,
    DLGC_WANTTAB = 2,
    DLGC_WANTALLKEYS = 4,
    DLGC_WANTCHARS = 8,
    DLGC_BUTTON = 0x10,
    DLGC_DEFPUSHBUTTON = 0x20,
    DLGC_RADIOBUTTON = 0x40,
    DLGC_STATIC = 0x80,
    DLGC_HASSETSEL = 0x100,
};

// Answers of WM_NCHITTEST.
enum : int {
    HTNOWHERE = 0,
    HTCLIENT = 1,
    HTCAPTION = 2,
    HTSYSMENU,
    HTGROWBOX,
    HTMENU,
    HTHSCROLL,
    HTVSCROLL,
    HTMINBUTTON,
    HTMAXBUTTON,
    HTCLOSE,
    HTLEFT,
    HTRIGHT,
    HTTOP,
    HTTOPLEFT,
    HTTOPRIGHT,
    HTBOTTOM,
    HTBOTTOMLEFT,
    HTBOTTOMRIGHT,
    HTBORDER,
    HTTRANSPARENT = -1,
};

enum : int { WA_INACTIVE = 0, WA_ACTIVE = 1, WA_CLICKACTIVE = 2 };
enum : int { MA_ACTIVATE = 1, MA_ACTIVATEANDEAT, MA_NOACTIVATE, MA_NOACTIVATEANDEAT };
enum : int { SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2 };
enum : uint32_t { MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8, MK_MBUTTON = 0x10 };
constexpr int WHEEL_DELTA = 120;

// WM_SYSCOMMAND; the lower four bits don't count.
enum : uint32_t {
    SC_SIZE = 0xF000,
    SC_MOVE = 0xF010,
    SC_MINIMIZE = 0xF020,
    SC_MAXIMIZE = 0xF030,
    SC_NEXTWINDOW = 0xF040,
    SC_PREVWINDOW = 0xF050,
    SC_CLOSE = 0xF060,
    SC_KEYMENU = 0xF070,
    SC_RESTORE = 0xF080,
    SC_SCREENSAVE = 0xF090,
};

constexpr int PBT_APMSUSPEND = 4;

// The edge that WM_SIZING moves.
enum : int {
    WMSZ_LEFT = 1,
    WMSZ_RIGHT,
    WMSZ_TOP,
    WMSZ_TOPLEFT,
    WMSZ_TOPRIGHT,
    WMSZ_BOTTOM,
    WMSZ_BOTTOMLEFT,
    WMSZ_BOTTOMRIGHT,
};

struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    uint32_t time;
    POINT pt; // screen
};

enum : uint32_t { PM_NOREMOVE = 0, PM_REMOVE = 1 };

int GetMessage(MSG* message, HWND window, UINT first, UINT last); // 0 for WM_QUIT
bool PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove);
bool WaitMessage();
bool WaitMessageFor(uint32_t milliseconds); // also ends when the time is over
bool TranslateMessage(const MSG* message);
LRESULT DispatchMessage(const MSG* message);
bool IsDialogMessage(HWND dialog, MSG* message);

// The close button of the whole program waits while this is off: a tool or a modal loop is at work.
void accept_closing(bool accept);

bool PostMessage(HWND window, UINT message, WPARAM w, LPARAM l);
void PostQuitMessage(int code);

// From another thread it waits until the UI thread has answered.
LRESULT SendMessage(HWND window, UINT message, WPARAM w, LPARAM l);
bool SendNotifyMessage(HWND window, UINT message, WPARAM w, LPARAM l);

UINT RegisterWindowMessageW(const wchar_t* name); // above 0x8000
uint32_t GetMessagePos();                         // as in LPARAM
uint32_t GetMessageTime();
uint32_t GetTickCount();

using TimerProc = void (*)(HWND window, UINT message, uintptr_t id, uint32_t time);

// Without a window the timer gets a new id. An id that runs already starts afresh.
uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, TimerProc procedure);
bool KillTimer(HWND window, uintptr_t id);

enum : uint8_t { ACCEL_SHIFT = 1, ACCEL_CONTROL = 2, ACCEL_ALT = 4 };
int TranslateAccelerator(HWND window, HACCEL accelerators, MSG* message);
