#pragma once

#include "platform/drawing/graphics.h"
#include "platform/windows/handles.h"

#include <cstdint>

// Drawing controls by the desktop's theme. Part and state numbers are the theme's own for each class of controls.

class ThemeClass;
using HTHEME = const ThemeClass*;

struct ThemeMargins {
    int left = 0, right = 0, top = 0, bottom = 0;
};

enum ThemeSize : int { TS_MIN = 0, TS_TRUE = 1, TS_DRAW = 2 };
enum ThemeColour : int { TMT_FILLCOLOR = 0, TMT_TEXTCOLOR = 1, TMT_BORDERCOLOR = 2 };

extern "C" {

// Binding happens by itself. Whoever releases the theme gets it again with the next call.
int IsWindowsThemeAvailable();
int InitWindowsThemes();
void ReleaseWindowsThemes();

// What the theme answers, 0 for done. Functions that it lacks do nothing: they answer 1, or the value behind them.
HTHEME MvxOpenThemeData(HWND window, const wchar_t* classes); // null
int MvxCloseThemeData(HTHEME theme);
int MvxIsThemeActive(); // 0
int MvxDrawThemeBackground(HTHEME theme, HDC context, int part, int state, const RECT* rect, const RECT* clip);
int MvxDrawThemeText(HTHEME theme, HDC context, int part, int state, const wchar_t* text, int length, uint32_t flags,
                     uint32_t flags2, const RECT* rect);
int MvxGetThemePartSize(HTHEME theme, HDC context, int part, int state, const RECT* rect, int kind, SIZE* size);
int MvxGetThemeBackgroundContentRect(HTHEME theme, HDC context, int part, int state, const RECT* bounds, RECT* content);
int MvxSetWindowTheme(HWND window, const wchar_t* program, const wchar_t* ids);
int MvxGetThemeBackgroundExtent(HTHEME theme, HDC context, int part, int state, const RECT* content, RECT* extent);
int MvxGetThemeTextExtent(HTHEME theme, HDC context, int part, int state, const wchar_t* text, int length,
                          uint32_t flags, const RECT* bounds, RECT* extent);
int MvxGetThemeTextMetrics(HTHEME theme, HDC context, int part, int state, FontMetrics* metrics);
int MvxGetThemeBackgroundRegion(HTHEME theme, HDC context, int part, int state, const RECT* rect, HRGN* region);
int MvxHitTestThemeBackground(HTHEME theme, HDC context, int part, int state, uint32_t options, const RECT* rect,
                              HRGN region, POINT point, uint16_t* code);
int MvxDrawThemeEdge(HTHEME theme, HDC context, int part, int state, const RECT* rect, uint32_t edge, uint32_t flags,
                     RECT* content);
int MvxDrawThemeIcon(HTHEME theme, HDC context, int part, int state, const RECT* rect, void* images, int index);
int MvxIsThemePartDefined(HTHEME theme, int part, int state);                    // 0
int MvxIsThemeBackgroundPartiallyTransparent(HTHEME theme, int part, int state); // 0
int MvxGetThemeColor(HTHEME theme, int part, int state, int property, COLORREF* colour);
int MvxGetThemeMargins(HTHEME theme, HDC context, int part, int state, int property, const RECT* rect,
                       ThemeMargins* margins);
int MvxGetThemeMetric(HTHEME theme, HDC context, int part, int state, int property, int* value);
int MvxGetThemeFont(HTHEME theme, HDC context, int part, int state, int property, NativeFont* font);
COLORREF MvxGetThemeSysColor(HTHEME theme, int colour);    // 0
HBRUSH MvxGetThemeSysColorBrush(HTHEME theme, int colour); // null
int MvxGetThemeSysSize(HTHEME theme, int size);            // -1
int MvxGetThemeSysFont(HTHEME theme, int font, NativeFont* out);
int MvxEnableThemeDialogTexture(HWND window, uint32_t flags);
int MvxIsThemeDialogTextureEnabled(HWND window); // 0
int MvxDrawThemeParentBackground(HWND window, HDC context, const RECT* rect);

// Parts of controls, drawn by the theme or classically. The class is an index: button, toolbar, scroll bar, spin,
// combo box, edit, tree view, track bar. 1 when it was drawn; without a clip rectangle it is the whole.
int MvxTheme_DrawControlPart(HDC context, HWND window, const RECT* rect, int part, int state, const RECT* clip,
                             uint32_t index);
int MvxTheme_GetThemeColor(HWND window, int part, int state, int property, uint32_t index, COLORREF* colour);
int MvxTheme_IsWinThemeAvailable(); // and the user wants it
void MvxTheme_ClearThemeCache();    // when the theme has changed

// What stands below parts that are partly clear.
int MvxTheme_FillBackground(HDC context, const RECT* rect);
COLORREF MvxTheme_SetBackgroundColor(COLORREF colour); // the one before
}
