#pragma once

#include <string>

// A file of the user that cannot be read whole is kept beside the new one that takes its place: as FILE.damaged, the
// next as "FILE.damaged 2", and so on.

// Leaves its name to the new file. The answer is the other name; empty: it stands where it was.
std::string set_damaged_file_aside(const std::string& path);

// Has both names until the new file takes its place, which may fail.
std::string keep_damaged_file(const std::string& path);
