#include <filesystem>
#include <system_error>

#include "platform/colour/profiles.h"
#include "platform/settings/folders.h"
#include "platform/toolbox/paths.h"

namespace
{

constexpr const char* profile_folder = "Resources/11.2/Profiles/";

} // namespace

std::wstring GetColorDirectoryW()
{
    std::error_code error;
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe", error);
    return to_wide(program.parent_path() / profile_folder);
}

std::vector<std::wstring> GetColorDirectoriesW()
{
    std::vector<std::wstring> folders = {L"/usr/share/color/icc/", L"/usr/local/share/color/icc/"};
    if (const std::wstring own = user_folder(FolderId::local_data); !own.empty())
        for (const char* const folder : {"color/icc/", "icc/"})
            folders.push_back(to_wide(to_path(own) / folder));
    folders.push_back(GetColorDirectoryW());
    return folders;
}

std::wstring GetICMProfileW()
{
    return GetColorDirectoryW() + L"sRGB.icc";
}
