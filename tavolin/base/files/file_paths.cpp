#include "tavolin/base/files/file_paths.h"

#include "platform/settings/folders.h"
#include "tavolin/base/content/contents_manager.h"

#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>
#include <vector>

namespace
{

namespace fs = std::filesystem;

// The files and folders that were handed out, which end with it.
struct TemporaryFiles {
    ~TemporaryFiles()
    {
        std::error_code error;
        for (const std::string& path : paths)
            fs::remove_all(path, error);
    }

    std::vector<std::string> paths;
};

TemporaryFiles& handed_out()
{
    static TemporaryFiles files;
    return files;
}

std::string temporary_pattern()
{
    return w_to_utf8(user_folder(FolderId::temporary)) + "/tavolin.XXXXXX";
}

TNxStringUTF8 with_separator_for_folder(const std::wstring& path)
{
    std::error_code error;
    const bool is_folder = !path.empty() && path.back() != L'/' && fs::is_directory(w_to_utf8(path), error);
    return is_folder ? path + L'/' : path;
}

} // namespace

bool file_path_exists(const TNxStringUTF8& path)
{
    std::error_code error;
    return path.Length() > 0 && fs::exists(path.GetUTF8(), error);
}

bool path_is_read_only(const TNxStringUTF8& path)
{
    return access(path.GetUTF8(), W_OK) != 0;
}

bool delete_file_at_path(const TNxStringUTF8& path)
{
    return unlink(path.GetUTF8()) == 0;
}

TNxStringUTF8 make_new_document_path(const TNxStringUTF8& name)
{
    return GetContentsManager().GetFolderPath(FolderKind::Documents) + name.GetWide();
}

TNxStringUTF8 make_temp_file_path()
{
    TemporaryFiles& files = handed_out();
    std::string path = temporary_pattern();
    const int file = mkostemp(path.data(), O_CLOEXEC);
    if (file < 0)
        return {};
    close(file);
    files.paths.push_back(path);
    return path;
}

TNxStringUTF8 make_temp_folder_path()
{
    TemporaryFiles& files = handed_out();
    std::string path = temporary_pattern();
    if (!mkdtemp(path.data()))
        return {};
    files.paths.push_back(path);
    return path + '/';
}

TNxStringUTF8 fsref_to_path(const FSRef& file)
{
    std::wstring path;
    return FSRefMakePath(file, &path) == 0 ? with_separator_for_folder(path) : TNxStringUTF8();
}

TNxStringUTF8 fsspec_to_path(const FSSpec& file)
{
    return dir_and_name_to_path(file.vRefNum, file.parID, file.name);
}

TNxStringUTF8 dir_and_name_to_path(int16_t volume, int32_t folder, ConstPascal name)
{
    std::error_code error;
    if (!fs::is_directory(w_to_utf8(numbered_path(volume, folder, nullptr)), error))
        return {};
    return with_separator_for_folder(numbered_path(volume, folder, name));
}

FSSpec path_to_fsspec(const TNxStringUTF8& path)
{
    FSRef file = {};
    FSSpec spec = {};
    if (FSPathMakeRef(path, &file, nullptr) != 0 || FSGetCatalogInfo(file, 0, nullptr, nullptr, &spec, nullptr) != 0)
        return {};
    return spec;
}
