#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/menus.h"
#include "platform/toolbox/regions.h"
#include "platform/windows/messages.h"
#include "tavolin/app/recovery/recovery.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/base/windows/window_kinds.h"
#include "tavolin/document/canvas.h"
#include "tavolin/effects/effect_preview.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/starting.h"
#include "tavolin/views/document_input.h"

#include <algorithm>
#include <exception>

namespace
{

constexpr int16_t beep = 1;
constexpr int16_t waiting_cursor = 154; // over what a dialog keeps from working

// Only the program's own menu works, without its first item.
void choose_from_modal_menu_bar(const EventRecord& event)
{
    constexpr int32_t program_menu = 1;
    set_cursor(cursor_arrow);
    const int32_t choice = MenuSelect(event.where);
    if (!choice)
        return;
    if (choice >> 16 == program_menu && (choice & 0xFFFF) != 1)
        do_dynamic_menu_hit(choice, event.modifiers);
    else
        SysBeep(beep);
}

void click_content(const EventRecord& event, WindowPtr window, DialogPtr dialog)
{
    if (window == dialog) {
        preview_track_drag(event);
        return;
    }
    const WindowKindRec* const record = window_kind_rec(window);
    if (record && record->HasFlag(kDocumentWindowKind))
        return;
    if (!record || record->HasFlag(kRestsDuringDialogs)) {
        SysBeep(beep);
        return;
    }
    dispatch_mouse_down(event);
    preview_invalidate();
}

void press_mouse(const EventRecord& event, DialogPtr dialog)
{
    WindowPtr window = nullptr;
    const int16_t part = MacFindWindow(event.where, &window);
    const WindowKindRec* const record = window_kind_rec(window);
    switch (part) {
    case inMenuBar:
        choose_from_modal_menu_bar(event);
        break;
    case inContent:
        click_content(event, window, dialog);
        break;
    case inDrag:
        if (window == dialog) {
            const Rect bounds = window_drag_bounds();
            DragWindow(dialog, event.where, &bounds);
        } else if (record) {
            dispatch_mouse_down(event);
        } else {
            SysBeep(beep);
        }
        break;
    case inGrow:
    case inZoomIn:
    case inZoomOut:
        if (record)
            dispatch_mouse_down(event);
        break;
    case inGoAway:
        SysBeep(beep);
        break;
    default:
        break;
    }
}

void update(const EventRecord& event, DialogPtr dialog, void (*updated)())
{
    const auto window = WindowPtr(event.message);
    if (window == dialog) {
        DialogPtr hit = nullptr;
        int16_t item = 0;
        DialogSelect(&event, &hit, &item);
        return;
    }
    update_window(event);
    if (updated && current_document() && window == current_document()->window)
        updated();
}

void adjust_cursor(const EventRecord& event, DialogPtr dialog)
{
    WindowPtr window = nullptr;
    MacFindWindow(event.where, &window);
    const WindowKindRec* const record = window_kind_rec(window);
    if (window == dialog)
        preview_set_cursor(event);
    else if (record && record->HasFlag(kDocumentWindowKind | kRestsDuringDialogs))
        set_cursor(waiting_cursor);
    else
        idle_adjust_cursor(event);
}

uint64_t newest_document_change()
{
    uint64_t newest = 0;
    for (const canvas* const document : open_documents())
        newest = std::max(newest, document->last_change);
    return newest;
}

struct Waiting {
    int depth = 0;
    uint64_t change_at_opening = 0;
    uintptr_t timer = 0;
};

Waiting& waiting()
{
    static Waiting state;
    return state;
}

// Not of documents that work is about to change, which has something to say in the middle.
void keep_documents_meanwhile(HWND, UINT, uintptr_t, uint32_t)
{
    if (start_up_in_progress() || open_documents().empty() || open_progress_dialogs() > 0 || is_document_busy())
        return;
    try {
        write_recovery_copy(waiting().change_at_opening);
    } catch (const std::exception&) {
        // The event loop meets it again, and can end the program in order.
    }
}

} // namespace

void follow_waiting(bool begins)
{
    constexpr UINT pause = 100; // milliseconds
    Waiting& state = waiting();
    if (begins && state.depth++ == 0) {
        state.change_at_opening = newest_document_change();
        state.timer = SetTimer(nullptr, 0, pause, keep_documents_meanwhile);
    } else if (!begins && --state.depth == 0) {
        KillTimer(nullptr, state.timer);
    }
}

void dialog_event_filter(const EventRecord& event, DialogPtr dialog, void (*updated)())
{
    if (popup_option_on())
        close_transient_popup();
    switch (event.what) {
    case mouseDown:
        press_mouse(event, dialog);
        break;
    case updateEvt:
        update(event, dialog, updated);
        break;
    case nullEvent:
    case osEvt:
        adjust_cursor(event, dialog);
        break;
    default:
        break;
    }
    if (FrontWindow() != dialog || !dialog->hilited)
        SelectWindow(dialog);
    MacSetPort(dialog);
}
