#include "platform/windows/controls/scroll_tracking.h"

#include "platform/windows/controls.h"
#include "platform/windows/native_window.h"

#include <algorithm>

using Part = ScrollBarState::Part;

namespace
{
constexpr uintptr_t repeat_timer = 0x7002;
constexpr UINT first_repeat = 350, next_repeat = 50; // milliseconds

int code_of(Part part)
{
    switch (part) {
    case Part::Back:
        return SB_LINEUP;
    case Part::Forward:
        return SB_LINEDOWN;
    case Part::PageBack:
        return SB_PAGEUP;
    default:
        return SB_PAGEDOWN;
    }
}

void drag_thumb(const TrackedScrollBar& bar, POINT start)
{
    const RECT place = bar.place();
    const ScrollBarState before = bar.state();
    const RECT thumb = scroll_thumb(place, before);
    const bool upright = place.bottom - place.top >= place.right - place.left;
    const int grip = upright ? start.y - thumb.top : start.x - thumb.left;
    int position = before.position;
    MSG message;
    while (next_drag_message(*bar.window, &message)) {
        if (message.message != WM_MOUSEMOVE) {
            DispatchMessage(&message);
            continue;
        }
        const int now = scroll_position(place, before, (upright ? message.pt.y : message.pt.x) - grip);
        if (now != position)
            bar.act(SB_THUMBTRACK, position = now);
    }
    if (IsWindow(bar.window))
        bar.act(SB_THUMBPOSITION, position);
}

void hold_part(const TrackedScrollBar& bar, Part part, POINT point)
{
    bar.act(code_of(part), 0);
    SetTimer(bar.window, repeat_timer, first_repeat, nullptr);
    MSG message;
    while (next_drag_message(*bar.window, &message)) {
        if (message.message == WM_MOUSEMOVE) {
            point = message.pt;
        } else if (message.message == WM_TIMER && message.hwnd == bar.window && message.wParam == repeat_timer) {
            SetTimer(bar.window, repeat_timer, next_repeat, nullptr);
            if (scroll_part(bar.place(), bar.state(), point) == part)
                bar.act(code_of(part), 0);
        } else {
            DispatchMessage(&message);
        }
    }
    KillTimer(bar.window, repeat_timer);
}
} // namespace

void track_scroll_bar(const TrackedScrollBar& bar, POINT point)
{
    const Part part = scroll_part(bar.place(), bar.state(), point);
    if (part == Part::None)
        return;
    SetCapture(bar.window);
    bar.show(part);
    if (part == Part::Thumb)
        drag_thumb(bar, point);
    else
        hold_part(bar, part, point);
    if (!IsWindow(bar.window))
        return;
    if (GetCapture() == bar.window)
        ReleaseCapture();
    bar.show(Part::None);
    bar.act(SB_ENDSCROLL, 0);
}

ScrollBarState scroll_bar_state(const ScrollInfo& info)
{
    ScrollBarState state;
    state.minimum = info.min;
    state.maximum = std::max(info.min, info.max - std::max(int(info.page) - 1, 0));
    state.position = std::clamp(info.position, state.minimum, state.maximum);
    state.page = int32_t(info.page);
    return state;
}
