#pragma once

#include <filesystem>
#include <functional>

// Everything below a folder in one file, as other programs pack it, too. For each of its files, `packed` may name
// another one that takes its place there; an empty path leaves it out.
using PackedFile = std::function<std::filesystem::path(const std::filesystem::path& file)>;
bool zip_pack_folder(const std::filesystem::path& folder, const std::filesystem::path& archive,
                     const PackedFile& packed = std::identity());

// Into a folder that exists. An archive that names places outside of it counts as damaged. What was written before
// stays.
enum class Unpacking { Done, Damaged, NoRoom };
Unpacking zip_unpack_archive(const std::filesystem::path& archive, const std::filesystem::path& folder);
