#pragma once

#include "platform/windows/handles.h"

#include <cstdint>

// Pointer capture, keyboard focus and the live state of keys and buttons.

// Letters and digits are their upper-case character; the codes below fill what these leave free.
constexpr int VK_LBUTTON = 1;
constexpr int VK_RBUTTON = 2;
constexpr int VK_MBUTTON = 3;
constexpr int VK_CANCEL = 4;
constexpr int VK_BACKSPACE = 8;
constexpr int VK_BACK = VK_BACKSPACE;
constexpr int VK_TAB = 9;
constexpr int VK_RETURN = 13;
constexpr int VK_ENTER = 14; // on the number pad
constexpr int VK_SHIFT = 15;
constexpr int VK_CONTROL = 16;
constexpr int VK_MENU = 17; // Alt
constexpr int VK_CAPITAL = 18;
constexpr int VK_NUMLOCK = 19;
constexpr int VK_PAUSE = 20;
constexpr int VK_ESCAPE = 27;
constexpr int VK_SPACE = 32;
constexpr int VK_PAGEUP = 33;
constexpr int VK_PAGEDOWN = 34;
constexpr int VK_END = 35;
constexpr int VK_HOME = 36;
constexpr int VK_LEFT = 37;
constexpr int VK_UP = 38;
constexpr int VK_RIGHT = 39;
constexpr int VK_DOWN = 40;
constexpr int VK_INSERT = 41;
constexpr int VK_DELETE = 42;
constexpr int VK_HELP = 43;
constexpr int VK_APPS = 44;
constexpr int VK_NUMPAD0 = 96; // to VK_NUMPAD9 = 105
constexpr int VK_NUMPAD9 = 105;
constexpr int VK_MULTIPLY = 106;
constexpr int VK_ADD = 107;
constexpr int VK_SUBTRACT = 108;
constexpr int VK_DECIMAL = 109;
constexpr int VK_DIVIDE = 110;
constexpr int VK_F1 = 112; // to VK_F15 = 126
constexpr int VK_F2 = 113;
constexpr int VK_F3 = 114;
constexpr int VK_F4 = 115;
constexpr int VK_F5 = 116;
constexpr int VK_F6 = 117;
constexpr int VK_F7 = 118;
constexpr int VK_F8 = 119;
constexpr int VK_F9 = 120;
constexpr int VK_F10 = 121;
constexpr int VK_F11 = 122;
constexpr int VK_F12 = 123;
constexpr int VK_F13 = 124;
constexpr int VK_F14 = 125;
constexpr int VK_F15 = 126;
constexpr int VK_OEM_PERIOD = 160;
constexpr int VK_OEM_COMMA = 161;
constexpr int VK_OEM_MINUS = 162;
constexpr int VK_OEM_PLUS = 163; // the key of "="
constexpr int VK_OEM_SEMICOLON = 164;
constexpr int VK_OEM_SLASH = 165;
constexpr int VK_OEM_GRAVE = 166;
constexpr int VK_OEM_BRACKET_LEFT = 167;
constexpr int VK_OEM_BACKSLASH = 168;
constexpr int VK_OEM_BRACKET_RIGHT = 169;
constexpr int VK_OEM_QUOTE = 170;
constexpr int VK_OEM_LESS = 171;
constexpr int VK_PROCESSKEY = 229;

HWND SetCapture(HWND window); // the window that had it
HWND GetCapture();
bool ReleaseCapture();
HWND SetFocus(HWND window); // sends WM_KILLFOCUS before it returns
HWND GetFocus();

// 0x8000: down now; 1: pressed since it was last asked. 0 while there is no screen.
int16_t GetAsyncKeyState(int key);
int16_t GetKeyState(int key);             // 0x8000 as of the last message, 1: a lock is on
bool GetKeyboardState(uint8_t keys[256]); // above 15 is down
bool IsShiftHeld();                       // also while another program has the keyboard

bool GetCursorPos(POINT* point);
HCURSOR SetCursor(HCURSOR cursor); // null hides; the cursor before
HCURSOR GetCursor();

constexpr uint32_t TME_LEAVE = 1, TME_CANCEL = 2;
bool TrackMouseEvent(HWND window, UINT what); // one WM_MOUSELEAVE

uint32_t GetDoubleClickTime();

// Whether the newest press belongs to the one before: a pen's tip that lands may jump, and no hand taps so fast. It may
// go on as a drag, but switches nothing back.
bool tip_bounced();

// One finger on a touch screen is the mouse. What two of them do comes as WM_GESTURE, to the window below them.
enum class GestureKind : uint8_t { Pan, Zoom, Turn };
struct Gesture {
    GestureKind kind;
    bool begins; // the first of its kind since the fingers came down; of a zoom, with the distance that they had then
    POINT place; // between the fingers, on the screen
    int32_t amount; // zoom: their distance in pixels; turn: since it began, counter-clockwise, 16.16 radians
};
constexpr WPARAM gesture_wparam(GestureKind kind, bool begins)
{
    return WPARAM(kind) | (begins ? 0x100 : 0);
}
Gesture gesture_of(WPARAM w, LPARAM l);
