#pragma once

#include <filesystem>

// Moves a file, link or folder to the desktop's trash, from where the user can restore it. The path is absolute.
bool move_to_trash(const std::filesystem::path& path);
