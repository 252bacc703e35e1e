#pragma once

#include "nxcore/strings/wide_string.h"

#include <string>

// Tells the user a text of the category "Error Messages" about a file.
void tell_file_problem(const std::wstring& key, const TNxStringUTF8& path);
