#pragma once

#include <string>
#include <vector>

// Damaged files of the user, as they are called now: what was shipped, or a new file, took their places.
std::vector<std::wstring>& damaged_contents();
