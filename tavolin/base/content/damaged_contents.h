#pragma once

#include <string>
#include <vector>

// Damaged files of the user, as they are called now: what was shipped, or a new file, took their places.
std::vector<std::wstring>& damaged_contents();

// The file stays, under another name, and is told with the others. False: it stands where it was.
bool set_damaged_aside(const std::wstring& path);

// The same for a file whose readable part is written over it later.
void keep_damaged_content(const std::string& path);

// Libraries that the painter chose and that cannot be opened again, as on a drive that is not there.
std::vector<std::wstring>& missing_libraries();

void tell_damaged_contents(); // these and those that were found since the last call
