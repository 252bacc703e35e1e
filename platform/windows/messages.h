#pragma once

#include "platform/windows/handles.h"

#include <cstdint>

// The messages of native windows and the queue that brings them. Input comes before WM_PAINT, WM_PAINT before
// WM_TIMER. Every function that looks into the queue fetches waiting input from the screen first.

constexpr UINT WM_NULL = 0;
constexpr UINT WM_CREATE = 1;
constexpr UINT WM_DESTROY = 2;
constexpr UINT WM_MOVE = 3;
constexpr UINT WM_CLOSE = 4;
constexpr UINT WM_SIZE = 5;
constexpr UINT WM_ACTIVATE = 6;
constexpr UINT WM_SETFOCUS = 7;
constexpr UINT WM_KILLFOCUS = 8;
constexpr UINT WM_ENABLE = 9;
constexpr UINT WM_SHOWWINDOW = 10;
constexpr UINT WM_SETTEXT = 11;
constexpr UINT WM_PAINT = 12;
constexpr UINT WM_ERASEBKGND = 13;
constexpr UINT WM_QUIT = 14;
constexpr UINT WM_QUERYENDSESSION = 15;
constexpr UINT WM_ENDSESSION = 16;
constexpr UINT WM_DISPLAYCHANGE = 17;
constexpr UINT WM_SETCURSOR = 18;
constexpr UINT WM_MOUSEACTIVATE = 19;
constexpr UINT WM_CHILDACTIVATE = 20;
constexpr UINT WM_GETMINMAXINFO = 21;
constexpr UINT WM_WINDOWPOSCHANGING = 22;
constexpr UINT WM_WINDOWPOSCHANGED = 23;
constexpr UINT WM_DRAWITEM = 24;
constexpr UINT WM_MEASUREITEM = 25;
constexpr UINT WM_SETFONT = 26;
constexpr UINT WM_GETFONT = 27;
constexpr UINT WM_ACTIVATEAPP = 28;
constexpr UINT WM_NOTIFY = 29;
constexpr UINT WM_PARENTNOTIFY = 30;
constexpr UINT WM_NCDESTROY = 31;
constexpr UINT WM_NCCALCSIZE = 32;
constexpr UINT WM_NCHITTEST = 33;
constexpr UINT WM_NCPAINT = 34;
constexpr UINT WM_NCACTIVATE = 35;
constexpr UINT WM_GETDLGCODE = 36;
constexpr UINT WM_POWERBROADCAST = 37;
constexpr UINT WM_INPUTLANGCHANGE = 38;
constexpr UINT WM_STYLECHANGED = 39;
constexpr UINT WM_CANCELMODE = 40;
constexpr UINT WM_CAPTURECHANGED = 41;
constexpr UINT WM_NCLBUTTONDOWN = 48;
constexpr UINT WM_NCLBUTTONUP = 49;
constexpr UINT WM_NCLBUTTONDBLCLK = 50;
constexpr UINT WM_NCMOUSEMOVE = 51;

constexpr UINT WM_KEYDOWN = 0x100;
constexpr UINT WM_KEYUP = 0x101;
constexpr UINT WM_CHAR = 0x102;
constexpr UINT WM_DEADCHAR = 0x103;
constexpr UINT WM_SYSKEYDOWN = 0x104;
constexpr UINT WM_SYSKEYUP = 0x105;
constexpr UINT WM_SYSCHAR = 0x106;
constexpr UINT WM_UNICHAR = 0x109;
constexpr UINT WM_IME_COMPOSITION = 0x10A;
constexpr UINT WM_INITDIALOG = 0x110;
constexpr UINT WM_COMMAND = 0x111;
constexpr UINT WM_SYSCOMMAND = 0x112;
constexpr UINT WM_TIMER = 275;
constexpr UINT WM_HSCROLL = 0x114;
constexpr UINT WM_VSCROLL = 0x115;
constexpr UINT WM_INITMENU = 0x116;
constexpr UINT WM_INITMENUPOPUP = 0x117;
constexpr UINT WM_MENUSELECT = 0x118;
constexpr UINT WM_ENTERIDLE = 0x119;
constexpr UINT WM_CTLCOLORMSGBOX = 0x120;
constexpr UINT WM_CTLCOLOREDIT = 0x121;
constexpr UINT WM_CTLCOLORLISTBOX = 0x122;
constexpr UINT WM_CTLCOLORBTN = 0x123;
constexpr UINT WM_CTLCOLORDLG = 0x124;
constexpr UINT WM_CTLCOLORSCROLLBAR = 0x125;
constexpr UINT WM_CTLCOLORSTATIC = 0x126;

constexpr UINT WM_MOUSEFIRST = 0x200;
constexpr UINT WM_MOUSEMOVE = WM_MOUSEFIRST;
constexpr UINT WM_LBUTTONDOWN = WM_MOUSEMOVE + 1;
constexpr UINT WM_LBUTTONUP = WM_LBUTTONDOWN + 1;
constexpr UINT WM_LBUTTONDBLCLK = WM_LBUTTONUP + 1;
constexpr UINT WM_RBUTTONDOWN = WM_LBUTTONDBLCLK + 1;
constexpr UINT WM_RBUTTONUP = WM_RBUTTONDOWN + 1;
constexpr UINT WM_RBUTTONDBLCLK = WM_RBUTTONUP + 1;
constexpr UINT WM_MBUTTONDOWN = WM_RBUTTONDBLCLK + 1;
constexpr UINT WM_MBUTTONUP = WM_MBUTTONDOWN + 1;
constexpr UINT WM_MBUTTONDBLCLK = WM_MBUTTONUP + 1;
constexpr UINT WM_MOUSEWHEEL = WM_MBUTTONDBLCLK + 1;
constexpr UINT WM_MOUSELAST = WM_MOUSEWHEEL;
constexpr UINT WM_MOUSELEAVE = WM_MOUSELAST + 1;
constexpr UINT WM_MOVING = WM_MOUSELEAVE + 1;
constexpr UINT WM_SIZING = WM_MOVING + 1;
constexpr UINT WM_ENTERSIZEMOVE = WM_SIZING + 1;
constexpr UINT WM_EXITSIZEMOVE = WM_ENTERSIZEMOVE + 1;
constexpr UINT WM_DROPFILES = WM_EXITSIZEMOVE + 1;
constexpr UINT WM_GESTURE = WM_DROPFILES + 1; // see gesture_of
constexpr UINT WM_MDICREATE = WM_GESTURE + 1;
constexpr UINT WM_MDIDESTROY = WM_MDICREATE + 1;
constexpr UINT WM_MDIACTIVATE = WM_MDIDESTROY + 1;
constexpr UINT WM_MDIMAXIMIZE = WM_MDIACTIVATE + 1;
constexpr UINT WM_MDIRESTORE = WM_MDIMAXIMIZE + 1;
constexpr UINT WM_MDINEXT = WM_MDIRESTORE + 1;
constexpr UINT WM_MDIGETACTIVE = WM_MDINEXT + 1;
constexpr UINT WM_TABLET_QUERYSYSTEMGESTURESTATUS = 0x2CC;

// Never sent.
constexpr UINT WM_CHANGECBCHAIN = 0x300;
constexpr UINT WM_DRAWCLIPBOARD = 0x301;
constexpr UINT WM_CHANGEUISTATE = 0x302;
constexpr UINT WM_PALETTECHANGED = 0x306;
constexpr UINT WM_QUERYNEWPALETTE = 0x307;
constexpr UINT WM_SYSCOLORCHANGE = 0x308;
constexpr UINT WM_THEMECHANGED = 0x309;
constexpr UINT WM_WININICHANGE = 0x30A;

constexpr UINT WM_CUT = 0x310;
constexpr UINT WM_COPY = 0x311;
constexpr UINT WM_PASTE = 0x312;
constexpr UINT WM_CLEAR = 0x313;
constexpr UINT WM_UNDO = 0x314;
constexpr UINT WM_GETTEXT = 0x315; // WPARAM: room in characters, LPARAM: where to
constexpr UINT WM_GETTEXTLENGTH = 0x316;

constexpr UINT WM_USER = 1024;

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
constexpr int DLGC_WANTARROWS = 1;
constexpr int DLGC_WANTTAB = 2;
constexpr int DLGC_WANTALLKEYS = 4;
constexpr int DLGC_WANTCHARS = 8;
constexpr int DLGC_BUTTON = 0x10;
constexpr int DLGC_DEFPUSHBUTTON = 0x20;
constexpr int DLGC_RADIOBUTTON = 0x40;
constexpr int DLGC_STATIC = 0x80;
constexpr int DLGC_HASSETSEL = 0x100;

// Answers of WM_NCHITTEST.
constexpr int HTNOWHERE = 0;
constexpr int HTCLIENT = 1;
constexpr int HTCAPTION = 2;
constexpr int HTSYSMENU = 3;
constexpr int HTGROWBOX = 4;
constexpr int HTMENU = 5;
constexpr int HTHSCROLL = 6;
constexpr int HTVSCROLL = 7;
constexpr int HTMINBUTTON = 8;
constexpr int HTMAXBUTTON = 9;
constexpr int HTCLOSE = 10;
constexpr int HTLEFT = 11;
constexpr int HTRIGHT = 12;
constexpr int HTTOP = 13;
constexpr int HTTOPLEFT = 14;
constexpr int HTTOPRIGHT = 15;
constexpr int HTBOTTOM = 16;
constexpr int HTBOTTOMLEFT = 17;
constexpr int HTBOTTOMRIGHT = 18;
constexpr int HTBORDER = 19;
constexpr int HTTRANSPARENT = -1;

constexpr int WA_INACTIVE = 0, WA_ACTIVE = 1, WA_CLICKACTIVE = 2;
constexpr int MA_ACTIVATE = 1, MA_ACTIVATEANDEAT = 2, MA_NOACTIVATE = 3, MA_NOACTIVATEANDEAT = 4;
constexpr int SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2;
constexpr uint32_t MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8, MK_MBUTTON = 0x10;
constexpr int WHEEL_DELTA = 120;

// WM_SYSCOMMAND; the lower four bits don't count.
constexpr uint32_t SC_SIZE = 0xF000;
constexpr uint32_t SC_MOVE = 0xF010;
constexpr uint32_t SC_MINIMIZE = 0xF020;
constexpr uint32_t SC_MAXIMIZE = 0xF030;
constexpr uint32_t SC_NEXTWINDOW = 0xF040;
constexpr uint32_t SC_PREVWINDOW = 0xF050;
constexpr uint32_t SC_CLOSE = 0xF060;
constexpr uint32_t SC_KEYMENU = 0xF070;
constexpr uint32_t SC_RESTORE = 0xF080;
constexpr uint32_t SC_SCREENSAVE = 0xF090;

constexpr int PBT_APMSUSPEND = 4;

// The edge that WM_SIZING moves.
constexpr int WMSZ_LEFT = 1;
constexpr int WMSZ_RIGHT = 2;
constexpr int WMSZ_TOP = 3;
constexpr int WMSZ_TOPLEFT = 4;
constexpr int WMSZ_TOPRIGHT = 5;
constexpr int WMSZ_BOTTOM = 6;
constexpr int WMSZ_BOTTOMLEFT = 7;
constexpr int WMSZ_BOTTOMRIGHT = 8;

struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    uint32_t time;
    POINT pt; // screen
};

constexpr uint32_t PM_NOREMOVE = 0, PM_REMOVE = 1;

int GetMessage(MSG* message, HWND window, UINT first, UINT last); // 0 for WM_QUIT
bool PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove);
bool WaitMessage();
bool WaitMessageFor(uint32_t milliseconds); // also ends when the time is over
bool TranslateMessage(const MSG* message);
LRESULT DispatchMessage(const MSG* message);
bool IsDialogMessage(HWND dialog, MSG* message);

// The close button of the whole program waits while this is off: a tool or a modal loop is at work. Answers what it
// was.
bool accept_closing(bool accept);

bool PostMessage(HWND window, UINT message, WPARAM w, LPARAM l);
void PostQuitMessage(int code);

// From another thread it waits until the UI thread has answered.
LRESULT SendMessage(HWND window, UINT message, WPARAM w, LPARAM l);

UINT RegisterWindowMessageW(const wchar_t* name); // above 0x8000
uint32_t GetMessagePos();                         // as in LPARAM
uint32_t GetMessageTime();
uint32_t GetTickCount();

using TimerProc = void (*)(HWND window, UINT message, uintptr_t id, uint32_t time);

// Without a window the timer gets a new id. An id that runs already starts afresh.
uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, TimerProc procedure);
bool KillTimer(HWND window, uintptr_t id);

constexpr uint8_t ACCEL_SHIFT = 1, ACCEL_CONTROL = 2, ACCEL_ALT = 4;
int TranslateAccelerator(HWND window, HACCEL accelerators, MSG* message);
