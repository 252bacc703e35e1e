#include "tavolin/materials/resource_library.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/pictures.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/files/file_messages.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/scripts/script_playback.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{

constexpr int16_t untitled = 6; // messages

std::map<LibraryKind, const ResourceLibrary*>& libraries()
{
    static std::map<LibraryKind, const ResourceLibrary*> all;
    return all;
}

std::string content_of(const fs::path& file)
{
    std::ifstream bytes(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(bytes), {}};
}

// An empty file may become a library of any kind.
bool may_hold(LibraryKind kind)
{
    const auto is_missing = [](LibraryKind each) {
        return count_resources_in(CurResFile(), library_kind(each).item) == 0;
    };
    constexpr LibraryKind all[] = {LibraryKind::Papers,  LibraryKind::Selections, LibraryKind::Looks,
                                   LibraryKind::Scripts, LibraryKind::Gradients,  LibraryKind::Weaves,
                                   LibraryKind::Lighting};
    return !is_missing(kind) || std::ranges::all_of(all, is_missing);
}

std::vector<std::string> item_names(int16_t file, OSType type)
{
    std::vector<std::string> names;
    if (file == -1)
        return names;
    const ResFileScope library(file);
    for (int16_t i = 1; i <= CountResources(type); ++i) {
        uint8_t name[256] = {};
        GetResInfo(Get1IndResource(type, i), nullptr, nullptr, name);
        names.push_back(pstring_to_string(name));
    }
    return names;
}

std::vector<uint8_t> read_named_record(int16_t file, OSType type, const std::string& name)
{
    if (file == -1)
        return {};
    const ResFileScope library(file);
    const Handle record = Get1NamedResource(type, PascalName(name).text);
    return record && *record ? std::vector<uint8_t>(*record, *record + GetHandleSize(record)) : std::vector<uint8_t>();
}

} // namespace

std::vector<uint8_t> read_shipped_record(ContentName content, OSType type, const std::string& name)
{
    const std::wstring path = find_shipped_file(ContentsManager::GetContentName(content));
    if (path.empty())
        return {};
    const int16_t open = ResourceFileAlreadyOpenW(path);
    const int16_t file = open != -1 ? open : OpenResFileW(path, kReadResources);
    std::vector<uint8_t> record = read_named_record(file, type, name);
    if (open == -1 && file != -1)
        CloseResFile(file);
    return record;
}

bool keep_library_in_documents(const std::wstring& library, const std::wstring& name)
{
    const fs::path folder = to_path(GetContentsManager().GetFolderPath(FolderKind::Documents)), kept = to_path(name);
    std::error_code error;
    fs::create_directories(folder, error);
    for (int number = 1; number < 1000; ++number) {
        const std::string numbered = number == 1 ? "" : ' ' + std::to_string(number);
        const fs::path place = folder / (kept.stem().string() + numbered + kept.extension().string());
        if (!fs::exists(place, error))
            return fs::copy_file(to_path(library), place, error);
        if (content_of(place) == content_of(to_path(library)))
            return true; // it was kept before
    }
    return false;
}

void tell_items_apart(OSType type)
{
    std::set<std::string> names;
    for (int16_t i = 1; i <= CountResources(type); ++i) {
        const Handle record = Get1IndResource(type, i);
        int16_t id = 0;
        uint8_t text[256] = {};
        GetResInfo(record, &id, nullptr, text);
        const std::string given = pstring_to_string(text), wanted = given.empty() ? indexed_text(1, untitled) : given;
        std::string name = wanted;
        for (int number = 2; !names.insert(name).second; ++number)
            name = wanted + ' ' + std::to_string(number);
        if (name != given)
            SetResInfo(record, id, PascalName(name).text);
    }
}

int16_t open_library_resources(LibraryKind kind, const std::wstring& path)
{
    const bool is_open = ResourceFileAlreadyOpenW(path) != -1;
    const int16_t file = open_res_file_for_change(path);
    if (file == -1)
        return -1;
    {
        const ResFileScope library(file);
        if (may_hold(kind)) {
            tell_items_apart(library_kind(kind).item);
            return file;
        }
    }
    if (!is_open)
        CloseResFile(file);
    return -1;
}

bool may_change_library(const std::wstring& path)
{
    const fs::path file = to_path(path);
    return access(file.c_str(), W_OK) == 0 || (errno == ENOENT && access(file.parent_path().c_str(), W_OK) == 0);
}

void tell_unsaved_library(const std::wstring& path)
{
    show_alert_message(may_change_library(path) ? message_not_saved : message_library_is_read_only);
}

// The shipped library takes the place of the painter's, which stays beside it.
static bool renew_library(ContentName content)
{
    DauberyContents& library = GetContentsManager().Record(content);
    const fs::path installed =
        to_path(GetContentsManager().GetFolderPath(FolderKind::User) + ContentsManager::GetContentName(content));
    const fs::path replaced = installed.native() + ".before";
    library.Close();
    std::error_code error;
    const bool was_there = fs::exists(installed, error);
    if (was_there)
        fs::rename(installed, replaced, error);
    if (!error && library.Open() == 0)
        return true;
    if (was_there && !error)
        fs::rename(replaced, installed, error);
    library.Open();
    return false;
}

ResourceLibrary::ResourceLibrary(LibraryKind kind, ContentName content, const char* preference)
    : m_library(preference, content), m_kind(kind), m_content(content)
{
    libraries()[kind] = this;
}

const ResourceLibrary* ResourceLibrary::Find(LibraryKind kind)
{
    const auto found = libraries().find(kind);
    return found == libraries().end() ? nullptr : found->second;
}

int16_t ResourceLibrary::File() const
{
    return m_opened != -1 ? m_opened : GetContentsManager().Record(m_content).GetRefNum();
}

bool ResourceLibrary::Uses(int16_t file) const
{
    return m_opened == file || GetContentsManager().Record(m_content).GetRefNum() == file;
}

// One file may be the library of several kinds.
void ResourceLibrary::CloseOpened()
{
    const int16_t file = std::exchange(m_opened, int16_t(-1));
    if (file != -1 && std::ranges::none_of(libraries(), [file](const auto& each) { return each.second->Uses(file); }))
        CloseResFile(file);
}

bool ResourceLibrary::OpenFile(const std::wstring& path)
{
    DauberyContents& painters_copy = GetContentsManager().Record(m_content);
    if (path == m_library.UsualPath() && painters_copy.GetRefNum() == -1)
        painters_copy.Open(); // another one was in use since the start
    const int16_t file = open_library_resources(m_kind, path);
    if (file == -1)
        return false;
    if (file == m_opened)
        return true;
    CloseOpened();
    if (file != painters_copy.GetRefNum())
        m_opened = file;
    return true;
}

bool ResourceLibrary::Use(const std::wstring& path)
{
    return m_library.Use(path, [this](const std::wstring& wanted) { return OpenFile(wanted); });
}

void ResourceLibrary::ItemsChanged() const
{
    if (running_playbacks() == 0)
        m_library.PainterAdds();
}

bool ResourceLibrary::OpenLast()
{
    CloseOpened();
    return m_library.UseChosen([this](const std::wstring& path) { return OpenFile(path); }) ||
           GetContentsManager().Record(m_content).Open() == 0;
}

bool ResourceLibrary::Open(const std::wstring& path)
{
    const bool opened = m_library.Choose(path, [this](const std::wstring& chosen) { return OpenFile(chosen); });
    if (!opened)
        tell_file_problem(L"Library could not be opened", path);
    return opened;
}

// In the painter's copy.
bool ResourceLibrary::HasOwnItems() const
{
    const int16_t copy = GetContentsManager().Record(m_content).GetRefNum();
    return std::ranges::any_of(item_names(copy, ItemType()), [&](const std::string& name) {
        return read_named_record(copy, ItemType(), name) != ReadShipped(name);
    });
}

bool ResourceLibrary::OpenDefault()
{
    const std::wstring name = ContentsManager::GetContentName(m_content);
    if (find_shipped_file(name).empty())
        return false;
    DauberyContents& painters_copy = GetContentsManager().Record(m_content);
    if (painters_copy.GetRefNum() == -1)
        painters_copy.Open(); // another one was in use since the start
    const std::wstring painters = painters_copy.GetPath();
    if ((HasOwnItems() && !keep_library_in_documents(painters, name)) || !renew_library(m_content)) {
        show_alert_message(message_not_saved);
        return false;
    }
    CloseOpened();
    m_library.ForgetChoice();
    return true;
}

std::wstring ResourceLibrary::Path() const
{
    return m_library.Path().empty() ? GetContentsManager().Record(m_content).GetPath() : m_library.Path();
}

std::string ResourceLibrary::Name() const
{
    return wide_to_utf8(m_library.Name());
}

bool ResourceLibrary::OpenNamed(const std::string& file_name)
{
    if (file_name == Name())
        return true;
    const std::wstring name = utf8_to_wide(file_name);
    const fs::path folder = m_library.Path().empty() ? to_path(GetContentsManager().GetFolderPath(FolderKind::User))
                                                     : to_path(m_library.Path()).parent_path();
    return is_plain_name(name) && Use(to_wide(folder / to_path(name)));
}

bool ResourceLibrary::WritePicture(const std::string& item, OSType type, const NativeBitmap& picture) const
{
    const Handle made = File() == -1 ? nullptr : reinterpret_cast<Handle>(picture_from_bitmap(picture));
    if (!made)
        return false;
    const ResFileScope library(File());
    const PascalName name(item);
    delete_resource(Get1NamedResource(type, name.text));
    AddResource(made, type, Unique1ID(type), name.text);
    return save_resource_file(File());
}

std::vector<std::string> ResourceLibrary::ItemNames() const
{
    RenewResFile(File());
    return item_names(File(), ItemType());
}

std::vector<uint8_t> ResourceLibrary::Read(const std::string& item) const
{
    return read_named_record(File(), ItemType(), item);
}

std::vector<uint8_t> ResourceLibrary::ReadShipped(const std::string& item) const
{
    return read_shipped_record(m_content, ItemType(), item);
}

bool ResourceLibrary::Write(const std::string& item, std::span<const uint8_t> record) const
{
    if (File() == -1)
        return false;
    RenewResFile(File());
    const ResFileScope library(File());
    std::vector<uint8_t> native(record.begin(), record.end());
    swap_resource_bytes(ByteOrderChange::ToNative, ItemType(), int32_t(native.size()), native.data());
    const PascalName name(item);
    Handle stored = Get1NamedResource(ItemType(), name.text);
    const bool exists = stored != nullptr;
    if (exists)
        SetHandleSize(stored, int64_t(native.size()));
    else
        stored = NewHandle(int64_t(native.size()));
    if (!stored || GetHandleSize(stored) != int64_t(native.size())) {
        show_alert_message(message_library_is_full);
        return false;
    }
    std::ranges::copy(native, *stored);
    if (!exists)
        AddResource(stored, ItemType(), Unique1ID(ItemType()), name.text);
    ChangedResource(stored);
    if (!save_resource_file(File())) {
        tell_unsaved_library(Path());
        return false;
    }
    ItemsChanged();
    return true;
}
