#pragma once

#include <string>
#include <vector>

// Damaged files of the user, as they are called now: what was shipped, or a new file, took their places.
std::vector<std::wstring>& damaged_contents();

// The file stays, under another name, and is told with the others. False: it stands where it was.
bool set_damaged_aside(const std::wstring& path);
