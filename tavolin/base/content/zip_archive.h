#pragma once

#include <filesystem>

// Everything below a folder in one file, as other programs pack it, too.
bool zip_pack_folder(const std::filesystem::path& folder, const std::filesystem::path& archive);

// Into a folder that exists. An archive that names places outside of it counts as damaged. What was written before
// stays.
enum class Unpacking { Done, Damaged, NoRoom };
Unpacking zip_unpack_archive(const std::filesystem::path& archive, const std::filesystem::path& folder);
