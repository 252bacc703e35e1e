#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <string>

// Tells the user a text of the category "Error Messages" about a file.
void tell_file_problem(const std::wstring& key, const TNxStringUTF8& path);

// The same as a question. No is the default, and the answer where nobody can be asked.
bool ask_about_file(const std::wstring& key, const TNxStringUTF8& path);

// The first and the last part of a long text, with "..." between them.
TNxStringUTF8 shorten_middle(const TNxStringUTF8& text, uint32_t length);
