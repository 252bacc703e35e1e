#pragma once

#include "nxcore/strings/wide_string.h"

#include <vector>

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

void redraw_all_documents();
