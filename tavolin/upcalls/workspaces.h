#pragma once

#include <optional>
#include <string>
#include <vector>

// Each workspace has brushes, papers, libraries and settings of its own.

std::vector<std::wstring> workspace_names(); // with the current one

// What is in use is stored, and what the other workspace has takes its place; documents stay open. A workspace that
// does not exist begins with everything as shipped. False: the current one stays.
bool switch_workspace(const std::wstring& name);

// As one file, to take elsewhere. A name that is taken gets a number.
bool export_workspace(const std::wstring& archive);
std::optional<std::wstring> import_workspace(const std::wstring& archive); // its name; nothing: after a message
void remove_unfinished_import();                                           // that of a program which was killed
bool open_workspace_archive(const std::wstring& path); // it becomes the current one; false: after a message
