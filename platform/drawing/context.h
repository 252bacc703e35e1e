#pragma once

#include "platform/drawing/graphics.h"

// Native drawing on device contexts. Rectangles leave out `right` and `bottom`; colours are COLORREF.

struct PAINTSTRUCT {
    HDC hdc = nullptr;
    bool fErase = false;
    RECT rcPaint{};
};

// A device-independent bitmap as it stands in memory: words 0xXXRRGGBB, or 24 bits in the order blue, green, red.
struct BITMAPINFO {
    int32_t width = 0;
    int32_t height = 0; // negative: the first row in memory is the top one
    int32_t bits = 32;
};

// Contexts of windows; their code stands beside the windows'. The clip of BeginPaint is the invalid part, valid from
// then on; the null window is the desktop.
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
void EndPaint(HWND window, const PAINTSTRUCT* paint);
HDC GetDC(HWND window);
void ReleaseDC(HWND window, HDC context);

// A context that draws into a bitmap, which has to outlive it.
HDC CreateMemoryDC(HBITMAP bitmap);
HBITMAP CreateBitmap(int width, int height);

// Copies `height` rows of 32 bits, the first on top, to (x, y). Returns the rows copied.
int SetDIBitsToDevice(HDC context, int x, int y, int width, int height, const void* bits, const BITMAPINFO* info);

enum RasterOperation : UINT { SRCCOPY = 0x00CC0020, SRCINVERT = 0x00660046 };

// Inverting twice restores every pixel. Returns the rows of the source.
int StretchDIBits(HDC context, int x, int y, int width, int height, const void* bits, const BITMAPINFO* info,
                  UINT operation);
bool BitBlt(HDC context, int x, int y, int width, int height, HDC from, int from_x, int from_y, UINT operation);

// The bitmap in the form that `info` asks for; rows are padded to 4 bytes. Null bits only fill in the size.
int GetDIBits(HDC context, HBITMAP bitmap, void* bits, BITMAPINFO* info);

// Brushes, rectangles, edges
class NativeBrush
{
public:
    explicit NativeBrush(COLORREF colour) : colour(colour) {}
    COLORREF colour;
};

HBRUSH CreateSolidBrush(COLORREF colour);
void DeleteBrush(HBRUSH brush);
HBRUSH GetSysColorBrush(int index); // shared, not to be deleted
void FillRect(HDC context, const RECT* rect, HBRUSH brush);
void FrameRect(HDC context, const RECT* rect, HBRUSH brush);
void InvertRect(HDC context, const RECT* rect);
bool GetClipBox(HDC context, RECT* box); // false: empty

enum EdgeKind : UINT { EDGE_RAISED = 5, EDGE_ETCHED = 6, EDGE_SUNKEN = 10 };
enum EdgeSides : UINT { BF_LEFT = 1, BF_TOP = 2, BF_RIGHT = 4, BF_BOTTOM = 8, BF_RECT = 15 };
bool DrawEdge(HDC context, const RECT* rect, UINT edge, UINT sides);

// Control parts: the type, and the state with the part in its low bits
enum FrameControlType : UINT { DFC_MENU = 2, DFC_SCROLL = 3, DFC_BUTTON = 4 };
enum FrameControlState : UINT {
    DFCS_BUTTONCHECK = 0,
    DFCS_BUTTONRADIO = 4,
    DFCS_BUTTONPUSH = 0x10,
    DFCS_SCROLLUP = 0,
    DFCS_SCROLLDOWN = 1,
    DFCS_SCROLLSIZEGRIP = 8,
    DFCS_INACTIVE = 0x100,
    DFCS_PUSHED = 0x200,
    DFCS_CHECKED = 0x400,
    DFCS_HOT = 0x1000
};
bool DrawFrameControl(HDC context, const RECT* rect, UINT type, UINT state);

// Text. DrawTextW returns the height; DT_CALCRECT only fits the rectangle to the text.
enum DrawTextFlags : UINT {
    DT_LEFT = 0,
    DT_CENTER = 1,
    DT_RIGHT = 2,
    DT_VCENTER = 4,
    DT_BOTTOM = 8,
    DT_WORDBREAK = 0x10,
    DT_SINGLELINE = 0x20,
    DT_CALCRECT = 0x400,
    DT_NOPREFIX = 0x800, // without it "&" underlines the character behind it
    DT_END_ELLIPSIS = 0x8000
};
int DrawTextW(HDC context, const std::wstring& text, RECT* rect, UINT flags);
bool GetTextExtentPoint32W(HDC context, const std::wstring& text, SIZE* size);
HFONT SelectFont(HDC context, HFONT font); // returns the one before; null: the interface's font
COLORREF SetTextColor(HDC context, COLORREF colour);
COLORREF SetBkColor(HDC context, COLORREF colour);

enum BackgroundMode : int { TRANSPARENT = 1, OPAQUE = 2 };
int SetBkMode(HDC context, int mode);

enum StockFont : int { DEFAULT_GUI_FONT = 17 };
HFONT GetStockFont(int font);

enum SystemColour : int {
    COLOR_WINDOW = 5,
    COLOR_WINDOWTEXT = 8,
    COLOR_HIGHLIGHT = 13,
    COLOR_HIGHLIGHTTEXT = 14,
    COLOR_BTNFACE = 15,
    COLOR_BTNSHADOW = 16,
    COLOR_GRAYTEXT = 17,
    COLOR_BTNTEXT = 18,
    COLOR_BTNHIGHLIGHT = 20
};
COLORREF GetSysColor(int index);

enum DeviceCapability : int { BITSPIXEL = 12, LOGPIXELSX = 88, LOGPIXELSY = 90 };
int GetDeviceCaps(HDC context, int capability);

constexpr uint32_t argb_from_colorref(COLORREF colour)
{
    return 0xFF000000 | (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
}
constexpr COLORREF colorref_from_argb(uint32_t colour)
{
    return (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
}
