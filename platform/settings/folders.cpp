#include "platform/settings/folders.h"

#include "platform/toolbox/text.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

std::string variable(const char* name)
{
    const char* value = std::getenv(name);
    return value ? value : "";
}

// A folder of the desktop's base directories; relative values are invalid there.
std::string base_folder(const char* name, const char* below_home)
{
    const std::string folder = variable(name);
    return folder.starts_with('/') ? folder : home_folder() + below_home;
}

// A line such as XDG_PICTURES_DIR="$HOME/Pictures" of the desktop's own file.
std::string desktop_folder(const std::string& name, const std::string& usual)
{
    std::ifstream file(base_folder("XDG_CONFIG_HOME", "/.config") + "/user-dirs.dirs");
    const std::string start = name + "=\"";
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(start))
            continue;
        std::string folder = line.substr(start.size(), line.rfind('"') - start.size());
        if (folder.starts_with("$HOME"))
            folder = home_folder() + folder.substr(5);
        if (folder.starts_with('/') && fs::path(folder).lexically_normal() != fs::path(home_folder() + "/"))
            return folder;
    }
    return home_folder() + "/" + usual;
}

std::string folder_path(FolderId folder)
{
    switch (folder) {
    case FolderId::documents:
        return desktop_folder("XDG_DOCUMENTS_DIR", "Documents");
    case FolderId::pictures:
        return desktop_folder("XDG_PICTURES_DIR", "Pictures");
    case FolderId::settings:
        return base_folder("XDG_CONFIG_HOME", "/.config");
    case FolderId::local_data:
        return base_folder("XDG_DATA_HOME", "/.local/share");
    case FolderId::common_data:
        return base_folder("XDG_DATA_HOME", "/.local/share") + "/tavolin/common";
    case FolderId::temporary:
        return variable("TMPDIR").starts_with('/') ? variable("TMPDIR") : "/tmp";
    case FolderId::trash:
        return base_folder("XDG_DATA_HOME", "/.local/share") + "/Trash/files";
    }
    return {};
}

} // namespace

std::string home_of_account()
{
    const passwd* const user = getpwuid(getuid());
    return user ? user->pw_dir : "";
}

std::string home_folder()
{
    std::string folder = variable("HOME");
    if (folder.empty())
        folder = home_of_account();
    return folder.empty() ? "/" : folder;
}

std::wstring user_folder(FolderId folder)
{
    std::string path = folder_path(folder);
    while (path.size() > 1 && path.back() == '/')
        path.pop_back();
    if (folder == FolderId::common_data)
        user_folder(FolderId::local_data); // in which it lies
    std::error_code error;
    fs::create_directories(path, error);
    if (folder == FolderId::local_data)
        mkdir((path + "/tavolin").c_str(), S_IRWXU); // recordings and unsaved pictures are nobody else's business
    return fs::is_directory(path, error) ? utf8_to_wide(path) : std::wstring();
}
