#include "platform/toolbox/files.h"

#include "platform/settings/folders.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>
#include <unordered_map>
#include <vector>

namespace fs = std::filesystem;

namespace
{

constexpr int32_t kRootFolder = 2;

// One row for each path that was ever numbered. Row n is volume -1 - n and folder n + 2; row 0 is
// the root of all files.
class PathTable
{
public:
    int32_t Row(const std::string& path)
    {
        const auto [found, is_new] = m_rows.emplace(path, int32_t(m_paths.size()));
        if (is_new)
            m_paths.push_back(path);
        return found->second;
    }

    const std::string* Path(int32_t row) const
    {
        return row >= 0 && size_t(row) < m_paths.size() ? &m_paths[size_t(row)] : nullptr;
    }

private:
    std::vector<std::string> m_paths = {"/"};
    std::unordered_map<std::string, int32_t> m_rows = {{"/", 0}};
};

PathTable& path_table()
{
    static PathTable s_table;
    return s_table;
}

std::string& default_folder()
{
    static std::string s_folder = fs::current_path().string();
    return s_folder;
}

std::string without_final_slash(std::string path)
{
    while (path.size() > 1 && path.back() == '/')
        path.pop_back();
    return path;
}

int16_t volume_number(int32_t row)
{
    return int16_t(std::max(-1 - row, -32768));
}

std::string folder_path(int16_t volume, int32_t folder)
{
    const std::string* path = nullptr;
    if (folder > kRootFolder)
        path = path_table().Path(folder - kRootFolder);
    else if (folder == kRootFolder || volume < 0)
        path = path_table().Path(folder == kRootFolder ? 0 : -1 - volume);
    else
        path = &default_folder();
    return path ? *path : std::string();
}

std::string join(const std::string& folder, const std::string& name)
{
    if (name.empty() || folder.empty())
        return folder;
    if (name.front() == '/')
        return without_final_slash(name);
    return without_final_slash(folder == "/" ? "/" + name : folder + "/" + name);
}

std::string full_path(int16_t volume, int32_t folder, ConstPascal name)
{
    return join(folder_path(volume, folder), wide_to_utf8(pascal_to_wide(name)));
}

bool exists(const std::string& path)
{
    return !path.empty() && access(path.c_str(), F_OK) == 0;
}

bool is_folder(const std::string& path)
{
    std::error_code error;
    return fs::is_directory(path, error);
}

Err make_ref(const std::string& path, FSRef* file)
{
    if (path.size() >= sizeof file->path)
        return kBadFileName;
    if (!exists(path))
        return kFileNotFound;
    *file = {};
    path.copy(file->path, sizeof file->path - 1);
    return 0;
}

std::string ref_path(const FSRef& file)
{
    return without_final_slash({file.path, strnlen(file.path, sizeof file.path)});
}

Err delete_path(const std::string& path)
{
    if (!exists(path))
        return kFileNotFound;
    std::error_code error;
    return fs::remove(path, error) ? 0 : Err(kFileBusy);
}

Err system_error()
{
    switch (errno) {
    case ENOENT:
    case ENOTDIR:
        return kFileNotFound;
    case EMFILE:
    case ENFILE:
        return kTooManyFilesOpen;
    case EACCES:
    case EPERM:
    case EROFS:
        return kFileAccessRefused;
    default:
        return kFileIOFailed;
    }
}

FolderId folder_of_kind(OSType kind)
{
    switch (kind) {
    case 'pdoc':
        return FolderId::pictures;
    case 'temp':
        return FolderId::temporary;
    default:
        return FolderId::documents;
    }
}

} // namespace

void number_folder(const std::wstring& path, int16_t* volume, int32_t* folder)
{
    const int32_t row = path_table().Row(without_final_slash(wide_to_utf8(path)));
    *volume = volume_number(row);
    *folder = row + kRootFolder;
}

std::wstring numbered_path(int16_t volume, int32_t folder, ConstPascal name_or_null)
{
    return utf8_to_wide(full_path(volume, folder, name_or_null));
}

Err FSPathMakeRef(const std::wstring& path, FSRef* file, bool* folder)
{
    const std::string narrow = wide_to_utf8(path);
    if (!narrow.empty() && narrow.back() == '/' && exists(without_final_slash(narrow)) && !is_folder(narrow))
        return kFileNotFound;
    const Err error = make_ref(without_final_slash(narrow), file);
    if (error == 0 && folder)
        *folder = is_folder(narrow);
    return error;
}

Err FSRefMakePath(const FSRef& file, std::wstring* path)
{
    const std::string narrow = ref_path(file);
    if (narrow.empty())
        return kFileNotFound;
    *path = utf8_to_wide(narrow);
    return exists(narrow) ? 0 : Err(kFileNotFound);
}

Err FSpMakeFSRef(const FSSpec& spec, FSRef* file)
{
    return make_ref(full_path(spec.vRefNum, spec.parID, spec.name), file);
}

Err PBMakeFSRefSync(int16_t volume, int32_t folder, ConstPascal name_or_null, FSRef* file)
{
    return make_ref(full_path(volume, folder, name_or_null), file);
}

Err FSGetCatalogInfo(const FSRef& file, uint32_t which, CatalogInfo* info, std::wstring* name, FSSpec* spec,
                     FSRef* parent)
{
    const std::string path = ref_path(file);
    if (!exists(path))
        return kFileNotFound;
    const std::string above = path == "/" ? "/" : without_final_slash(path.substr(0, path.rfind('/') + 1));
    const std::wstring own_name = utf8_to_wide(path.substr(path.rfind('/') + 1));
    if (info) {
        if (which & kCatalogFlags)
            info->flags = is_folder(path) ? uint16_t(kCatalogIsFolder) : 0;
        if (which & kCatalogVolume)
            info->volume = volume_number(0);
        if (which & kCatalogNode)
            info->node = path_table().Row(path) + kRootFolder;
    }
    if (name)
        *name = own_name;
    if (spec) {
        spec->vRefNum = volume_number(0);
        spec->parID = path_table().Row(above) + kRootFolder;
        wide_to_pascal(own_name, spec->name);
    }
    return parent ? make_ref(above, parent) : 0;
}

Err FSMakeFSSpec(int16_t volume, int32_t folder, ConstPascal name, FSSpec* spec)
{
    *spec = {};
    const std::string path = full_path(volume, folder, name);
    if (path.empty())
        return kVolumeNotFound;
    const size_t slash = path.rfind('/');
    const std::string above = without_final_slash(path.substr(0, slash + 1));
    const bool names_folder = !name || name[0] == 0;
    spec->vRefNum = volume_number(0);
    spec->parID = path_table().Row(names_folder ? path : above) + kRootFolder;
    if (!names_folder)
        wide_to_pascal(utf8_to_wide(path.substr(slash + 1)), spec->name);
    if (exists(path))
        return 0;
    return is_folder(above) ? kFileNotFound : kFolderNotFound;
}

Err FSDeleteObject(const FSRef& file)
{
    return delete_path(ref_path(file));
}

Err HDelete(int16_t volume, int32_t folder, ConstPascal name)
{
    return delete_path(full_path(volume, folder, name));
}

Err FSFindFolder(int16_t, OSType kind, bool, FSRef* folder)
{
    const std::wstring path = user_folder(folder_of_kind(kind));
    return path.empty() ? Err(kFolderNotFound) : make_ref(wide_to_utf8(path), folder);
}

Err FindFolder(int16_t, OSType kind, bool, int16_t* volume, int32_t* folder)
{
    const std::wstring path = user_folder(folder_of_kind(kind));
    if (path.empty())
        return kFolderNotFound;
    number_folder(path, volume, folder);
    return 0;
}

Err PBHOpenSync(int16_t volume, int32_t folder, ConstPascal name, int8_t permission, int16_t* file)
{
    const std::string path = full_path(volume, folder, name);
    if (is_folder(path))
        return kFileNotFound;
    const int descriptor = open(path.c_str(), (permission == 1 ? O_RDONLY : O_RDWR) | O_CLOEXEC);
    if (descriptor < 0)
        return system_error();
    if (descriptor > INT16_MAX) {
        close(descriptor);
        return kTooManyFilesOpen;
    }
    *file = int16_t(descriptor);
    return 0;
}

Err PBCloseSync(int16_t file)
{
    return file > STDERR_FILENO && close(file) == 0 ? 0 : Err(kBadFileNumber);
}

Err PBHGetVInfoSync(int16_t volume, PascalBuffer name)
{
    const std::string path = folder_path(volume, 0);
    wide_to_pascal(utf8_to_wide(path), name);
    return path.empty() ? Err(kVolumeNotFound) : 0;
}

Err HGetVol(PascalBuffer name, int16_t* volume, int32_t* folder)
{
    const std::wstring path = utf8_to_wide(default_folder());
    if (name)
        wide_to_pascal(path, name);
    number_folder(path, volume, folder);
    return 0;
}

Err SetVol(ConstPascal name, int16_t volume)
{
    const std::string path = name && name[0] ? full_path(0, 0, name) : folder_path(volume, 0);
    if (!is_folder(path))
        return kVolumeNotFound;
    default_folder() = path;
    return 0;
}

Err PBSetVolSync(ConstPascal name, int16_t volume)
{
    return SetVol(name, volume);
}

Err GetWDInfo(int16_t volume, int16_t* real_volume, int32_t* folder, OSType* creator)
{
    if (creator)
        *creator = 0;
    return PBGetWDInfoSync(volume, real_volume, folder);
}

Err PBGetWDInfoSync(int16_t volume, int16_t* real_volume, int32_t* folder)
{
    const std::string path = folder_path(volume, 0);
    if (path.empty())
        return kVolumeNotFound;
    *real_volume = volume_number(0);
    *folder = path_table().Row(path) + kRootFolder;
    return 0;
}

void* CFBundleGetMainBundle()
{
    static std::string s_program = [] {
        std::error_code error;
        return fs::read_symlink("/proc/self/exe", error).string();
    }();
    return &s_program;
}

void* CFBundleCopyBundleURL(void* bundle)
{
    return bundle;
}

void* CFBundleCopyExecutableURL(void* bundle)
{
    return bundle;
}

bool CFURLGetFSRef(void* url, FSRef* file)
{
    return url && make_ref(*static_cast<const std::string*>(url), file) == 0;
}
