#include "platform/windows/controls/control.h"
#include "platform/windows/controls/scroll_tracking.h"
#include "platform/windows/native_window.h"
#include "platform/windows/services.h"

#include <algorithm>

// The scroll-bar control, the bars at the edges of other windows, and the values of both.

namespace
{
class ScrollBar : public Control
{
public:
    explicit ScrollBar(HWND window) : Control(window) {}

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override
    {
        switch (message) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            if (IsGrip())
                drag_frame(top_level_of(*m_window), HTBOTTOMRIGHT);
            else
                Track(message_point(l));
            return 0;
        case WM_SETCURSOR:
            if (!IsGrip())
                break;
            SetCursor(LoadCursor(nullptr, IDC_SIZENWSE));
            return 1;
        case WM_KEYDOWN:
            return PressKey(int(w)) ? 0 : Control::Handle(message, w, l);
        case WM_GETDLGCODE:
            return DLGC_WANTARROWS;
        default:
            break;
        }
        return Control::Handle(message, w, l);
    }

protected:
    UINT ColourMessage() const override { return WM_CTLCOLORSCROLLBAR; }

    void Paint(HDC context, const RECT& client) override
    {
        if (IsGrip()) {
            draw_size_grip(*context, client);
            return;
        }
        ScrollBarState state = State();
        state.active = m_active;
        draw_scroll_bar(*context, client, state);
    }

private:
    bool IsGrip() const { return Style() & SBS_SIZEGRIP; }

    ScrollBarState State() const
    {
        ScrollInfo info;
        GetScrollInfo(m_window, SB_CTL, &info);
        ScrollBarState state = scroll_bar_state(info);
        state.disabled = !Enabled();
        return state;
    }

    void Send(int code, int position) const
    {
        SendMessage(GetParent(m_window), Style() & SBS_VERT ? WM_VSCROLL : WM_HSCROLL, pack_words(code, position),
                    LPARAM(m_window));
    }

    void Track(POINT point)
    {
        const auto place = [this] {
            RECT rect{};
            GetWindowRect(m_window, &rect);
            return rect;
        };
        const auto show = [this](ScrollBarState::Part part) {
            m_active = part;
            Redraw();
        };
        ClientToScreen(m_window, &point);
        track_scroll_bar({m_window, place, [this] { return State(); }, show,
                          [this](int code, int position) { Send(code, position); }},
                         point);
    }

    bool PressKey(int key)
    {
        constexpr std::pair<int, int> codes[] = {
            {VK_UP, SB_LINEUP},     {VK_LEFT, SB_LINEUP},       {VK_DOWN, SB_LINEDOWN}, {VK_RIGHT, SB_LINEDOWN},
            {VK_PAGEUP, SB_PAGEUP}, {VK_PAGEDOWN, SB_PAGEDOWN}, {VK_HOME, SB_TOP},      {VK_END, SB_BOTTOM}};
        for (const auto& [candidate, code] : codes)
            if (candidate == key) {
                Send(code, 0);
                return true;
            }
        return false;
    }

    ScrollBarState::Part m_active = ScrollBarState::Part::None;
};

WindowScrollBar& bar_of(NativeWindow& window, int bar)
{
    return window.scroll_bars[bar == SB_VERT ? SB_VERT : SB_HORZ]; // a control keeps its own values in the first
}

void frame_changed(HWND window)
{
    SetWindowPos(window, nullptr, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}
} // namespace

int SetScrollInfo(HWND window, int bar, const ScrollInfo* info, bool redraw)
{
    if (!live_window(window))
        return 0;
    ScrollInfo& now = bar_of(*window, bar).info;
    if (info->mask & SIF_RANGE) {
        now.min = std::clamp(info->min, 0, 32767);
        now.max = std::clamp(info->max, now.min, 32767);
    }
    if (info->mask & SIF_PAGE)
        now.page = std::min<uint32_t>(info->page, uint32_t(now.max - now.min + 1));
    if (info->mask & SIF_POS)
        now.position = info->position;
    const ScrollBarState state = scroll_bar_state(now);
    now.position = state.position;
    if (bar != SB_CTL) {
        const bool needed = state.maximum > state.minimum || info->mask & SIF_DISABLENOSCROLL;
        ShowScrollBar(window, bar, needed);
    }
    if (redraw)
        RedrawWindow(window, nullptr, nullptr, bar == SB_CTL ? RDW_INVALIDATE : RDW_FRAME);
    return now.position;
}

bool GetScrollInfo(HWND window, int bar, ScrollInfo* info)
{
    if (!live_window(window))
        return false;
    const uint32_t mask = info->mask;
    *info = bar_of(*window, bar).info;
    info->mask = mask;
    return true;
}

bool ShowScrollBar(HWND window, int bar, bool show)
{
    if (!live_window(window) || bar == SB_CTL)
        return false;
    bool& shown = bar_of(*window, bar).shown;
    if (shown == show)
        return true;
    shown = show;
    frame_changed(window);
    return true;
}

void track_window_scroll_bar(NativeWindow& window, int part)
{
    const int bar = part == HTVSCROLL ? SB_VERT : SB_HORZ;
    const auto place = [&window, bar] {
        const POINT corner = window_corner(window);
        return moved(window_scroll_bar(window, bar), corner.x, corner.y);
    };
    const auto act = [&window, bar](int code, int position) {
        SendMessage(&window, bar == SB_VERT ? WM_VSCROLL : WM_HSCROLL, pack_words(code, position), 0);
    };
    track_scroll_bar({&window, place, [&window, bar] { return scroll_bar_state(window.scroll_bars[bar].info); },
                      [](ScrollBarState::Part) {}, act},
                     message_point(GetMessagePos()));
}

void register_scroll_bar()
{
    register_control<ScrollBar>(L"scrollbar");
}
