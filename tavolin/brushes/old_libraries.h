#pragma once

#include <optional>
#include <string>

// Brush libraries of older versions: one file with all brushes.

// Makes a library of the user's from the file, and answers its name; nothing after a message.
std::optional<std::string> import_legacy_brush_library(const std::wstring& path);

std::optional<std::string> ask_for_old_brush_library(); // and imports it; nothing after a message or Cancel

// The first brush of the library is the current one afterwards.
void import_library_command();                         // asks for the file
bool open_old_brush_library(const std::wstring& path); // false: after a message
