#pragma once

struct canvas;

// Tells that a document changed, or that it stands as its file does. A change also drops the small pictures of what
// is being worked on, and asks for a refresh of the palettes.
void mark_document_modified(canvas* document, bool modified);

// Raised by changes; the idle pass refreshes the palettes that show document state and clears it.
bool& pending_refresh_flag();
