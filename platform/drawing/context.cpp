#include "platform/drawing/context.h"
#include "platform/drawing/control_parts.h"
#include "platform/screen/screen.h"
#include "platform/windows/messages.h"
#include "platform/windows/painting.h"

#include <cmath>
#include <cstring>
#include <map>

namespace
{
HDC context_on(const WindowCanvas& canvas)
{
    auto* context = new Graphics(canvas.surface, canvas.origin, canvas.clip);
    context->Keep(canvas.memory);
    return context;
}

void give_back(HWND window, HDC context)
{
    if (!context)
        return;
    const RECT drawn = context->TakeChanged();
    if (!is_empty(drawn))
        window_drawn(window, drawn);
    delete context;
}

// A device-independent bitmap as rows of 32-bit pixels, the first on top.
struct DibRows {
    const uint32_t* first = nullptr;
    ptrdiff_t stride = 0;
    int32_t width = 0, height = 0;
    std::vector<uint32_t> converted;

    DibRows(const void* bits, const BITMAPINFO& info) : width(info.width), height(std::abs(info.height))
    {
        const bool top_down = info.height < 0;
        if (info.bits == 32) {
            const auto* pixels = static_cast<const uint32_t*>(bits);
            first = top_down ? pixels : pixels + ptrdiff_t(height - 1) * width;
            stride = top_down ? width : -ptrdiff_t(width);
            return;
        }
        const auto* bytes = static_cast<const uint8_t*>(bits);
        const ptrdiff_t row_bytes = (ptrdiff_t(width) * 3 + 3) / 4 * 4;
        converted.reserve(size_t(width) * size_t(height));
        for (int32_t y = 0; y < height; ++y) {
            const uint8_t* row = bytes + row_bytes * (top_down ? y : height - 1 - y);
            for (int32_t x = 0; x < width; ++x, row += 3)
                converted.push_back(uint32_t(row[2]) << 16 | uint32_t(row[1]) << 8 | row[0]);
        }
        first = converted.data();
        stride = width;
    }
};

bool usable(HDC context, const void* bits, const BITMAPINFO* info)
{
    return context && bits && info && info->width > 0 && info->height != 0 && (info->bits == 32 || info->bits == 24);
}

// Enlarged or reduced by the nearest pixel.
std::vector<uint32_t> stretched(const DibRows& from, int width, int height)
{
    std::vector<uint32_t> pixels(size_t(width) * size_t(height));
    auto to = pixels.begin();
    for (int64_t y = 0; y < height; ++y) {
        const uint32_t* row = from.first + from.stride * (y * from.height / height);
        for (int64_t x = 0; x < width; ++x)
            *to++ = row[x * from.width / width];
    }
    return pixels;
}

FRect frect(const RECT& rect)
{
    return {float(rect.left), float(rect.top), float(rect.right - rect.left), float(rect.bottom - rect.top)};
}
} // namespace

// Windows

HDC BeginPaint(HWND window, PAINTSTRUCT* paint)
{
    bool erase = false;
    paint->hdc = context_on(begin_window_paint(window, &erase));
    paint->rcPaint = paint->hdc->ClipBox();
    paint->fErase = erase && SendMessage(window, WM_ERASEBKGND, WPARAM(paint->hdc), 0) == 0;
    return paint->hdc;
}

void EndPaint(HWND window, const PAINTSTRUCT* paint)
{
    give_back(window, paint->hdc);
}

HDC GetDC(HWND window)
{
    return context_on(window_canvas(window));
}

void ReleaseDC(HWND window, HDC context)
{
    give_back(window, context);
}

// Bitmaps

HDC CreateMemoryDC(HBITMAP bitmap)
{
    return bitmap ? new Graphics(*bitmap) : nullptr;
}

HBITMAP CreateBitmap(int width, int height)
{
    return width > 0 && height > 0 ? new NativeBitmap(width, height) : nullptr;
}

int SetDIBitsToDevice(HDC context, int x, int y, int width, int height, const void* bits, const BITMAPINFO* info)
{
    if (!usable(context, bits, info) || info->bits != 32)
        return 0;
    const int columns = std::min(width, info->width), rows = std::min(height, std::abs(info->height));
    context->CopyPixels(x, y, columns, rows, static_cast<const uint32_t*>(bits), info->width);
    return rows;
}

int StretchDIBits(HDC context, int x, int y, int width, int height, const void* bits, const BITMAPINFO* info,
                  UINT operation)
{
    if (!usable(context, bits, info) || width <= 0 || height <= 0)
        return 0;
    DibRows rows(bits, *info);
    if (width != rows.width || height != rows.height) {
        rows.converted = stretched(rows, width, height);
        rows.first = rows.converted.data();
        rows.stride = width;
    }
    if (operation == SRCINVERT)
        context->InvertPixels(x, y, width, height, rows.first, rows.stride);
    else
        context->CopyPixels(x, y, width, height, rows.first, rows.stride);
    return rows.height;
}

bool BitBlt(HDC context, int x, int y, int width, int height, HDC from, int from_x, int from_y, UINT operation)
{
    if (!context || !from)
        return false;
    const Surface& pixels = from->Pixels();
    const RECT whole{0, 0, pixels.width, pixels.height};
    const int left = from_x + from->Origin().x, top = from_y + from->Origin().y;
    const RECT part = intersection(whole, {left, top, left + width, top + height});
    if (is_empty(part))
        return true;
    const int columns = part.right - part.left, rows = part.bottom - part.top;
    std::vector<uint32_t> copy; // source and target may overlap
    copy.reserve(size_t(columns) * size_t(rows));
    for (int32_t row = part.top; row < part.bottom; ++row)
        copy.insert(copy.end(), pixels.row(row) + part.left, pixels.row(row) + part.right);
    const auto put = operation == SRCINVERT ? &Graphics::InvertPixels : &Graphics::CopyPixels;
    (context->*put)(x + part.left - left, y + part.top - top, columns, rows, copy.data(), columns);
    return true;
}

int GetDIBits(HDC, HBITMAP bitmap, void* bits, BITMAPINFO* info)
{
    if (!bitmap || !info)
        return 0;
    const bool top_down = info->height < 0;
    info->width = bitmap->Width();
    info->height = top_down ? -bitmap->Height() : bitmap->Height();
    if (!bits)
        return bitmap->Height();
    const size_t stride = info->bits == 24 ? (size_t(info->width) * 3 + 3) / 4 * 4 : size_t(info->width) * 4;
    for (int32_t y = 0; y < bitmap->Height(); ++y) {
        const uint32_t* row = bitmap->Row(y);
        uint8_t* to = static_cast<uint8_t*>(bits) + stride * size_t(top_down ? y : bitmap->Height() - 1 - y);
        if (info->bits != 24) {
            std::memcpy(to, row, stride);
            continue;
        }
        std::memset(to + stride - 4, 0, 4);
        for (int32_t x = 0; x < info->width; ++x)
            for (int shift = 0; shift < 24; shift += 8)
                *to++ = uint8_t(row[x] >> shift);
    }
    return bitmap->Height();
}

// Brushes, rectangles, edges

HBRUSH CreateSolidBrush(COLORREF colour)
{
    return new NativeBrush(colour);
}

void DeleteBrush(HBRUSH brush)
{
    delete brush;
}

HBRUSH GetSysColorBrush(int index)
{
    static std::map<int, NativeBrush> brushes;
    NativeBrush& brush = brushes.try_emplace(index, 0).first->second;
    brush.colour = GetSysColor(index);
    return &brush;
}

void FillRect(HDC context, const RECT* rect, HBRUSH brush)
{
    if (context && brush)
        context->FillRect(*rect, argb_from_colorref(brush->colour));
}

void FrameRect(HDC context, const RECT* rect, HBRUSH brush)
{
    if (context && brush)
        context->FrameRect(*rect, argb_from_colorref(brush->colour));
}

void InvertRect(HDC context, const RECT* rect)
{
    const std::vector<uint32_t> row(size_t(std::max(rect->right - rect->left, 0)), 0xFFFFFF);
    context->InvertPixels(rect->left, rect->top, int(row.size()), rect->bottom - rect->top, row.data(), 0);
}

bool GetClipBox(HDC context, RECT* box)
{
    *box = context->ClipBox();
    return !is_empty(*box);
}

bool DrawEdge(HDC context, const RECT* rect, UINT edge, UINT sides)
{
    if (!context || !rect)
        return false;
    const uint32_t light = theme::button_hot, dark = theme::border;
    const auto side = [&](const RECT& box, UINT which, const RECT& strip, bool lit) {
        if (sides & which)
            context->FillRect(intersection(box, strip), lit ? light : dark);
    };
    const auto ring = [&](const RECT& box, bool raised) {
        side(box, BF_BOTTOM, {box.left, box.bottom - 1, box.right, box.bottom}, !raised);
        side(box, BF_RIGHT, {box.right - 1, box.top, box.right, box.bottom}, !raised);
        side(box, BF_TOP, {box.left, box.top, box.right, box.top + 1}, raised);
        side(box, BF_LEFT, {box.left, box.top, box.left + 1, box.bottom}, raised);
    };
    ring(*rect, edge == EDGE_RAISED);
    if (edge == EDGE_ETCHED)
        ring({rect->left + 1, rect->top + 1, rect->right - 1, rect->bottom - 1}, true);
    return true;
}

bool DrawFrameControl(HDC context, const RECT* rect, UINT type, UINT flags)
{
    if (!context || !rect || is_empty(*rect))
        return false;
    PartState state;
    state.disabled = flags & DFCS_INACTIVE;
    state.pressed = flags & DFCS_PUSHED;
    state.checked = flags & DFCS_CHECKED;
    state.hot = flags & DFCS_HOT;
    const UINT part = flags & 0x1F;
    const uint32_t ink = state.disabled ? theme::disabled_text : theme::text;
    switch (type) {
    case DFC_BUTTON:
        if (part == DFCS_BUTTONCHECK)
            draw_check_glyph(*context, *rect, state);
        else if (part == DFCS_BUTTONRADIO)
            draw_radio_glyph(*context, *rect, state);
        else
            draw_button_frame(*context, *rect, state);
        return true;
    case DFC_SCROLL:
        if (part & (DFCS_SCROLLSIZEGRIP | 0x10)) {
            draw_size_grip(*context, *rect);
            return true;
        }
        draw_button_frame(*context, *rect, state);
        draw_arrow(*context, *rect, Direction(part & 3), ink);
        return true;
    case DFC_MENU:
        draw_arrow(*context, *rect, part == 2 ? Direction::Down : Direction::Right, ink); // closed and open branch
        return true;
    default:
        return false;
    }
}

// Text

int DrawTextW(HDC context, const std::wstring& text, RECT* rect, UINT flags)
{
    if (!context || !rect)
        return 0;
    TextLayout layout;
    layout.horizontal = flags & DT_CENTER ? Align::Centre : flags & DT_RIGHT ? Align::Far : Align::Near;
    layout.vertical = !(flags & DT_SINGLELINE) ? Align::Near
                      : flags & DT_VCENTER     ? Align::Centre
                      : flags & DT_BOTTOM      ? Align::Far
                                               : Align::Near;
    layout.wrap = (flags & DT_WORDBREAK) && !(flags & DT_SINGLELINE);
    layout.ellipsis = flags & DT_END_ELLIPSIS;
    layout.mnemonic = !(flags & DT_NOPREFIX);
    const float width = float(rect->right - rect->left);
    const SIZE size = context->MeasureString(text, layout.wrap ? width : 0, layout.mnemonic);
    if (flags & DT_CALCRECT) {
        rect->right = rect->left + size.cx;
        rect->bottom = rect->top + size.cy;
        return size.cy;
    }
    context->Save();
    context->Clip(*rect);
    context->DrawString(text, frect(*rect), argb_from_colorref(context->text_colour), layout);
    context->Restore();
    return size.cy;
}

bool GetTextExtentPoint32W(HDC context, const std::wstring& text, SIZE* size)
{
    *size = context ? context->MeasureString(text) : measure_text(text, {});
    return true;
}

HFONT SelectFont(HDC context, HFONT font)
{
    const HFONT previous = std::exchange(context->font, font);
    context->SetFont(font ? *font : *GetStockFont(DEFAULT_GUI_FONT));
    return previous;
}

COLORREF SetTextColor(HDC context, COLORREF colour)
{
    return std::exchange(context->text_colour, colour);
}

COLORREF SetBkColor(HDC context, COLORREF colour)
{
    return std::exchange(context->background_colour, colour);
}

int SetBkMode(HDC context, int mode)
{
    return std::exchange(context->opaque_text, mode == OPAQUE) ? OPAQUE : TRANSPARENT;
}

HFONT GetStockFont(int)
{
    static NativeFont font;
    font.size = float(theme::scaled(theme::text_size));
    return &font;
}

COLORREF GetSysColor(int index)
{
    struct Row {
        int index;
        uint32_t colour;
    };
    static constexpr Row colours[] = {
        {COLOR_WINDOW, theme::field},
        {COLOR_WINDOWTEXT, theme::text},
        {COLOR_HIGHLIGHT, theme::accent},
        {COLOR_HIGHLIGHTTEXT, theme::accent_text},
        {COLOR_BTNFACE, theme::face},
        {COLOR_BTNSHADOW, theme::border},
        {COLOR_GRAYTEXT, theme::disabled_text},
        {COLOR_BTNTEXT, theme::text},
        {COLOR_BTNHIGHLIGHT, theme::button_hot},
    };
    for (const Row& row : colours)
        if (row.index == index)
            return colorref_from_argb(row.colour);
    return colorref_from_argb(theme::face);
}

int GetDeviceCaps(HDC, int capability)
{
    if (capability == BITSPIXEL)
        return 32;
    return capability == LOGPIXELSX || capability == LOGPIXELSY ? int(std::lround(screen_pixels_per_inch())) : 0;
}
