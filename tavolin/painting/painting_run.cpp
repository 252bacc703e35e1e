#include "tavolin/painting/painting_run.h"

#include "platform/toolbox/event_queue.h"
#include "platform/toolbox/events.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/modal.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/layout_buttons.h"

#include <optional>
#include <utility>

namespace
{

PaintingRun* current_run = nullptr;
bool ended_by_closing = false;

PauseButton& pause_button()
{
    static PauseButton button;
    return button;
}

std::function<bool(Point)>& stop_button()
{
    static std::function<bool(Point)> holds;
    return holds;
}

bool was_pressed(int key)
{
    return GetAsyncKeyState(key) & 1;
}

// A stroke may last: by now the mouse can be elsewhere.
POINT place_of_click()
{
    POINT mouse = {};
    GetCursorPos(&mouse);
    MSG press;
    while (PeekMessage(&press, nullptr, WM_LBUTTONDOWN, WM_LBUTTONDOWN, PM_REMOVE))
        mouse = press.pt;
    return mouse;
}

bool pauses(POINT click)
{
    return pause_button().holds && pause_button().holds({int16_t(click.y), int16_t(click.x)});
}

bool stops(POINT click)
{
    const std::optional<RECT> button =
        find_layout_button(StringTable::Instance().Lookup(L"AutoPainting", L"Stop_Tooltip"));
    return !button || (stop_button() && stop_button()({int16_t(click.y), int16_t(click.x)})) ||
           (click.x >= button->left && click.x < button->right && click.y >= button->top && click.y < button->bottom);
}

void tell_pause_button()
{
    if (pause_button().changed)
        pause_button().changed();
}

void discard_messages(UINT first, UINT last)
{
    MSG message;
    while (PeekMessage(&message, nullptr, first, last, PM_REMOVE)) {
    }
}

// A shell around the program has an order for it.
bool shell_waits()
{
    constexpr UINT first_registered = 0x8001, last = 0xFFFF;
    MSG message;
    return PeekMessage(&message, nullptr, first_registered, last, PM_NOREMOVE);
}

} // namespace

PaintingRun::PaintingRun(Stop how) : m_how(how)
{
    clear_user_abort();
    was_pressed(VK_LBUTTON); // the click that began it
    was_pressed(VK_SPACE);
    current_run = this;
    ended_by_closing = false;
    tell_pause_button();
}

PaintingRun::~PaintingRun()
{
    current_run = nullptr;
    discard_messages(WM_LBUTTONDOWN, WM_LBUTTONDOWN);
    discard_messages(WM_KEYDOWN, WM_KEYDOWN);
    discard_messages(WM_CHAR, WM_CHAR);
    tell_pause_button();
}

const PaintingRun* PaintingRun::Current()
{
    return current_run;
}

bool PaintingRun::TakeEndByClosing()
{
    return std::exchange(ended_by_closing, false);
}

void PaintingRun::TakeInput()
{
    m_stopped = m_stopped || user_abort_pressed() || shell_waits();
    if (m_how == Stop::ByEscapeOnly)
        return;
    if (!m_stopped && closing_waits())
        m_stopped = ended_by_closing = true;
    const std::optional<POINT> click = was_pressed(VK_LBUTTON) ? std::optional(place_of_click()) : std::nullopt;
    if (was_pressed(VK_SPACE) || (click && pauses(*click))) {
        m_paused = !m_paused;
        tell_pause_button();
    } else if (click && stops(*click)) {
        m_stopped = true;
    }
}

bool PaintingRun::GoesOn()
{
    constexpr uint32_t ticks_between_drawings = 15; // a quarter of a second
    TakeInput();
    if (const uint32_t now = TickCount(); now - m_drawn >= ticks_between_drawings) {
        redraw_windows();
        m_drawn = now;
    }
    while (m_paused && !m_stopped) {
        redraw_windows();
        Delay(1, nullptr);
        TakeInput();
    }
    return !m_stopped;
}

bool PaintingRun::Wait(double seconds)
{
    constexpr double ticks_a_second = 60;
    const uint32_t end = TickCount() + uint32_t(seconds * ticks_a_second);
    while (GoesOn() && TickCount() < end)
        Delay(1, nullptr);
    return !m_stopped;
}

void set_pause_button(PauseButton button)
{
    pause_button() = std::move(button);
}

void set_stop_button(std::function<bool(Point)> holds)
{
    stop_button() = std::move(holds);
}

Rect paintable_area(const canvas& document)
{
    const bool stays_inside = picture_has_selection(&document) && document.path_mode && document.path_mode_alt;
    return stays_inside ? document.mask_bounds : document.Whole();
}
