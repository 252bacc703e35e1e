#pragma once

#include "tavolin/base/files/file_types.h"
#include "tavolin/upcalls/document_windows.h"

// Opens a file in a window of its own. False after a message.
bool open_document_by_path(const std::wstring& path);

// The same for files that come from outside the program, dropped on it or named when it starts: libraries open in their
// palettes, colours for mixing in the mixer.
bool open_outside_file(const std::wstring& path);

// For editions with one document at a time. False: the user keeps one, which is the current one now.
bool close_other_documents(const canvas* kept);
