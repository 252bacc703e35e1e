#pragma once

#include "mvxtheme/theme.h"

// The entry points of the desktop's theme, in the order in which they are bound; null: it has no such function.
struct SystemTheme {
    decltype(&MvxOpenThemeData) open_theme_data = nullptr;
    decltype(&MvxCloseThemeData) close_theme_data = nullptr;
    decltype(&MvxIsThemeActive) is_theme_active = nullptr;
    decltype(&MvxDrawThemeBackground) draw_theme_background = nullptr;
    decltype(&MvxDrawThemeText) draw_theme_text = nullptr;
    decltype(&MvxGetThemePartSize) get_theme_part_size = nullptr;
    decltype(&MvxGetThemeBackgroundContentRect) get_theme_background_content_rect = nullptr;
    decltype(&MvxSetWindowTheme) set_window_theme = nullptr;
    decltype(&MvxGetThemeBackgroundExtent) get_theme_background_extent = nullptr;
    decltype(&MvxGetThemeTextExtent) get_theme_text_extent = nullptr;
    decltype(&MvxGetThemeTextMetrics) get_theme_text_metrics = nullptr;
    decltype(&MvxGetThemeBackgroundRegion) get_theme_background_region = nullptr;
    decltype(&MvxHitTestThemeBackground) hit_test_theme_background = nullptr;
    decltype(&MvxDrawThemeEdge) draw_theme_edge = nullptr;
    decltype(&MvxDrawThemeIcon) draw_theme_icon = nullptr;
    decltype(&MvxIsThemePartDefined) is_theme_part_defined = nullptr;
    decltype(&MvxIsThemeBackgroundPartiallyTransparent) is_theme_background_partially_transparent = nullptr;
    decltype(&MvxGetThemeColor) get_theme_color = nullptr;
    decltype(&MvxGetThemeMargins) get_theme_margins = nullptr;
    decltype(&MvxGetThemeMetric) get_theme_metric = nullptr;
    decltype(&MvxGetThemeFont) get_theme_font = nullptr;
    decltype(&MvxGetThemeSysColor) get_theme_sys_color = nullptr;
    decltype(&MvxGetThemeSysColorBrush) get_theme_sys_color_brush = nullptr;
    decltype(&MvxGetThemeSysSize) get_theme_sys_size = nullptr;
    decltype(&MvxGetThemeSysFont) get_theme_sys_font = nullptr;
    decltype(&MvxEnableThemeDialogTexture) enable_theme_dialog_texture = nullptr;
    decltype(&MvxIsThemeDialogTextureEnabled) is_theme_dialog_texture_enabled = nullptr;
    decltype(&MvxDrawThemeParentBackground) draw_theme_parent_background = nullptr;
};

// The platform's own look.
const SystemTheme& platform_theme();
