#pragma once

#include <cstdint>
#include <string>

// The open library of looks: a resource file; -1 when none is open.
int16_t look_library_refnum();
std::wstring look_library_path();
