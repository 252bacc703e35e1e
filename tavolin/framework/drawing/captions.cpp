#include "tavolin/framework/drawing/captions.h"

#include "platform/drawing/context.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <deque>

using Utility::Color;
using Utility::ColorKey;
using Utility::TextAlignment;

namespace
{

// Windows name their font and don't own it.
HFONT shared_font(const NativeFont& wanted)
{
    static std::deque<NativeFont> fonts;
    const auto known = std::ranges::find(fonts, wanted);
    return known != fonts.end() ? &*known : &fonts.emplace_back(wanted);
}

uint32_t text_colour(const CaptionLook& look)
{
    const Color ink = Utility::system_color(COLOR_WINDOWTEXT);
    const auto colour = [&](ColorKey key, Color otherwise) { return color_of(look.traits, key, otherwise); };
    if (!look.enabled && look.opacity < 1) {
        Color faint = colour(ColorKey::Foreground, ink);
        faint.alpha = uint8_t(look.opacity * 255);
        return faint.ToArgb();
    }
    if (!look.enabled)
        return colour(ColorKey::Disabled, Utility::system_color(COLOR_GRAYTEXT)).ToOpaque();
    const ColorKey key = look.selected ? ColorKey::Selected : look.hot ? ColorKey::HotTrack : ColorKey::Foreground;
    return colour(key, ink).ToOpaque();
}

TextLayout layout_of(TextAlignment style)
{
    TextLayout layout;
    layout.horizontal = style.Has(TextAlignment::Left)               ? Align::Near
                        : style.Has(TextAlignment::HorizontalCentre) ? Align::Centre
                        : style.Has(TextAlignment::Right)            ? Align::Far
                                                                     : Align::Near;
    layout.vertical = style.Has(TextAlignment::Bottom)           ? Align::Far
                      : style.Has(TextAlignment::VerticalCentre) ? Align::Centre
                                                                 : Align::Near;
    layout.wrap = style.Has(TextAlignment::Wrap);
    layout.ellipsis = style.Has(TextAlignment::Ellipsis);
    return layout;
}

} // namespace

NativeFont font_for_window(HWND window, float em_size)
{
    const auto* const given = reinterpret_cast<HFONT>(SendMessage(window, WM_GETFONT, 0, 0));
    NativeFont font = given ? *given : *GetStockFont(DEFAULT_GUI_FONT);
    if (em_size > 0)
        font.size = em_size;
    return font;
}

void set_window_font_height(HWND window, int height)
{
    if (!IsWindow(window) || height <= 0)
        return;
    SendMessage(window, WM_SETFONT, WPARAM(shared_font(font_for_window(window, float(height)))), 0);
}

void draw_caption(Graphics& graphics, HWND window, const std::wstring& text, const FRect& rect, const CaptionLook& look)
{
    graphics.SetFont(font_for_window(window, look.em_size));
    graphics.DrawString(text, rect, text_colour(look), layout_of(look.style));
}

void draw_caption_on_dc(HDC context, HWND window, const std::wstring& text, SIZE size, const CaptionLook& look)
{
    const Color face = Utility::system_color(COLOR_BTNFACE);
    context->FillRect({0, 0, size.cx, size.cy}, color_of(look.traits, ColorKey::Background, face).ToOpaque());
    draw_caption(*context, window, text, {0, 0, float(size.cx), float(size.cy)}, look);
}
