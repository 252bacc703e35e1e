#pragma once

#include "platform/drawing/graphics.h"
#include "tavolin/framework/core/unit_value.h"
#include "tavolin/framework/drawing/drawing_traits.h"

#include <string>

// Texts of elements that draw themselves.

// The window's font, or the interface's when it has none, in another size; 0 keeps the size.
NativeFont font_for_window(HWND window, float em_size = 0);

void set_window_font_height(HWND window, int height);

struct CaptionLook {
    Utility::TextAlignment style;
    Utility::IDrawingTraits* traits = nullptr;
    float em_size = 0; // 0: that of the window's font
    float opacity = 1; // below 1 a disabled text is faint in its own colour
    bool enabled = true;
    bool selected = false; // wins over `hot`
    bool hot = false;
};

void draw_caption(Graphics& graphics, HWND window, const std::wstring& text, const FRect& rect,
                  const CaptionLook& look);

// On the ground of its element, from the context's corner.
void draw_caption_on_dc(HDC context, HWND window, const std::wstring& text, SIZE size, const CaptionLook& look);
