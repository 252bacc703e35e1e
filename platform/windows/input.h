#pragma once

#include "platform/windows/handles.h"

#include <cstdint>

// Pointer capture, keyboard focus and the live state of keys and buttons.

// Letters and digits are their upper-case character; the codes below fill what these leave free.
enum : int {
    VK_LBUTTON = 1,
    VK_RBUTTON = 2,
    VK_MBUTTON = 3,
    VK_CANCEL,
    VK_BACKSPACE = 8,
    VK_BACK = VK_BACKSPACE,
    VK_TAB = 9,
    VK_RETURN = 13,
    VK_ENTER, // on the number pad
    VK_SHIFT,
    VK_CONTROL,
    VK_MENU, // Alt
    VK_CAPITAL,
    VK_NUMLOCK,
    VK_PAUSE,
    VK_ESCAPE = 27,
    VK_SPACE = 32,
    VK_PAGEUP,
    VK_PAGEDOWN,
    VK_END,
    VK_HOME,
    VK_LEFT,
    VK_UP,
    VK_RIGHT,
    VK_DOWN,
    VK_INSERT,
    VK_DELETE,
    VK_HELP,
    VK_APPS,
    VK_NUMPAD0 = 96, // to VK_NUMPAD9 = 105
    VK_NUMPAD9 = 105,
    VK_MULTIPLY,
    VK_ADD,
    VK_SUBTRACT,
    VK_DECIMAL,
    VK_DIVIDE,
    VK_F1 = 112, // to VK_F15 = 126
    VK_F2,
    VK_F3,
    VK_F4,
    VK_F5,
    VK_F6,
    VK_F7,
    VK_F8,
    VK_F9,
    VK_F10,
    VK_F11,
    VK_F12,
    VK_F13,
    VK_F14,
    VK_F15,
    VK_OEM_PERIOD = 160,
    VK_OEM_COMMA,
    VK_OEM_MINUS,
    VK_OEM_PLUS, // the key of "="
    VK_OEM_SEMICOLON,
    VK_OEM_SLASH,
    VK_OEM_GRAVE,
    VK_OEM_BRACKET_LEFT,
    VK_OEM_BACKSLASH,
    VK_OEM_BRACKET_RIGHT,
    VK_OEM_QUOTE,
    VK_OEM_LESS,
    VK_PROCESSKEY = 229,
};

HWND SetCapture(HWND window); // the window that had it
HWND GetCapture();
bool ReleaseCapture();
HWND SetFocus(HWND window); // sends WM_KILLFOCUS before it returns
HWND GetFocus();

// 0x8000: down now; 1: pressed since it was last asked. 0 while there is no screen.
int16_t GetAsyncKeyState(int key);
int16_t GetKeyState(int key);             // 0x8000 as of the last message, 1: a lock is on
bool GetKeyboardState(uint8_t keys[256]); // above 15 is down

bool GetCursorPos(POINT* point);
bool SetCursorPos(int x, int y);
HCURSOR SetCursor(HCURSOR cursor); // null hides; the cursor before
HCURSOR GetCursor();

enum : uint32_t { TME_LEAVE = 1, TME_CANCEL = 2 };
bool TrackMouseEvent(HWND window, UINT what); // one WM_MOUSELEAVE

uint32_t GetDoubleClickTime();

// Fingers arrive as pen samples and mouse messages; there are no gestures.
enum : uint32_t { GID_ZOOM = 3, GID_PAN = 4, GID_ROTATE = 5 };
enum : uint32_t { GF_BEGIN = 1, GF_INERTIA = 2, GF_END = 4 };
enum : uint32_t {
    GC_PAN = 1,
    GC_PAN_WITH_GUTTER = 2,
    GC_PAN_WITH_INERTIA = 4,
    GC_PAN_WITH_SINGLE_FINGER_VERTICALLY = 8,
    GC_PAN_WITH_SINGLE_FINGER_HORIZONTALLY = 16
};
enum : uint32_t { TOUCHEVENTF_DOWN = 1, TOUCHEVENTF_MOVE = 2, TOUCHEVENTF_UP = 4, TOUCHEVENTF_PRIMARY = 8 };

struct GESTUREINFO {
    uint32_t flags, id;
    POINT place;
    uint64_t argument;
};
struct GESTURECONFIG {
    uint32_t id, want, block;
};
struct TOUCHINPUT {
    int32_t x, y; // hundredths of a pixel
    uint32_t id, flags, time;
};

inline bool RegisterTouchWindow(HWND, uint32_t)
{
    return false;
}
inline bool UnregisterTouchWindow(HWND)
{
    return false;
}
inline bool GetTouchInputInfo(LPARAM, UINT, TOUCHINPUT*)
{
    return false;
}
inline bool CloseTouchInputHandle(LPARAM)
{
    return false;
}
inline bool RegisterGestureHandlerWindow(HWND)
{
    return false;
}
inline bool UnregisterGestureHandlerWindow(HWND)
{
    return false;
}
inline bool SetGestureConfig(HWND, UINT, const GESTURECONFIG*)
{
    return false;
}
inline bool GetGestureInfo(LPARAM, GESTUREINFO*)
{
    return false;
}
inline bool CloseGestureInfoHandle(LPARAM)
{
    return false;
}
