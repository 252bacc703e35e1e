#pragma once

#include "tavolin/base/files/file_types.h"

#include <string>

struct canvas;

// Saving as commands do it. A document that has no file yet, or cannot be saved to it, asks for another name. True when
// it was saved; the caller marks it as unmodified. A movie keeps its current frame.
bool save_document(canvas* document, bool ask_for_name = false, bool keep_alpha = true, bool ask = true);

// Saves what is about to close. Where the type leaves something out, it asks for a name with the program's own type;
// false also when the user keeps to such a type: what it leaves out is in the open document only.
bool save_closing_document(canvas& document);

// Asks for a name, a folder and a type. What fails or is cancelled leaves the document with those that it had.
bool save_document_as(canvas* document);

// Asks for name, folder and type under a title of its own, and gives them to the document. False: cancelled.
bool choose_document_form(canvas& document, const std::wstring& title);

// Whether the old file stays under another name; a preference.
bool backup_on_save();
void set_backup_on_save(bool wanted);
