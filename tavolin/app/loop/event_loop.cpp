#include "tavolin/upcalls/event_loop.h"

#include "platform/toolbox/event_queue.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/messages.h"
#include "tavolin/app/loop/idle_work.h"
#include "tavolin/app/loop/picture_errors.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/base/windows/window_kinds.h"
#include "tavolin/palettes/palettes.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/selection/system_clipboard.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/quitting.h"
#include "tavolin/upcalls/window_procedures.h"
#include "tavolin/views/document_input.h"
#include "tavolin/views/pen_memory.h"
#include "tavolin/views/tools/tool_holder.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace
{

constexpr uint32_t quiet_sleep = 100;
constexpr uint32_t quiet_pass_sleep = 30;
constexpr uint32_t document_sleep = 17; // also while a pop-up is open

struct LoopState {
    IdleState idle;
    bool redraw_menu_bar = false;
    bool waiting = false;
    bool application_active = true;
    WindowKindRec* clicked = nullptr; // gets the mouse-up
    RgnHandle mouse_region = nullptr;
    std::vector<EventRecord> keys_after_stroke;
};

LoopState& loop()
{
    static LoopState state;
    return state;
}

bool is_mouse_moved(const EventRecord& event)
{
    return event.what == osEvt && (event.message >> 24 & 0xFF) == 0xFA;
}

EventRecord in_local_coordinates(WindowPtr window, EventRecord event)
{
    MacSetPort(window);
    GlobalToLocal(&event.where);
    return event;
}

} // namespace

void update_window(const EventRecord& event)
{
    const auto window = WindowPtr(event.message);
    BeginUpdate(window);
    MacSetPort(window);
    WindowKindRec* record = window_kind_rec(window);
    if (record && record->procs.update && !quit_was_agreed())
        record->procs.update(*record, event);
    EndUpdate(window);
}

void update_all_windows()
{
    EventRecord event = {};
    while (GetNextEvent(updateMask, &event))
        update_window(event);
}

void redraw_windows()
{
    MSG message;
    while (PeekMessage(&message, nullptr, WM_PAINT, WM_PAINT, PM_REMOVE))
        DispatchMessage(&message);
    while (const std::optional<EventRecord> update = ToolboxEventQueue::Instance().Next(updateMask, true))
        update_window(*update);
}

namespace
{

void activate_window(const EventRecord& event)
{
    WindowKindRec* record = window_kind_rec(WindowPtr(event.message));
    if (record && record->procs.activate)
        record->procs.activate(*record, event);
}

} // namespace

uint32_t idle_adjust_cursor(const EventRecord& event)
{
    WindowPtr window = nullptr;
    const int16_t part = MacFindWindow(event.where, &window);
    uint32_t sleep = std::min(quiet_sleep, document_idle_step());
    close_transient_popup_left_by(event.where);
    if (transient_popup())
        sleep = std::min(sleep, document_sleep);
    if (part != inContent && part != inGrow) {
        set_cursor(cursor_arrow);
        return sleep;
    }
    WindowKindRec* record = window_kind_rec(window);
    if (record && record->HasFlag(kDocumentWindowKind))
        sleep = std::min(sleep, document_sleep);
    if (record && record->procs.cursor)
        record->procs.cursor(*record, in_local_coordinates(window, event));
    return sleep;
}

namespace
{

// The mouse may move inside this region without waking the loop: everywhere outside the windows that set their
// cursor by the place in them.
void update_cursor_region(Point mouse)
{
    LoopState& state = loop();
    if (!state.mouse_region)
        state.mouse_region = NewRgn();
    RgnHandle taken = NewRgn();
    RgnHandle part = NewRgn();
    WindowPtr under_mouse = nullptr;
    MacFindWindow(mouse, &under_mouse);
    for (WindowKindRec* record = first_window_record(); record; record = next_window_record(*record)) {
        if (!record->window || !record->procs.cursor_region || EmptyRgn(record->window->strucRgn))
            continue;
        MacSetPort(record->window);
        Point local = mouse;
        GlobalToLocal(&local);
        const CursorRegion answer = record->procs.cursor_region(*record, local, record->window == under_mouse, part);
        if (answer == CursorRegion::None)
            continue;
        Point origin = {};
        LocalToGlobal(&origin);
        OffsetRgn(part, origin.h, origin.v);
        if (answer == CursorRegion::UseAlone) {
            CopyRgn(part, taken);
            break;
        }
        UnionRgn(taken, part, taken);
    }
    DiffRgn(GetGrayRgn(), taken, state.mouse_region);
    DisposeRgn(part);
    DisposeRgn(taken);
}

// Background work waits until the user has rested, or works in another program.
bool background_work_is_due(IdleState& idle)
{
    constexpr uint32_t rest = 150;
    if (!application_is_active() || TickCount() - idle.last_activity > rest)
        idle.background_work_armed = true;
    return idle.background_work_armed;
}

// Everything that happens while nothing happens.
void idle_pass(const EventRecord& event, IdleState* idle)
{
    if (quit_was_agreed())
        return;
    if (application_is_active()) {
        const uint32_t sleep = idle_adjust_cursor(event);
        if (idle)
            idle->sleep = std::min(idle->sleep, sleep);
        refresh_palettes_when_idle();
        sync_clipboard_from_system();
    }
    answer_other_programs();
    if (!is_document_busy()) {
        tell_picture_errors();
        tell_missing_recovery_copies();
        tell_damaged_contents();
    }
    open_dropped_files();
    publish_undo_state(); // steps may have been given up for memory
    if (!idle || is_document_busy())
        return;
    const bool has_worked =
        write_recovery_copy() || (background_work_is_due(*idle) && do_background_work(idle->last_activity));
    constexpr uint32_t short_wait = 6;
    if (has_worked)
        idle->sleep = 0;
    else if (recovery_copy_waits())
        idle->sleep = std::min(idle->sleep, short_wait);
}

// True: the wait ended too early.
bool handle_null_event(const EventRecord& event, IdleState* idle)
{
    if (idle) {
        idle->sleep = quiet_pass_sleep;
        if (is_script_playing()) {
            playback_idle_step();
            return false;
        }
        const uint32_t elapsed = TickCount() - idle->wait_start;
        if (idle->requested_sleep > elapsed) {
            idle->sleep = idle->requested_sleep - elapsed;
            return true;
        }
    }
    idle_pass(event, idle);
    return false;
}

void handle_mouse_moved(const EventRecord& event, IdleState* idle)
{
    if (idle)
        idle->sleep = quiet_pass_sleep;
    idle_pass(event, idle);
}

// While a script plays, the user can only stop it, and move palettes: it would go on with whatever else they chose.
void press_key_during_playback(const EventRecord& event)
{
    constexpr uint8_t escape = 27;
    const uint8_t character = event.message & 0xFF;
    if (character == escape || (character == '.' && event.modifiers & cmdKey))
        request_playback_stop();
    else
        SysBeep(1);
}

void click_during_playback(const EventRecord& event)
{
    WindowPtr window = nullptr;
    WindowKindRec* const record = MacFindWindow(event.where, &window) == inContent ? window_kind_rec(window) : nullptr;
    loop().clicked = record && record->HasFlag(kWorksDuringPlayback) ? record : nullptr;
    if (!loop().clicked)
        SysBeep(1);
    else if (record->procs.click)
        record->procs.click(*record, in_local_coordinates(window, event));
}

void press_key(const EventRecord& event)
{
    sync_clipboard_from_system(); // who pastes at once means what was copied just now
    if (is_script_playing())
        press_key_during_playback(event);
    else if (!palette_key_down(event) && !feature_enabled("Chromeless-Mode")) // its keys are there to type names
        document_key_down(event);
}

// Commands would cut off what the hand is still painting.
bool waits_for_stroke(const EventRecord& event)
{
    if ((event.what != keyDown && event.what != autoKey) || !stroke_goes_on())
        return false;
    if (event.what == keyDown)
        loop().keys_after_stroke.push_back(event);
    return true;
}

void press_keys_after_stroke()
{
    if (!loop().keys_after_stroke.empty() && !stroke_goes_on())
        for (const EventRecord& event : std::exchange(loop().keys_after_stroke, {}))
            press_key(event);
}

void note_activity(const EventRecord& event, IdleState& idle)
{
    idle.sleep = 0;
    idle.user_activity = event.what != nullEvent && !is_mouse_moved(event);
    if (idle.user_activity)
        reset_idle_timer();
}

} // namespace

void RunEventLoop()
{
    LoopState& state = loop();
    while (!quit_was_agreed()) {
        EventRecord event = {};
        if (is_script_playing())
            state.idle.sleep = 0;
        if (state.redraw_menu_bar) {
            state.redraw_menu_bar = false;
            MacDrawMenuBar();
        }
        if (state.idle.sleep > 0) {
            Point mouse;
            GetMouse(&mouse);
            LocalToGlobal(&mouse);
            update_cursor_region(mouse);
        }
        bool wait_again = false;
        do {
            state.idle.wait_start = TickCount();
            state.idle.requested_sleep = state.idle.sleep;
            state.waiting = true;
            accept_closing(true);
            Tools::ToolHolder::Instance().FreeRetiredTools();
            wait_again = false;
            run_event_within_memory([&] {
                WaitNextEvent(everyEvent, &event, state.idle.sleep, state.mouse_region);
                if (!quit_was_agreed())
                    wait_again = MainDispatcher::Instance().DispatchEvent(event, &state.idle);
            });
        } while (wait_again && !quit_was_agreed());
    }
}

void reset_idle_timer()
{
    loop().idle.background_work_armed = false;
    loop().idle.last_activity = TickCount();
}

MainDispatcher& MainDispatcher::Instance()
{
    static MainDispatcher dispatcher;
    return dispatcher;
}

bool MainDispatcher::DispatchEvent(const EventRecord& event, IdleState* idle)
{
    loop().waiting = false;
    accept_closing(false);
    if (idle)
        note_activity(event, *idle);
    press_keys_after_stroke();
    if (waits_for_stroke(event))
        return false;
    bool wait_again = false;
    switch (event.what) {
    case mouseDown:
        (is_script_playing() ? click_during_playback : dispatch_mouse_down)(event);
        break;
    case mouseUp:
        if (WindowKindRec* record = loop().clicked; record && record->procs.mouse_up)
            record->procs.mouse_up(*record, in_local_coordinates(record->window, event));
        break;
    case keyDown:
    case autoKey:
        press_key(event);
        break;
    case updateEvt:
        update_window(event);
        break;
    case activateEvt:
        activate_window(event);
        break;
    case osEvt:
        if (!is_mouse_moved(event))
            break;
        handle_mouse_moved(event, idle);
        break;
    default:
        wait_again = handle_null_event(event, idle);
    }
    return wait_again;
}

void dispatch_mouse_down(const EventRecord& event)
{
    WindowPtr window = nullptr;
    const int16_t part = MacFindWindow(event.where, &window);
    WindowKindRec* record = window_kind_rec(window);
    loop().clicked = nullptr;
    follow_pen_of_press(); // a tool that is chosen here is for the end that presses
    if (transient_popup() && window != transient_popup() && popup_option_on())
        close_transient_popup();
    if (part == inMenuBar) {
        if (is_document_busy())
            CommandScope::LetGo(); // a key opens the menu, which would take the release
        set_cursor(cursor_arrow);
        do_dynamic_menu_hit(MenuSelect(event.where), event.modifiers);
        return;
    }
    if (!record)
        return;
    switch (part) {
    case inContent:
        loop().clicked = record;
        if (record->procs.click)
            record->procs.click(*record, in_local_coordinates(window, event));
        break;
    case inDrag:
        if (record->procs.drag)
            record->procs.drag(*record, event);
        break;
    case inGrow:
        if (record->procs.grow)
            record->procs.grow(*record, event);
        break;
    case inGoAway:
        set_cursor(cursor_arrow);
        if (record->procs.close && TrackGoAway(window, event.where))
            record->procs.close(*record);
        break;
    case inZoomIn:
    case inZoomOut:
        set_cursor(cursor_arrow);
        if (record->procs.zoom && TrackBox(window, event.where, part))
            record->procs.zoom(*record, part == inZoomOut);
        break;
    default:
        break;
    }
}

void redraw_menu_bar_soon()
{
    loop().redraw_menu_bar = true;
}

void forget_clicked_window(const WindowKindRec& record)
{
    if (loop().clicked == &record)
        loop().clicked = nullptr;
}

void post_keys_after_stroke()
{
    if (!stroke_goes_on())
        for (const EventRecord& event : std::exchange(loop().keys_after_stroke, {}))
            ToolboxEventQueue::Instance().Post(event);
}

bool loop_is_waiting()
{
    return loop().waiting;
}

bool& application_is_active()
{
    return loop().application_active;
}
