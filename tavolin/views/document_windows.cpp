#include "tavolin/upcalls/document_windows.h"

#include "platform/toolbox/text.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/input.h"
#include "platform/windows/window.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/base/windows/window_kinds.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/thumbnails.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/interface/typing_field.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/palettes/property_bar.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/touch/tactiva.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/carried_objects.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/views/brush_creator_pad.h"
#include "tavolin/views/closing_question.h"
#include "tavolin/views/current_document.h"
#include "tavolin/views/document_window.h"
#include "tavolin/views/edit_area.h"
#include "tavolin/views/navigator.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/view_zoom.h"
#include "tavolin/views/window_placing.h"

#include <algorithm>
#include <memory>

namespace
{

constexpr int least_saved_side = 50;
constexpr uint16_t close_opcode = 57;

struct OpenDocuments {
    std::vector<canvas*> documents;                      // the painter's
    std::vector<std::unique_ptr<DbryDocWindow>> windows; // of all, scratch paper too
    bool full_screen = false;
    bool frame_was_maximized = false; // before
};

OpenDocuments& all_open()
{
    static OpenDocuments& open = *new OpenDocuments; // documents outlast other statics
    return open;
}

void finish_what_goes_on()
{
    close_typing_field(true); // what was typed is meant for the document that is still current
    CommandScope::LetGo();
    give_back_property_section(); // a key that is held lent it, and may be released where no document hears it
}

Rect first_bounds(canvas& document, const TNxStringUTF8* saved)
{
    const Rect bounds = saved ? document.SetWindowBoundsFromText(*saved) : Rect{};
    const bool usable = rect_width(bounds) >= least_saved_side && rect_height(bounds) >= least_saved_side;
    return usable ? bounds : default_document_window_bounds(document);
}

// In front of the other documents, behind the palettes.
WindowRecord* new_document_window(const Rect& bounds)
{
    constexpr uint8_t no_title[1] = {0};
    return NewCWindow(nullptr, &bounds, no_title, false, kDocumentWindow, rearmost_front_palette(), true, 0);
}

canvas* document_in(const std::unique_ptr<DbryDocWindow>& window)
{
    return window->GetEditArea().GetPicture();
}

auto window_of(const canvas* document)
{
    return std::ranges::find(all_open().windows, document, document_in);
}

// Scratch paper stays open behind the documents, without its room.
void leave_pad(DbryEditArea* before)
{
    if (BLEventHandler* const handler = before ? before->GetPadHandler() : nullptr)
        handler->Show(false, false);
}

// The one that lies below its window, else any other.
canvas* document_below(const canvas& closing)
{
    for (const WindowRecord* window = closing.window->next; window; window = window->next)
        if (const DbryEditArea* const area = find_edit_area_for_window(window))
            return area->GetPicture();
    const std::vector<canvas*>& documents = open_documents();
    const auto other = std::ranges::find_if(documents, [&](const canvas* document) { return document != &closing; });
    return other == documents.end() ? nullptr : *other;
}

void end_document(canvas* document)
{
    OpenDocuments& open = all_open();
    const auto at = window_of(document);
    const std::unique_ptr<DbryDocWindow> window = std::move(*at);
    open.windows.erase(at);
    std::erase(open.documents, document);
}

void make_current(canvas* document); // tools, windows and scripts follow

} // namespace

void show_document_window(DbryDocWindow& window)
{
    window.FollowScreenMode();
    const bool fills = documents_fill_the_room() || all_open().full_screen;
    ShowWindow(window.GetWindow()->native, fills ? SW_SHOWMAXIMIZED : SW_SHOW);
    SetFocus(window.GetWindow()->native); // keys work before the first press
    window.FitToWindow();
    zoom_view_to_fit(window.GetEditArea(), false);
}

const std::vector<canvas*>& open_documents()
{
    return all_open().documents;
}

canvas* open_brush_creator_pad()
{
    const auto pad = std::ranges::find_if(all_open().windows,
                                          [](const auto& window) { return window->GetEditArea().IsBrushCreatorPad(); });
    return pad == all_open().windows.end() ? nullptr : document_in(*pad);
}

bool open_document_window(canvas* document, bool pad, const TNxStringUTF8* saved_bounds)
{
    OwnedCruiser<canvas> opened(document);
    if (!opened)
        return false;
    finish_what_goes_on();
    const AgreedCommand agreed;
    if (!agreed) // the painter goes on with what the tool has begun
        return false;
    Tools::current_tool().DocumentSwitched();
    WindowRecord* const native = new_document_window(first_bounds(*document, saved_bounds));
    if (!native)
        return false;
    OpenDocuments& open = all_open();
    open.documents.reserve(open.documents.size() + 1);
    open.windows.push_back(std::make_unique<DbryDocWindow>(native, *document, pad));
    if (!pad)
        open.documents.push_back(document);
    opened.release();
    DbryDocWindow& window = *open.windows.back();
    show_within_memory([document] { // what readers did to build the document is no change of the painter's
        mark_document_modified(document, false);
        if (colours_of(*document).WasChangedOnOpen())
            note_document_changed(*document);
    });
    show_within_memory([&] {
        record_picture_name(); // of the one before
        make_current(document);
    });
    show_within_memory([&] {
        if (!pad)
            show_document_window(window);
        window.UpdateTitle();
    });
    return true;
}

namespace
{

void make_current(canvas* document)
{
    if (document == current_document())
        return;
    finish_what_goes_on();
    const AgreedCommand agreed;
    if (!agreed)
        return;
    close_navigator();
    invalidate_brush_ghost(); // its window may be drawn anew before it is current again
    Tools::current_tool().DocumentSwitched();
    DbryEditArea* const before = get_current_edit_area();
    install_current_picture(document);
    leave_pad(before);
    if (!document)
        return;
    if (BLEventHandler* const handler = get_current_edit_area()->GetPadHandler())
        handler->Show(true, true);
    BringWindowToTop(document->window->native);
    record_change_of_document(*document);
    document->UpdateWindowTitle();
}

// One that was open already.
void come_to(canvas* document)
{
    if (document && document != current_document())
        carry_document(*document);
    make_current(document);
}

} // namespace

void set_current_picture(canvas* document)
{
    if (document != current_document())
        record_picture_name(); // scripts come back to it by this name
    come_to(document);
}

void select_next_document(bool backwards)
{
    const std::vector<canvas*>& documents = open_documents();
    const auto here = std::ranges::find(documents, current_document());
    if (here == documents.end())
        return;
    const size_t step = backwards ? documents.size() - 1 : 1;
    set_current_picture(documents[(size_t(here - documents.begin()) + step) % documents.size()]);
}

bool close_document(canvas* document, bool ask_save)
{
    if (window_of(document) == all_open().windows.end())
        return true;
    finish_what_goes_on();
    const AgreedCommand agreed;
    if (!agreed || (ask_save && !confirm_close_document(*document)))
        return false;
    const bool was_current = document == current_document(), is_pad = document == open_brush_creator_pad();
    if (!was_current && !is_pad)
        record_change_of_document(*document);
    remember_closed_document(*document);
    if (!is_pad)
        record_script_opcode(close_opcode); // it closes the document that is current when it is played
    if (was_current)
        come_to(document_below(*document));
    else if (current_document())
        record_change_of_document(*current_document());
    end_document(document);
    if (Drafton::is_sketchbook_page(document))
        Drafton::get_sketchbook().PageClosed(*document);
    reset_stroke_capture(document);
    const bool was_cloned = clone_points().clone_source == document;
    release_cruiser(document);
    if (was_cloned && get_current_pattern())
        make_clone_source(*get_current_pattern());
    rebuild_window_menu();
    update_last_effect_items();
    if (touch_mode_is_on())
        get_tactiva().DocumentClosed();
    return true;
}

bool close_front_document(bool ask_save)
{
    return current_document() && close_document(current_document(), ask_save);
}

bool close_all_documents(bool ask_save)
{
    while (!all_open().windows.empty()) {
        canvas* const next = current_document() ? current_document() : document_in(all_open().windows.back());
        if (!close_document(next, ask_save))
            return false;
    }
    return true;
}

void redraw_all_documents()
{
    for (const auto& window : all_open().windows)
        document_in(window)->UpdateView();
}

void refresh_all_document_windows()
{
    for (const auto& window : all_open().windows) {
        colours_of(*document_in(window)).RebuildTransform();
        remake_thumbnails(*document_in(window));
    }
    redraw_all_documents();
}

bool full_screen_is_active()
{
    return all_open().full_screen;
}

// The program fills the display meanwhile.
void toggle_screen_mode()
{
    OpenDocuments& open = all_open();
    const HWND frame = program_windows().main;
    open.full_screen = !open.full_screen;
    if (open.full_screen)
        open.frame_was_maximized = IsZoomed(frame);
    const int how = open.full_screen ? SW_SHOWMAXIMIZED : SW_RESTORE;
    if (!open.frame_was_maximized)
        ShowWindow(frame, how);
    if (const canvas* const front = current_document(); front && !documents_fill_the_room())
        ShowWindow(front->window->native, how);
    for (const auto& window : open.windows)
        window->FollowScreenMode();
}
