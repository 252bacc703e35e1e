#include "tavolin/materials/material_libraries.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/binding/open_library.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/materials/library_items.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/upcalls/library_kinds.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

struct KindOfLibrary {
    ContentName folder;
    OSType type;
    const char* extension;
};

const KindOfLibrary& description_of(MaterialKind kind)
{
    static constexpr KindOfLibrary patterns = {ContentName::PatternFolder, AttrLibrary::pattern_type, ".patterns"};
    static constexpr KindOfLibrary nozzles = {ContentName::NozzleFolder, AttrLibrary::nozzle_type, ".nozzles"};
    return kind == MaterialKind::Patterns ? patterns : nozzles;
}

// The usual one is shipped.
OpenLibrary& base_library(MaterialKind kind)
{
    static OpenLibrary patterns("UserLibraries/pattern_file"), nozzles("UserLibraries/nozzle_file");
    return kind == MaterialKind::Patterns ? patterns : nozzles;
}

std::array<LibraryPair, 2>& pairs()
{
    static std::array<LibraryPair, 2> all;
    return all;
}

OpenLibrary& open_portfolio()
{
    static OpenLibrary library("UserLibraries/image_port_file", ContentName::ImagePortfolio);
    return library;
}

std::shared_ptr<AttrLibrary>& portfolio()
{
    static std::shared_ptr<AttrLibrary> open;
    return open;
}

LibraryPair& pair_of(MaterialKind kind)
{
    return pairs()[size_t(kind)];
}

std::shared_ptr<AttrLibrary> open_of_type(const fs::path& path, OSType type)
{
    std::shared_ptr<AttrLibrary> library = AttrLibrary::Open(to_wide(path));
    return library && library->GetType() == type ? library : nullptr;
}

// For a file that can be read, and yet is no library.
bool give_way(const fs::path& path)
{
    return access(path.c_str(), R_OK) == 0 && set_damaged_aside(to_wide(path));
}

// The first library of the kind in a folder.
std::shared_ptr<AttrLibrary> open_in_folder(const fs::path& folder, const KindOfLibrary& kind)
{
    std::vector<fs::path> files;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (entry->path().extension() == kind.extension)
            files.push_back(entry->path());
    std::ranges::sort(files);
    for (const fs::path& file : files)
        if (std::shared_ptr<AttrLibrary> library = open_of_type(file, kind.type))
            return library;
    return nullptr;
}

// Others that the painter keeps there don't take the place of the one with this name.
std::shared_ptr<AttrLibrary> open_or_make_in_folder(const fs::path& folder, const KindOfLibrary& kind,
                                                    const std::wstring& name)
{
    std::error_code error;
    const fs::path path = folder / to_path(name);
    const bool is_there = fs::exists(path, error);
    if (std::shared_ptr<AttrLibrary> library = is_there ? open_of_type(path, kind.type) : open_in_folder(folder, kind))
        return library;
    fs::create_directories(folder, error);
    const bool is_free = !is_there || give_way(path);
    return is_free && AttrLibrary::Create(to_wide(path), kind.type) ? open_of_type(path, kind.type) : nullptr;
}

std::shared_ptr<AttrLibrary> open_shipped(const KindOfLibrary& kind)
{
    const std::wstring folder = ContentsManager::GetContentName(kind.folder);
    return open_in_folder(to_path(GetContentsManager().GetFolderPath(FolderKind::Shipped) + folder), kind);
}

} // namespace

const LibraryPair& material_libraries(MaterialKind kind)
{
    return pair_of(kind);
}

bool use_default_material_library(MaterialKind kind)
{
    const KindOfLibrary& description = description_of(kind);
    const std::wstring folder = ContentsManager::GetContentName(description.folder);
    LibraryPair pair;
    pair.base = open_shipped(description);
    if (!pair.base)
        return false;
    pair.name = pair.base->GetFileName();
    pair.user = open_or_make_in_folder(to_path(GetContentsManager().GetFolderPath(FolderKind::User) + folder),
                                       description, pair.name);
    if (!pair.user)
        return false;
    pair_of(kind) = std::move(pair);
    base_library(kind).UseUsual();
    return true;
}

static bool use_material_library(MaterialKind kind, const std::wstring& path)
{
    std::shared_ptr<AttrLibrary> library = open_of_type(to_path(path), description_of(kind).type);
    if (!library)
        return false;
    pair_of(kind).base = std::move(library);
    return true;
}

bool open_material_library(MaterialKind kind, const std::wstring& path)
{
    const bool opened = base_library(kind).Choose(
        path, [kind](const std::wstring& chosen) { return use_material_library(kind, chosen); });
    if (!opened)
        tell_file_problem(L"Library could not be opened", path);
    return opened;
}

bool open_default_material_library(MaterialKind kind)
{
    if (!use_default_material_library(kind))
        return false;
    base_library(kind).ForgetChoice();
    return true;
}

bool run_open_material_library(MaterialKind kind)
{
    const std::optional<std::wstring> path =
        open_library_dialog(kind == MaterialKind::Patterns ? LibraryKind::Patterns : LibraryKind::Nozzles);
    return path && open_material_library(kind, *path);
}

bool open_last_material_library(MaterialKind kind)
{
    const bool any = use_default_material_library(kind);
    return base_library(kind).UseChosen([kind](const std::wstring& path) {
        return use_material_library(kind, path);
    }) || any;
}

void close_material_libraries()
{
    pairs() = {};
    portfolio().reset();
}

std::vector<std::shared_ptr<AttrLibrary>> listed_material_libraries(MaterialKind kind)
{
    const LibraryPair& pair = pair_of(kind);
    std::vector<std::shared_ptr<AttrLibrary>> libraries = {pair.user, pair.base == pair.user ? nullptr : pair.base};
    std::erase(libraries, nullptr);
    return libraries;
}

std::vector<LibraryItemPlace> list_material_items(MaterialKind kind)
{
    std::vector<LibraryItemPlace> items;
    for (const std::shared_ptr<AttrLibrary>& library : listed_material_libraries(kind))
        for (const std::string& name : library_item_names(*library))
            items.push_back({library, name});
    return items;
}

LibraryItemPlace find_material_item(MaterialKind kind, const std::string& name)
{
    const LibraryPair& pair = pair_of(kind);
    for (const std::shared_ptr<AttrLibrary>& library : {pair.base, pair.user})
        if (library && library_item_exists(*library, name))
            return {library, name};
    return {};
}

LibraryItemPlace own_material_item(MaterialKind kind, const std::string& name)
{
    return {pair_of(kind).user, name};
}

LibraryItemPlace shipped_material_item(MaterialKind kind, const std::string& name)
{
    return {open_shipped(description_of(kind)), name};
}

std::string library_in_scripts(MaterialKind kind, const LibraryItemPlace& item)
{
    const LibraryPair& pair = pair_of(kind);
    if (item.library && item.library != pair.user && item.library != pair.base)
        return wide_to_utf8(item.library->GetFileName());
    const bool is_first = find_material_item(kind, item.name).library == item.library;
    return is_first || item.library != pair.user ? wide_to_utf8(pair.name) : own_library_in_scripts;
}

// Null for the open ones, too, whose items anybody finds by their names.
static std::shared_ptr<AttrLibrary> library_named_by_script(MaterialKind kind, const std::string& file_name)
{
    const std::wstring name = utf8_to_wide(file_name);
    if (file_name == own_library_in_scripts)
        return pair_of(kind).user;
    if (!is_plain_name(name) || name == pair_of(kind).name)
        return nullptr;
    const KindOfLibrary& description = description_of(kind);
    const std::wstring folder = ContentsManager::GetContentName(description.folder);
    return open_of_type(to_path(GetContentsManager().GetFolderPath(FolderKind::User) + folder) / to_path(name),
                        description.type);
}

LibraryItemPlace find_scripted_item(MaterialKind kind, const std::string& library, const std::string& name,
                                    const LibraryItemPlace& in_use)
{
    if (in_use.library && in_use.name == name && library_in_scripts(kind, in_use) == library)
        return in_use;
    const std::shared_ptr<AttrLibrary> named = library_named_by_script(kind, library);
    return named && library_item_exists(*named, name) ? LibraryItemPlace{named, name} : find_material_item(kind, name);
}

static bool open_portfolio_file(const std::wstring& path)
{
    std::shared_ptr<AttrLibrary> library = open_of_type(to_path(path), AttrLibrary::portfolio_type);
    if (!library)
        return false;
    portfolio() = std::move(library);
    return true;
}

std::shared_ptr<AttrLibrary> portfolio_library()
{
    if (!portfolio()) {
        if (open_portfolio().UseChosen(open_portfolio_file))
            return portfolio();
        DauberyContents& file = GetContentsManager().Record(ContentName::ImagePortfolio);
        const bool is_there = !file.GetPath().empty() || file.Open() == 0;
        if (is_there && !use_portfolio_library(file.GetPath()) && give_way(to_path(file.GetPath())) && file.Open() == 0)
            use_portfolio_library(file.GetPath());
    }
    return portfolio();
}

bool use_portfolio_library(const std::wstring& path)
{
    return open_portfolio().Use(path, open_portfolio_file);
}

bool open_portfolio_library(const std::wstring& path)
{
    return open_portfolio().Choose(path, open_portfolio_file);
}

void portfolio_changed()
{
    if (running_playbacks() == 0)
        open_portfolio().PainterAdds();
}
