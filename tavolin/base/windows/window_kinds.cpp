#include "tavolin/base/windows/window_kinds.h"

#include "platform/toolbox/dialogs.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/windows/monitor_manager.h"
#include "tavolin/upcalls/event_loop.h"

namespace
{

constexpr uint32_t all_kinds_flags = 2;

WindowKindRec& list_head()
{
    static WindowKindRec& head = *[] {
        auto* made = new WindowKindRec; // outlives every window
        made->next = made->prev = made;
        return made;
    }();
    return head;
}

void link_after(WindowKindRec& place, WindowKindRec& record)
{
    record.prev = &place;
    record.next = place.next;
    place.next->prev = &record;
    place.next = &record;
}

void unlink(WindowKindRec& record)
{
    if (!record.next)
        return;
    record.prev->next = record.next;
    record.next->prev = record.prev;
    record.next = record.prev = nullptr;
}

void arrow_cursor(WindowKindRec&, const EventRecord&)
{
    set_cursor(cursor_arrow);
}

void drag_window(WindowKindRec& record, const EventRecord& event)
{
    set_cursor(cursor_arrow);
    const Rect bounds = window_drag_bounds();
    DragWindow(record.window, event.where, &bounds);
    move_record_to_front(record);
}

void hide_palette(WindowKindRec& record)
{
    if (record.window->visible)
        ShowHide(record.window, false);
    record.shown = false;
    record.remembered_visible = false;
}

void set_palette_visible(WindowKindRec& record, bool visible)
{
    ShowHide(record.window, visible);
}

bool toggle_palette(WindowKindRec& record)
{
    if (record.window->visible) {
        record.procs.close(record);
        return true;
    }
    BringToFront(record.window);
    move_record_to_front(record);
    MacShowWindow(record.window);
    record.remembered_visible = record.shown = true;
    return true;
}

void draw_dialog(WindowKindRec& record, const EventRecord&)
{
    DrawDialog(record.window);
}

} // namespace

WindowKindRec::~WindowKindRec()
{
    if (next && next != this)
        detach_window(*this);
}

void install_window_kind_procs(WindowKindRec& record, uint32_t kind)
{
    record.flags = 0;
    record.procs = {};
    switch (kind) {
    case kPlainProgramWindow:
    case kPalette:
    case kDocumentWindowKind:
    case kDialogPalette:
    case kOwnedWindow:
    case kColourSetPalette:
    case kMoviePalette:
    case kClassicPalette:
        break;
    default:
        return;
    }
    const bool dialog_like = kind == kDialogPalette || kind == kColourSetPalette || kind == kMoviePalette;
    const bool palette = kind == kPalette || kind == kClassicPalette || dialog_like;
    record.flags = 1 | all_kinds_flags | kind | (palette ? uint32_t(kPalette) : 0) |
                   (dialog_like || kind == kClassicPalette ? uint32_t(kDialogPalette) : 0);
    if (kind == kDocumentWindowKind) {
        record.flags = 1 | kind;
        return;
    }
    record.procs.cursor = arrow_cursor;
    record.procs.drag = drag_window;
    if (dialog_like)
        record.procs.update = draw_dialog;
    if (palette) {
        record.procs.close = hide_palette;
        record.procs.set_visible = set_palette_visible;
        record.procs.show = toggle_palette;
    }
}

void attach_window(WindowKindRec& record, WindowPtr window)
{
    record.window = window;
    record.shown = false;
    record.menu_item = 0;
    record.remembered_visible = false;
    record.owner_id = GetRefConId(window);
    SetWRefCon(window, Ref(&record));
    if (record.HasFlag(kDocumentWindowKind))
        move_record_to_front(record);
    else
        link_after(*list_head().prev, record);
}

void detach_window(WindowKindRec& record)
{
    forget_clicked_window(record);
    unlink(record);
}

void move_record_to_front(WindowKindRec& record)
{
    unlink(record);
    WindowKindRec* place = list_head().next;
    while (record.HasFlag(kDocumentWindowKind) && place != &list_head() && !place->HasFlag(kDocumentWindowKind))
        place = place->next;
    link_after(*place->prev, record);
}

WindowKindRec* window_kind_rec(WindowPtr window)
{
    if (!window || window->windowKind < 0)
        return nullptr;
    const Ref constant = GetWRefCon(window);
    for (WindowKindRec* record = first_window_record(); record; record = next_window_record(*record))
        if (Ref(record) == constant && record->window == window)
            return record;
    return nullptr;
}

WindowKindRec* first_window_record()
{
    return next_window_record(list_head());
}

WindowKindRec* next_window_record(WindowKindRec& record)
{
    return record.next == &list_head() ? nullptr : record.next;
}

WindowPtr rearmost_front_palette()
{
    WindowPtr found = nullptr;
    for (WindowPtr window = FrontWindow(); window; window = window->next)
        if (const WindowKindRec* record = window_kind_rec(window); record && record->HasFlag(kPalette))
            found = window;
    return found;
}

Rect window_drag_bounds()
{
    Rect bounds = MonitorManager::Instance().DesktopBounds();
    MacInsetRect(&bounds, 4, 4);
    return bounds;
}
