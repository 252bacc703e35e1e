#include "tavolin/interface/scroll_bar_item.h"

#include "platform/toolbox/events.h"

#include <algorithm>

ScrollBarState ScrollBarItem::State() const
{
    const Range range = GetRange();
    ScrollBarState state;
    state.maximum = std::max(0, range.rows - range.seen);
    state.position = std::clamp(range.first, 0, state.maximum);
    state.page = range.seen;
    state.disabled = state.maximum == 0;
    state.active = m_active;
    return state;
}

void ScrollBarItem::Draw(Graphics& graphics)
{
    draw_scroll_bar(graphics, Place(), State());
}

void ScrollBarItem::Scroll(int rows)
{
    const ScrollBarState state = State();
    MoveTo(std::clamp(state.position + rows, 0, state.maximum));
    Redraw(true);
}

void ScrollBarItem::Click(const EventRecord& event)
{
    constexpr uint32_t first_pause = 20, pause = 3; // ticks
    using Part = ScrollBarState::Part;
    const ScrollBarState state = State();
    if (state.disabled)
        return;
    m_active = scroll_part(Place(), state, {event.where.h, event.where.v});
    const int page = std::max(1, state.page - 1);
    if (m_active == Part::Thumb) {
        DragThumb(event.where);
    } else if (m_active != Part::None) {
        const int step = m_active == Part::Back       ? -1
                         : m_active == Part::Forward  ? 1
                         : m_active == Part::PageBack ? -page
                                                      : page;
        Scroll(step);
        uint32_t next = TickCount() + first_pause;
        while (Delay(1, nullptr), StillDown())
            if (int32_t(TickCount() - next) >= 0) {
                Scroll(step);
                next = TickCount() + pause;
            }
    }
    m_active = Part::None;
    Redraw(true);
}

void ScrollBarItem::DragThumb(Point pressed)
{
    const int offset = pressed.v - scroll_thumb(Place(), State()).top;
    Point mouse = pressed;
    while (follow_mouse(mouse)) {
        MoveTo(scroll_position(Place(), State(), mouse.v - offset));
        Redraw(true);
    }
}
