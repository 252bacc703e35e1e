#include "mvxtheme/system_theme.h"

#include <type_traits>

namespace
{

const SystemTheme* library = nullptr; // null: not bound

// What the theme answers to a call, or `otherwise` when it cannot.
template <class Result, class... Arguments>
Result call(Result (*SystemTheme::*entry)(Arguments...), std::type_identity_t<Result> otherwise,
            std::type_identity_t<Arguments>... arguments)
{
    if (!library)
        InitWindowsThemes();
    const auto function = library ? library->*entry : nullptr;
    return function ? function(arguments...) : otherwise;
}

constexpr int not_done = 1;

} // namespace

int IsWindowsThemeAvailable()
{
    return 1; // the platform always has its look
}

int InitWindowsThemes()
{
    library = &platform_theme();
    return 1;
}

void ReleaseWindowsThemes()
{
    MvxTheme_ClearThemeCache();
    library = nullptr;
}

HTHEME MvxOpenThemeData(HWND window, const wchar_t* classes)
{
    return call(&SystemTheme::open_theme_data, nullptr, window, classes);
}

int MvxCloseThemeData(HTHEME theme)
{
    return call(&SystemTheme::close_theme_data, not_done, theme);
}

int MvxIsThemeActive()
{
    return call(&SystemTheme::is_theme_active, 0);
}

int MvxDrawThemeBackground(HTHEME theme, HDC context, int part, int state, const RECT* rect, const RECT* clip)
{
    return call(&SystemTheme::draw_theme_background, not_done, theme, context, part, state, rect, clip);
}

int MvxDrawThemeText(HTHEME theme, HDC context, int part, int state, const wchar_t* text, int length, uint32_t flags,
                     uint32_t flags2, const RECT* rect)
{
    return call(&SystemTheme::draw_theme_text, not_done, theme, context, part, state, text, length, flags, flags2,
                rect);
}

int MvxGetThemePartSize(HTHEME theme, HDC context, int part, int state, const RECT* rect, int kind, SIZE* size)
{
    return call(&SystemTheme::get_theme_part_size, not_done, theme, context, part, state, rect, kind, size);
}

int MvxGetThemeBackgroundContentRect(HTHEME theme, HDC context, int part, int state, const RECT* bounds, RECT* content)
{
    return call(&SystemTheme::get_theme_background_content_rect, not_done, theme, context, part, state, bounds,
                content);
}

int MvxSetWindowTheme(HWND window, const wchar_t* program, const wchar_t* ids)
{
    return call(&SystemTheme::set_window_theme, not_done, window, program, ids);
}

int MvxGetThemeBackgroundExtent(HTHEME theme, HDC context, int part, int state, const RECT* content, RECT* extent)
{
    return call(&SystemTheme::get_theme_background_extent, not_done, theme, context, part, state, content, extent);
}

int MvxGetThemeTextExtent(HTHEME theme, HDC context, int part, int state, const wchar_t* text, int length,
                          uint32_t flags, const RECT* bounds, RECT* extent)
{
    return call(&SystemTheme::get_theme_text_extent, not_done, theme, context, part, state, text, length, flags, bounds,
                extent);
}

int MvxGetThemeTextMetrics(HTHEME theme, HDC context, int part, int state, FontMetrics* metrics)
{
    return call(&SystemTheme::get_theme_text_metrics, not_done, theme, context, part, state, metrics);
}

int MvxGetThemeBackgroundRegion(HTHEME theme, HDC context, int part, int state, const RECT* rect, HRGN* region)
{
    return call(&SystemTheme::get_theme_background_region, not_done, theme, context, part, state, rect, region);
}

int MvxHitTestThemeBackground(HTHEME theme, HDC context, int part, int state, uint32_t options, const RECT* rect,
                              HRGN region, POINT point, uint16_t* code)
{
    return call(&SystemTheme::hit_test_theme_background, not_done, theme, context, part, state, options, rect, region,
                point, code);
}

int MvxDrawThemeEdge(HTHEME theme, HDC context, int part, int state, const RECT* rect, uint32_t edge, uint32_t flags,
                     RECT* content)
{
    return call(&SystemTheme::draw_theme_edge, not_done, theme, context, part, state, rect, edge, flags, content);
}

int MvxDrawThemeIcon(HTHEME theme, HDC context, int part, int state, const RECT* rect, void* images, int index)
{
    return call(&SystemTheme::draw_theme_icon, not_done, theme, context, part, state, rect, images, index);
}

int MvxIsThemePartDefined(HTHEME theme, int part, int state)
{
    return call(&SystemTheme::is_theme_part_defined, 0, theme, part, state);
}

int MvxIsThemeBackgroundPartiallyTransparent(HTHEME theme, int part, int state)
{
    return call(&SystemTheme::is_theme_background_partially_transparent, 0, theme, part, state);
}

int MvxGetThemeColor(HTHEME theme, int part, int state, int property, COLORREF* colour)
{
    return call(&SystemTheme::get_theme_color, not_done, theme, part, state, property, colour);
}

int MvxGetThemeMargins(HTHEME theme, HDC context, int part, int state, int property, const RECT* rect,
                       ThemeMargins* margins)
{
    return call(&SystemTheme::get_theme_margins, not_done, theme, context, part, state, property, rect, margins);
}

int MvxGetThemeMetric(HTHEME theme, HDC context, int part, int state, int property, int* value)
{
    return call(&SystemTheme::get_theme_metric, not_done, theme, context, part, state, property, value);
}

int MvxGetThemeFont(HTHEME theme, HDC context, int part, int state, int property, NativeFont* font)
{
    return call(&SystemTheme::get_theme_font, not_done, theme, context, part, state, property, font);
}

COLORREF MvxGetThemeSysColor(HTHEME theme, int colour)
{
    return call(&SystemTheme::get_theme_sys_color, 0, theme, colour);
}

HBRUSH MvxGetThemeSysColorBrush(HTHEME theme, int colour)
{
    return call(&SystemTheme::get_theme_sys_color_brush, nullptr, theme, colour);
}

int MvxGetThemeSysSize(HTHEME theme, int size)
{
    return call(&SystemTheme::get_theme_sys_size, -1, theme, size);
}

int MvxGetThemeSysFont(HTHEME theme, int font, NativeFont* out)
{
    return call(&SystemTheme::get_theme_sys_font, not_done, theme, font, out);
}

int MvxEnableThemeDialogTexture(HWND window, uint32_t flags)
{
    return call(&SystemTheme::enable_theme_dialog_texture, not_done, window, flags);
}

int MvxIsThemeDialogTextureEnabled(HWND window)
{
    return call(&SystemTheme::is_theme_dialog_texture_enabled, 0, window);
}

int MvxDrawThemeParentBackground(HWND window, HDC context, const RECT* rect)
{
    return call(&SystemTheme::draw_theme_parent_background, not_done, window, context, rect);
}
