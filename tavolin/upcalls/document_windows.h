#pragma once

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/types.h"

#include <cstdint>
#include <vector>

struct DocumentOpening; // base/files/file_types.h
struct canvas;

// Documents in their windows. One of them is current: it takes commands and paint.

// Shows a document in a window of its own and makes it current. False: it has none, and is released. `bounds` is the
// place that GetWindowBoundsText told when it was last open; a pad of the brush creator stays hidden.
bool open_document_window(canvas* document, bool pad = false, const TNxStringUTF8* bounds = nullptr);

// Asks about unsaved changes; false when the user cancels, or a tool or command refuses.
bool close_document(canvas* document, bool ask_save = true);
bool close_front_document(bool ask_save = true);
bool close_all_documents(bool ask_save = true);

// With windows, in the order of their opening.
const std::vector<canvas*>& open_documents();

// Null: none. The current tool may refuse.
void set_current_picture(canvas* document);
void select_next_document(bool backwards);

canvas* document_at_point(Point screen_point); // null: none lies there
const Rect* current_document_place();          // on the screen; null without one

int scroll_bar_width(); // rulers are as wide

void document_was_saved(canvas& document); // tells the title, the menus and the recent documents
bool revert_to_saved();

void redraw_all_documents();
void refresh_all_document_windows(); // also for other colours of the screen, or other colour settings

// --- Opening

// One use of a document that has no window yet. Null: cancelled, failed after a message, or the file was open already
// and has become the current document.
canvas* open_document_dialog(const DocumentOpening& request);

// The same, and a window for the document. Movies open, too. True when there is one.
bool open_and_show_document(const DocumentOpening& request);

// Only asks for a picture file; empty when the user cancels.
TNxStringUTF8 choose_document_file(const TNxStringUTF8& title = {});

// --- The screen

// Hides what stands around the pictures, or shows it again.
bool full_screen_is_active();
void toggle_screen_mode();

// --- New documents
enum class DocumentKind : int16_t { Ordinary = 0, BrushCreatorPad = 1, StrokeDesignerPad = 2 };

struct NewDocument {
    int width = 0; // pixels
    int height = 0;
    double resolution = 72;
    int16_t width_unit = 1;
    int16_t height_unit = 1;
    int16_t resolution_unit = 1;
    uint32_t paper_colour = 0xFFFFFF; // 0x00RRGGBB
    DocumentKind kind = DocumentKind::Ordinary;
    TNxStringUTF8 name; // empty: a numbered one
};

// False after a message.
bool open_new_document(const NewDocument& wanted);
canvas* create_document_picture(const NewDocument& wanted, const TNxStringUTF8& path); // without a window; may be null
TNxStringUTF8 make_default_document_name();
