#pragma once

struct canvas;

// Shows a document in a window of its own and makes it current.
bool open_document_window(canvas* document);

// Asks about unsaved changes; false when the user cancels.
bool close_document(canvas* document);
bool close_all_documents();
