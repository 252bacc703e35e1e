#pragma once

#include <cstdint>

// Names of the native window system's values: handles are pointers to the platform's own classes.

class NativeWindow;
class Graphics;
class NativeBitmap;
class NativeBrush;
class NativeIcon;
class NativeCursor;
class NativeFont;
class NativeMenu;
class AcceleratorTable;
class NativeRegion;

using HWND = NativeWindow*;
using HDC = Graphics*;
using HBITMAP = NativeBitmap*;
using HBRUSH = NativeBrush*;
using HICON = NativeIcon*;
using HCURSOR = NativeCursor*;
using HFONT = NativeFont*;
using HMENU = NativeMenu*;
using HACCEL = AcceleratorTable*;
using HRGN = NativeRegion*;

using UINT = uint32_t;
using COLORREF = uint32_t; // 0x00BBGGRR
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

struct POINT {
    int32_t x, y;
};

struct SIZE {
    int32_t cx, cy;
};

// `right` and `bottom` lie outside.
struct RECT {
    int32_t left, top, right, bottom;
};
