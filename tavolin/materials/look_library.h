#pragma once

#include <cstdint>
#include <string>

// The open library of looks: a resource file; -1 when none is open.
int16_t look_library_refnum();
const std::wstring& look_library_path();
bool open_look_library(const std::wstring& path); // false, and the present one stays
bool use_look_library(const std::wstring& path);  // the same, and from the next start on, too
