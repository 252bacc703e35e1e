#pragma once

#include <string>

// Opens a file in a window of its own. False after a message.
bool open_document_by_path(const std::wstring& path);
