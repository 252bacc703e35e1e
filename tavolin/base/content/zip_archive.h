#pragma once

#include <filesystem>

// Everything below a folder in one file, as other programs pack it, too.
bool zip_pack_folder(const std::filesystem::path& folder, const std::filesystem::path& archive);

// Into a folder that exists. False when the archive is damaged, holds more than a workspace could need, or names places
// outside of the folder; what was written before stays.
bool zip_unpack_archive(const std::filesystem::path& archive, const std::filesystem::path& folder);
