#include "platform/drawing/control_parts.h"
#include "platform/windows/controls/scroll_tracking.h"
#include "platform/windows/menu_bar.h"
#include "platform/windows/native_window.h"
#include "platform/windows/painting.h"

#include <array>

// The frame around a client area: caption with its buttons, borders, scroll bars, the menu bar of the main frame.

namespace
{
constexpr int thick_frame = 4;
constexpr int corner_reach = 16; // how far from a corner both edges are taken

struct FrameParts {
    RECT caption{}, close{}, maximize{};
    RECT bars[2]{}; // scroll bars: SB_HORZ, SB_VERT
    RECT menu_bar{};
};

bool is_main_frame(const NativeWindow& window)
{
    return &window == window_system().main_frame;
}

bool fills_its_parent(const NativeWindow& window)
{
    return window.restored.has_value() && !window.TopLevel();
}

int border_width(const NativeWindow& window)
{
    if (is_main_frame(window) || fills_its_parent(window))
        return 0;
    if (window.style & WS_THICKFRAME)
        return theme::scaled(thick_frame);
    const bool framed =
        window.style & (WS_CAPTION | WS_BORDER | WS_DLGFRAME) || window.extended_style & WS_EX_CLIENTEDGE;
    return framed ? 1 : 0;
}

int menu_bar_height(const NativeWindow& window)
{
    return window.menu_bar ? window.menu_bar->Height(window.Width()) : 0;
}

// All in the coordinates of the window's corner.
FrameParts frame_parts(const NativeWindow& window)
{
    FrameParts parts;
    const int border = border_width(window);
    if (has_caption(window)) {
        parts.caption = {border, border, window.Width() - border, border + theme::scaled(theme::caption_height)};
        const int side = parts.caption.bottom - parts.caption.top;
        RECT button{parts.caption.right - side, parts.caption.top, parts.caption.right, parts.caption.bottom};
        if (window.style & WS_SYSMENU) {
            parts.close = button;
            button = moved(button, -side, 0);
        }
        if (window.style & WS_MAXIMIZEBOX)
            parts.maximize = button;
    }
    if (window.menu_bar)
        parts.menu_bar = {0, 0, window.Width(), menu_bar_height(window)};
    const int bar = theme::scaled(theme::scroll_bar_width);
    const RECT& client = window.client;
    if (window.scroll_bars[SB_HORZ].shown)
        parts.bars[SB_HORZ] = {client.left, client.bottom, client.right, client.bottom + bar};
    if (window.scroll_bars[SB_VERT].shown)
        parts.bars[SB_VERT] = {client.right, client.top, client.right + bar, client.bottom};
    return parts;
}

int resize_part(const NativeWindow& window, POINT at)
{
    if (!(window.style & WS_THICKFRAME) || border_width(window) == 0)
        return HTNOWHERE;
    const int border = border_width(window), reach = theme::scaled(corner_reach);
    const int right = window.Width(), bottom = window.Height();
    const bool on_edge = at.x < border || at.y < border || at.x >= right - border || at.y >= bottom - border;
    if (!on_edge)
        return HTNOWHERE;
    const int column = at.x < reach ? 0 : at.x >= right - reach ? 2 : 1;
    const int row = at.y < reach ? 0 : at.y >= bottom - reach ? 2 : 1;
    constexpr int parts[3][3] = {
        {HTTOPLEFT, HTTOP, HTTOPRIGHT}, {HTLEFT, HTBORDER, HTRIGHT}, {HTBOTTOMLEFT, HTBOTTOM, HTBOTTOMRIGHT}};
    return parts[row][column];
}

int frame_hit(const NativeWindow& window, POINT screen_point)
{
    const POINT corner = window_corner(window);
    const POINT at{screen_point.x - corner.x, screen_point.y - corner.y};
    if (contains(window.client, at))
        return HTCLIENT;
    const FrameParts parts = frame_parts(window);
    const std::array<std::pair<const RECT*, int>, 6> places{{{&parts.close, HTCLOSE},
                                                             {&parts.maximize, HTMAXBUTTON},
                                                             {&parts.bars[SB_HORZ], HTHSCROLL},
                                                             {&parts.bars[SB_VERT], HTVSCROLL},
                                                             {&parts.menu_bar, HTMENU},
                                                             {&parts.caption, HTCAPTION}}};
    if (const int part = resize_part(window, at))
        return part;
    for (const auto& [place, part] : places)
        if (contains(*place, at))
            return part;
    return HTBORDER;
}

void draw_maximize_glyph(Graphics& graphics, const RECT& box, uint32_t colour)
{
    const int reach = theme::scaled(4);
    const int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
    graphics.FrameRect({x - reach, y - reach, x + reach + 1, y + reach + 1}, colour, theme::scaled(1));
}

void draw_caption(Graphics& graphics, const NativeWindow& window, const FrameParts& parts, int pressed)
{
    const bool active = window.frame_active;
    graphics.FillRect(parts.caption, active ? theme::caption_active : theme::caption);
    const uint32_t colour = active ? theme::text : theme::disabled_text;
    RECT room = parts.caption;
    room.left += theme::scaled(theme::padding);
    for (const RECT& button : {parts.close, parts.maximize})
        if (!is_empty(button))
            room.right = std::min(room.right, button.left);
    for (const auto& [button, part] :
         {std::pair(parts.close, int(HTCLOSE)), std::pair(parts.maximize, int(HTMAXBUTTON))})
        if (!is_empty(button) && pressed == part)
            graphics.FillRect(button, theme::button_pressed);
    if (!is_empty(parts.close))
        draw_close_glyph(graphics, parts.close, colour);
    if (!is_empty(parts.maximize))
        draw_maximize_glyph(graphics, parts.maximize, colour);
    graphics.SetFont({L"", float(theme::scaled(theme::text_size)), 400, false, false});
    graphics.DrawString(
        window.title, {float(room.left), float(room.top), float(room.right - room.left), float(room.bottom - room.top)},
        colour, {Align::Near, Align::Centre, false, true, false});
}

void paint_frame(NativeWindow& window, int pressed = HTNOWHERE)
{
    const WindowCanvas canvas = window_frame_canvas(&window);
    if (canvas.clip.Empty())
        return;
    Graphics graphics(canvas.surface, canvas.origin, canvas.clip);
    graphics.Keep(canvas.memory);
    const FrameParts parts = frame_parts(window);
    const RECT whole{0, 0, window.Width(), window.Height()};
    if (border_width(window) > 0) {
        graphics.FillRect(whole, theme::face);
        graphics.FrameRect(whole, window.extended_style & WS_EX_CLIENTEDGE ? theme::border : theme::soft_border);
    }
    if (!is_empty(parts.caption))
        draw_caption(graphics, window, parts, pressed);
    for (const int bar : {SB_HORZ, SB_VERT})
        if (!is_empty(parts.bars[bar]))
            draw_scroll_bar(graphics, parts.bars[bar], scroll_bar_state(window.scroll_bars[bar].info));
    if (window.menu_bar)
        window.menu_bar->Draw(&graphics, parts.menu_bar);
    window_drawn(&window, graphics.TakeChanged());
}

void press_frame(NativeWindow& window, int part, LPARAM where)
{
    switch (part) {
    case HTCAPTION:
        if (window.TopLevel())
            activate_window(&window, WA_CLICKACTIVE);
        drag_frame(window, part);
        break;
    case HTCLOSE:
        if (track_frame_button(window, part))
            SendMessage(&window, WM_SYSCOMMAND, SC_CLOSE, where);
        break;
    case HTMAXBUTTON:
        if (track_frame_button(window, part))
            SendMessage(&window, WM_SYSCOMMAND, window.restored ? SC_RESTORE : SC_MAXIMIZE, where);
        break;
    case HTMENU:
        if (window.menu_bar)
            window.menu_bar->Press(message_point(where));
        break;
    case HTHSCROLL:
    case HTVSCROLL:
        track_window_scroll_bar(window, part);
        break;
    default:
        if (part >= HTLEFT && part <= HTBOTTOMRIGHT)
            drag_frame(window, part);
    }
}
} // namespace

bool has_caption(const NativeWindow& window)
{
    return window.style & WS_CAPTION && !is_main_frame(window) && !fills_its_parent(window);
}

RECT window_scroll_bar(const NativeWindow& window, int bar)
{
    return frame_parts(window).bars[bar];
}

RECT frame_insets(const NativeWindow& window)
{
    const int border = border_width(window);
    const int bar = theme::scaled(theme::scroll_bar_width);
    RECT insets{border, border, border, border};
    if (has_caption(window))
        insets.top += theme::scaled(theme::caption_height);
    insets.top += menu_bar_height(window);
    if (window.scroll_bars[SB_HORZ].shown)
        insets.bottom += bar;
    if (window.scroll_bars[SB_VERT].shown)
        insets.right += bar;
    return insets;
}

void calculate_client(NativeWindow& window)
{
    RECT area = window.place;
    SendMessage(&window, WM_NCCALCSIZE, 0, LPARAM(&area));
    area = moved(area, -window.place.left, -window.place.top);
    area.right = std::max(area.left, area.right);
    area.bottom = std::max(area.top, area.bottom);
    window.client = area;
    tell_layout_changed(window);
}

bool AdjustWindowRectEx(RECT* client, uint32_t style, bool, uint32_t extended_style)
{
    NativeWindow sample;
    sample.style = style;
    sample.extended_style = extended_style;
    const RECT insets = frame_insets(sample);
    *client = {client->left - insets.left, client->top - insets.top, client->right + insets.right,
               client->bottom + insets.bottom};
    return true;
}

LRESULT frame_message(NativeWindow& window, UINT message, WPARAM w, LPARAM l)
{
    switch (message) {
    case WM_NCCALCSIZE: {
        RECT& area = *reinterpret_cast<RECT*>(l);
        const RECT insets = frame_insets(window);
        area = {area.left + insets.left, area.top + insets.top, area.right - insets.right, area.bottom - insets.bottom};
        return 0;
    }
    case WM_NCHITTEST:
        return frame_hit(window, message_point(l));
    case WM_NCPAINT:
        paint_frame(window);
        return 0;
    case WM_NCACTIVATE:
        if (window.frame_active != bool(w)) {
            window.frame_active = w;
            if (has_caption(window))
                window.frame_invalid = true;
        }
        return 1;
    case WM_NCLBUTTONDOWN:
        press_frame(window, int(w), l);
        return 0;
    case WM_NCLBUTTONDBLCLK:
        if (w == HTCAPTION && window.style & WS_MAXIMIZEBOX)
            SendMessage(&window, WM_SYSCOMMAND, window.restored ? SC_RESTORE : SC_MAXIMIZE, l);
        else
            press_frame(window, int(w), l);
        return 0;
    default:
        return 0;
    }
}

bool track_frame_button(NativeWindow& window, int part)
{
    paint_frame(window, part);
    SetCapture(&window);
    bool inside = true;
    MSG message;
    while (next_drag_message(window, &message)) {
        if (message.message != WM_MOUSEMOVE) {
            DispatchMessage(&message);
            continue;
        }
        const bool now_inside = frame_hit(window, message.pt) == part;
        if (now_inside != inside)
            paint_frame(window, now_inside ? part : HTNOWHERE);
        inside = now_inside;
    }
    if (!live_window(&window))
        return false;
    const bool held = GetCapture() == &window;
    ReleaseCapture();
    paint_frame(window);
    return inside && held;
}

void set_menu_bar(HWND frame, MenuBar* bar)
{
    if (!live_window(frame) || frame->menu_bar == bar)
        return;
    frame->menu_bar = bar;
    SetWindowPos(frame, HWND_TOP, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

bool DrawMenuBar(HWND window)
{
    if (!live_window(window))
        return false;
    window->frame_invalid = true;
    return true;
}
