#pragma once

#include "tavolin/base/files/file_types.h"

// Opens a file in a window of its own. False after a message.
bool open_document_by_path(const std::wstring& path);

// The same for files that come from outside the program, dropped on it or named when it starts: libraries open in their
// palettes, colours for mixing in the mixer.
bool open_outside_file(const std::wstring& path);

// Opening as commands do it: with the Open dialog when there is no path, and with all that follows the reading.
struct DocumentOpening : OpenRequest {
    DocumentOpening() { reading.convert_paths = true; }

    bool library_item = false; // read for its pictures: it may be open elsewhere
    bool add_recent = true;
    TNxStringUTF8 title;         // of the dialog; empty: "Open"
    TNxStringUTF8 window_bounds; // where the document's window stood; empty: at its usual place
};

// One use of a document that has no window yet. Null: cancelled, failed after a message, or the file was open already
// and has become the current document.
canvas* open_document_dialog(const DocumentOpening& request);

// The same, and a window for the document. Movies open, too. True when there is one.
bool open_and_show_document(const DocumentOpening& request);

// For editions with one document at a time. False: the user keeps one, which is the current one now.
bool close_other_documents(const canvas* kept);

// Only asks for a picture file; empty when the user cancels.
TNxStringUTF8 choose_document_file(const TNxStringUTF8& title = {});
