#include "platform/toolbox/resources.h"

#include "platform/toolbox/files.h"
#include "platform/toolbox/handle_block.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resource_file.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <memory>
#include <sys/stat.h>

namespace
{

// File numbers count up from 1; the order of opening is the order of the look-up.
struct OpenFile {
    int16_t number;
    std::unique_ptr<ResourceFile> file;
};

struct Session {
    std::vector<OpenFile> files; // in the order of opening
    int16_t current = 0;
    int16_t last_number = 0;
    bool load = true;
    Err error = 0;
    ResourceConversion conversion;
};

Session& session()
{
    static Session s_session;
    return s_session;
}

bool succeed()
{
    session().error = 0;
    return true;
}

bool fail(Err error)
{
    session().error = error;
    return false;
}

std::vector<OpenFile>::iterator find_file(int16_t number)
{
    return std::ranges::find(session().files, number, &OpenFile::number);
}

ResourceFile* current_file()
{
    const auto found = find_file(session().current);
    return found == session().files.end() ? nullptr : found->file.get();
}

int type_index(OSType type)
{
    const OSType* types = session().conversion.types;
    for (int index = 0; types && types[index]; ++index)
        if (types[index] == type)
            return index;
    return -1;
}

void convert(int direction, const ResourceEntry& entry, uint8_t* data, int64_t size)
{
    const int index = type_index(entry.type);
    if (index >= 0 && size > 0)
        session().conversion.convert(direction, int16_t(index), int32_t(size), data);
}

ResourceEntry* entry_of(Handle resource)
{
    ResourceEntry* entry = resource ? handle_block(resource)->resource : nullptr;
    entry ? succeed() : fail(kResourceNotFound);
    return entry;
}

bool load_entry(ResourceEntry* entry)
{
    HandleBlock* block = handle_block(entry->handle);
    if (block->data)
        return succeed();
    const Ptr data = NewPtr(entry->size);
    if (!data)
        return fail(MemError());
    if (!entry->file->ReadData(*entry, data)) {
        DisposePtr(data);
        return fail(kFileIOFailed);
    }
    convert(1, *entry, data, entry->size);
    block->data = data;
    block->size = entry->size;
    return succeed();
}

Handle hand_out(ResourceEntry* entry)
{
    if (!entry->handle) {
        entry->handle = new_empty_handle();
        if (!entry->handle) {
            fail(MemError());
            return nullptr;
        }
        handle_block(entry->handle)->resource = entry;
    }
    succeed();
    return !session().load || load_entry(entry) ? entry->handle : nullptr;
}

// The first answer of the current file and those opened before it.
template <class Find>
Handle look_up(Find&& find)
{
    for (auto open = find_file(session().current); open != session().files.end();) {
        if (ResourceEntry* entry = find(*open->file))
            return hand_out(entry);
        if (open == session().files.begin())
            break;
        --open;
    }
    fail(kResourceNotFound);
    return nullptr;
}

template <class Find>
Handle look_up_once(Find&& find)
{
    const ResourceFile* file = current_file();
    if (ResourceEntry* entry = file ? find(*file) : nullptr)
        return hand_out(entry);
    fail(kResourceNotFound);
    return nullptr;
}

std::string name_bytes(ConstPascal name)
{
    return {reinterpret_cast<const char*>(name + 1), name[0]};
}

std::optional<std::string> optional_name(ConstPascal name)
{
    return name && name[0] ? std::optional(name_bytes(name)) : std::nullopt;
}

// The handle stays, as a plain one.
void part_from_file(ResourceEntry* entry)
{
    if (entry->handle)
        handle_block(entry->handle)->resource = nullptr;
    entry->handle = nullptr;
}

// Hands the record's bytes to the file, which writes them when it is updated.
void store_entry(ResourceEntry* entry)
{
    entry->attributes &= ~kResourceChanged;
    const HandleBlock* block = entry->handle ? handle_block(entry->handle) : nullptr;
    if (!block || !block->data)
        return;
    std::vector<uint8_t> data(block->data, block->data + block->size);
    convert(0, *entry, data.data(), block->size);
    entry->file->SetData(entry, std::move(data));
}

// Files close at the program's end, too, where nobody could catch anything.
bool update_file(ResourceFile& file)
try {
    file.ForEach([](ResourceEntry& entry) {
        if (entry.attributes & kResourceChanged)
            store_entry(&entry);
    });
    if (!file.Changed())
        return succeed();
    const Err error = file.Writable() ? file.Write() : Err(kFileAccessRefused);
    return error == 0 ? succeed() : fail(error);
} catch (const std::bad_alloc&) {
    return fail(kFileIOFailed);
}

void dispose_handles(ResourceFile& file)
{
    file.ForEach([](ResourceEntry& entry) {
        if (entry.handle)
            DisposeHandle(entry.handle);
    });
}

int16_t already_open(const std::string& path)
{
    struct stat wanted = {};
    if (stat(path.c_str(), &wanted) != 0)
        return -1;
    for (const OpenFile& open : session().files) {
        struct stat status = {};
        if (stat(open.file->Path().c_str(), &status) == 0 && status.st_dev == wanted.st_dev &&
            status.st_ino == wanted.st_ino)
            return open.number;
    }
    return -1;
}

int16_t open_file(const std::string& path, int8_t permission)
{
    const bool writable = permission == kChangeResources;
    const auto open = find_file(already_open(path));
    if (open != session().files.end() && (open->file->Writable() || !writable)) {
        session().current = open->number;
        succeed();
        return open->number;
    }
    Err error = 0;
    std::unique_ptr<ResourceFile> file = ResourceFile::Open(path, writable, &error);
    if (!file) {
        if (error == kResourceMapDamaged)
            std::fprintf(stderr, "%s: this resource file is damaged\n", path.c_str());
        fail(error);
        return -1;
    }
    Session& state = session();
    do
        state.last_number = int16_t(state.last_number == INT16_MAX ? 1 : state.last_number + 1);
    while (find_file(state.last_number) != state.files.end());
    state.files.push_back({state.last_number, std::move(file)});
    state.current = state.last_number;
    succeed();
    return state.current;
}

std::string spec_path(const FSSpec& file)
{
    return wide_to_utf8(numbered_path(file.vRefNum, file.parID, file.name));
}

void create_file(const std::string& path)
{
    struct stat status = {};
    if (stat(path.c_str(), &status) == 0 && status.st_size > 0)
        fail(kFileExists);
    else
        ResourceFile::Create(path) ? succeed() : fail(kFileIOFailed);
}

template <class Taken>
int16_t first_free_id(Taken&& taken)
{
    int id = 1024;
    while (id < INT16_MAX && taken(int16_t(id)))
        ++id;
    return int16_t(id);
}

} // namespace

void forget_resource_handle(ResourceEntry* entry)
{
    if (entry->attributes & kResourceChanged)
        store_entry(entry);
    entry->handle = nullptr;
}

void set_resource_conversion(const ResourceConversion& conversion)
{
    session().conversion = conversion;
}

int16_t InitResources(const std::wstring& path)
{
    return std::max<int16_t>(OpenResFileW(path, kReadResources), 0);
}

int16_t OpenResFileW(const std::wstring& path, int8_t permission)
{
    return open_file(wide_to_utf8(path), permission);
}

int16_t HOpenResFile(int16_t volume, int32_t folder, ConstPascal name, int8_t permission)
{
    return OpenResFileW(numbered_path(volume, folder, name), permission);
}

void CreateResFileW(const std::wstring& path)
{
    create_file(wide_to_utf8(path));
}

void FSpCreateResFile(const FSSpec& file, OSType, OSType, int16_t)
{
    create_file(spec_path(file));
}

int16_t ResourceFileAlreadyOpenW(const std::wstring& path)
{
    return already_open(wide_to_utf8(path));
}

int16_t FSpResourceFileAlreadyOpen(const FSSpec& file)
{
    return already_open(spec_path(file));
}

void CloseResFile(int16_t number)
{
    const auto open = find_file(number);
    if (open == session().files.end()) {
        fail(kResourceFileNotFound);
        return;
    }
    update_file(*open->file);
    dispose_handles(*open->file);
    const bool was_current = session().current == number;
    const auto next = session().files.erase(open);
    if (was_current)
        session().current = next == session().files.begin() ? 0 : std::prev(next)->number;
}

void UpdateResFile(int16_t number)
{
    const auto open = find_file(number);
    open == session().files.end() ? fail(kResourceFileNotFound) : update_file(*open->file);
}

void RevertResFile(int16_t number)
{
    const auto open = find_file(number);
    if (open == session().files.end()) {
        fail(kResourceFileNotFound);
        return;
    }
    dispose_handles(*open->file);
    open->file->Revert() ? succeed() : fail(kResourceMapDamaged);
}

void RenewResFile(int16_t number)
{
    const auto open = find_file(number);
    if (open == session().files.end() || !open->file->WasReplaced())
        return;
    bool changed = open->file->Changed();
    open->file->ForEach([&](const ResourceEntry& entry) { changed |= (entry.attributes & kResourceChanged) != 0; });
    if (changed)
        return;
    dispose_handles(*open->file);
    open->file->Renew();
}

void UseResFile(int16_t number)
{
    if (find_file(number) == session().files.end()) {
        fail(kResourceFileNotFound);
        return;
    }
    session().current = number;
    succeed();
}

int16_t CurResFile()
{
    return session().current;
}

Err ResError()
{
    return session().error;
}

Handle GetResource(OSType type, int16_t id)
{
    return look_up([=](const ResourceFile& file) { return file.Find(type, id); });
}

Handle GetNamedResource(OSType type, ConstPascal name)
{
    return look_up([=, text = name_bytes(name)](const ResourceFile& file) { return file.FindNamed(type, text); });
}

Handle Get1Resource(OSType type, int16_t id)
{
    return look_up_once([=](const ResourceFile& file) { return file.Find(type, id); });
}

Handle Get1NamedResource(OSType type, ConstPascal name)
{
    return look_up_once([=](const ResourceFile& file) { return file.FindNamed(type, name_bytes(name)); });
}

Handle Get1IndResource(OSType type, int16_t index_from_1)
{
    return look_up_once([=](const ResourceFile& file) { return file.FindIndexed(type, index_from_1 - 1); });
}

int16_t CountResources(OSType type)
{
    const ResourceFile* file = current_file();
    succeed();
    return int16_t(file ? file->Count(type) : 0);
}

void SetResLoad(bool load)
{
    session().load = load;
}

bool ResLoad()
{
    return session().load;
}

void MacLoadResource(Handle resource)
{
    if (ResourceEntry* entry = entry_of(resource))
        load_entry(entry);
}

int32_t GetResourceSizeOnDisk(Handle resource)
{
    const ResourceEntry* entry = entry_of(resource);
    return entry ? int32_t(entry->size) : -1;
}

void GetResInfo(Handle resource, int16_t* id, OSType* type, PascalBuffer name)
{
    const ResourceEntry* entry = entry_of(resource);
    if (!entry)
        return;
    if (id)
        *id = entry->id;
    if (type)
        *type = entry->type;
    if (name) {
        const std::string text = entry->name.value_or(std::string());
        name[0] = uint8_t(text.size());
        std::memcpy(name + 1, text.data(), text.size());
    }
}

void SetResInfo(Handle resource, int16_t id, ConstPascal name)
{
    ResourceEntry* entry = entry_of(resource);
    if (!entry)
        return;
    if (entry->attributes & kResourceProtected) {
        fail(kResourceAttributesRefused);
        return;
    }
    if (name)
        entry->name = optional_name(name);
    entry->file->Renumber(entry, id);
    entry->file->MarkChanged();
}

int16_t GetResAttrs(Handle resource)
{
    const ResourceEntry* entry = entry_of(resource);
    return entry ? entry->attributes : 0;
}

void SetResAttrs(Handle resource, int16_t attributes)
{
    ResourceEntry* entry = entry_of(resource);
    if (!entry)
        return;
    entry->attributes = uint8_t(attributes);
    entry->file->MarkChanged();
}

void AddResource(Handle handle, OSType type, int16_t id, ConstPascal name)
{
    ResourceFile* file = current_file();
    if (!file || !handle || handle_block(handle)->resource) {
        fail(kAddResourceFailed);
        return;
    }
    ResourceEntry* entry = file->Add(type, id, optional_name(name));
    entry->handle = handle;
    handle_block(handle)->resource = entry;
    succeed();
}

void ChangedResource(Handle resource)
{
    ResourceEntry* entry = entry_of(resource);
    if (!entry)
        return;
    if (entry->attributes & kResourceProtected)
        fail(kResourceAttributesRefused);
    else
        entry->attributes |= kResourceChanged;
}

void WriteResource(Handle resource)
{
    ResourceEntry* entry = entry_of(resource);
    if (entry && entry->attributes & kResourceChanged)
        store_entry(entry);
}

void RemoveResource(Handle resource)
{
    ResourceEntry* entry = entry_of(resource);
    if (!entry)
        return;
    if (entry->attributes & kResourceProtected) {
        fail(kRemoveResourceFailed);
        return;
    }
    part_from_file(entry);
    entry->file->Remove(entry);
}

void ReleaseResource(Handle resource)
{
    if (entry_of(resource))
        DisposeHandle(resource);
}

void DetachResource(Handle resource)
{
    ResourceEntry* entry = entry_of(resource);
    if (!entry)
        return;
    load_entry(entry);
    if (entry->attributes & kResourceChanged)
        store_entry(entry);
    part_from_file(entry);
}

int16_t UniqueID(OSType type)
{
    succeed();
    return first_free_id([type](int16_t id) {
        return std::ranges::any_of(session().files, [=](const OpenFile& open) { return open.file->Find(type, id); });
    });
}

int16_t Unique1ID(OSType type)
{
    succeed();
    const ResourceFile* file = current_file();
    return first_free_id([=](int16_t id) { return file && file->Find(type, id); });
}

void GetIndString(PascalBuffer text, int16_t list, int16_t index_from_1)
{
    constexpr OSType kStringList = 'STR#';
    text[0] = 0;
    const Handle strings = GetResource(kStringList, list);
    MacLoadResource(strings);
    const int64_t size = GetHandleSize(strings);
    if (size < 2 || index_from_1 < 1)
        return;
    const uint8_t* at = *strings;
    const uint8_t* const end = at + size;
    if (index_from_1 > (at[0] << 8 | at[1]))
        return;
    at += 2;
    for (int index = 1; index < index_from_1 && at < end; ++index)
        at += 1 + *at;
    if (at < end && end - at > *at)
        std::memcpy(text, at, 1 + size_t(*at));
}
