#include "platform/toolbox/resource_file.h"

#include "platform/toolbox/big_endian.h"
#include "platform/toolbox/files.h"
#include "platform/toolbox/replace_file.h"
#include "platform/toolbox/resources.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

constexpr int64_t kHeaderSize = 256;
constexpr size_t kLayoutSize = 16;
constexpr size_t kMapHeaderSize = 28;
constexpr int kPlaceBits = 24; // of a record in the data; where that is longer, the rest stands beside them
constexpr int64_t kPlaceMask = (1 << kPlaceBits) - 1, kLongestData = INT32_MAX;
constexpr uint32_t kNoName = 0xFFFF;

uint64_t id_key(OSType type, int16_t id)
{
    return uint64_t(type) << 16 | uint16_t(id);
}

bool read_exactly(int descriptor, int64_t offset, uint8_t* bytes, size_t size)
{
    while (size > 0) {
        const ssize_t count = pread(descriptor, bytes, size, offset);
        if (count <= 0)
            return false;
        bytes += count;
        offset += count;
        size -= size_t(count);
    }
    return true;
}

Err open_error()
{
    switch (errno) {
    case ENOENT:
        return kFileNotFound;
    case EMFILE:
    case ENFILE:
        return kTooManyFilesOpen;
    default:
        return kFileAccessRefused;
    }
}

// The four numbers that open both the file and its map.
struct Layout {
    uint32_t data_offset = uint32_t(kHeaderSize);
    uint32_t map_offset = uint32_t(kHeaderSize);
    uint32_t data_length = 0;
    uint32_t map_length = 0;

    void AppendTo(std::vector<uint8_t>& bytes) const
    {
        for (const uint32_t value : {data_offset, map_offset, data_length, map_length})
            append_big32(bytes, value);
    }
};

// The layout of a file, and its map behind that; nothing when it has none, or cannot be read. An empty file has
// an empty one.
std::optional<std::vector<uint8_t>> read_map_bytes(int descriptor)
{
    struct stat status = {};
    if (fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode))
        return {};
    std::vector<uint8_t> bytes;
    if (status.st_size == 0) // made, but never written
        return bytes;
    bytes.resize(kLayoutSize);
    if (!read_exactly(descriptor, 0, bytes.data(), kLayoutSize))
        return {};
    const int64_t map_offset = read_big32(&bytes[4]), map_length = read_big32(&bytes[12]);
    if (map_length < int64_t(kMapHeaderSize) || map_offset + map_length > status.st_size)
        return {};
    bytes.resize(kLayoutSize + size_t(map_length));
    if (!read_exactly(descriptor, map_offset, &bytes[kLayoutSize], size_t(map_length)))
        return {};
    return bytes;
}

// A map as it is taken apart; every access asks first whether it lies inside.
class MapBytes
{
public:
    explicit MapBytes(std::vector<uint8_t> bytes) : m_bytes(std::move(bytes)) {}
    bool Holds(size_t at, size_t size) const { return at <= m_bytes.size() && m_bytes.size() - at >= size; }
    const uint8_t* At(size_t at) const { return m_bytes.data() + at; }

private:
    std::vector<uint8_t> m_bytes;
};

} // namespace

ResourceFile::ResourceFile(std::string path, int descriptor, bool writable)
    : m_path(std::move(path)), m_descriptor(descriptor), m_writable(writable)
{
}

ResourceFile::~ResourceFile()
{
    close(m_descriptor);
}

std::unique_ptr<ResourceFile> ResourceFile::Open(const std::string& path, bool writable, Err* error)
{
    if (writable && access(path.c_str(), W_OK) != 0) {
        *error = open_error();
        return nullptr;
    }
    const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) {
        *error = open_error();
        return nullptr;
    }
    std::unique_ptr<ResourceFile> file(new ResourceFile(path, descriptor, writable));
    *error = file->ReadMap() ? 0 : Err(kResourceMapDamaged);
    return *error == 0 ? std::move(file) : nullptr;
}

bool ResourceFile::ReadMap()
{
    m_map.reset();
    std::optional<std::vector<uint8_t>> bytes = read_map_bytes(m_descriptor);
    struct stat status = {};
    if (!bytes || fstat(m_descriptor, &status) != 0 || (!bytes->empty() && !ReadEntries(*bytes, status.st_size)))
        return false;
    m_map = std::move(bytes);
    return true;
}

bool ResourceFile::ReadEntries(const std::vector<uint8_t>& map_bytes, int64_t file_size)
{
    const int64_t data_offset = read_big32(map_bytes.data());
    const bool has_far_places = read_big32(&map_bytes[8]) > kPlaceMask;
    const MapBytes map({map_bytes.begin() + kLayoutSize, map_bytes.end()});
    const size_t types = read_big16(map.At(24));
    const size_t names = read_big16(map.At(26));
    if (types < kMapHeaderSize || !map.Holds(types, 2)) // zeros would be a file without anything
        return false;
    const int type_count = int16_t(read_big16(map.At(types))) + 1;
    for (int index = 0; index < type_count; ++index) {
        const size_t type_at = types + 2 + 8 * size_t(index);
        if (!map.Holds(type_at, 8))
            return false;
        const OSType type = read_big32(map.At(type_at));
        const size_t count = size_t(read_big16(map.At(type_at + 4))) + 1;
        const size_t references = types + read_big16(map.At(type_at + 6));
        if (!map.Holds(references, 12 * count))
            return false;
        for (size_t reference = references; reference < references + 12 * count; reference += 12) {
            const uint8_t* record = map.At(reference);
            const uint32_t place = read_big32(record + 4);
            ResourceEntry* entry = Append(type, int16_t(read_big16(record)));
            entry->attributes = uint8_t(place >> 24) & ~kResourceChanged;
            entry->offset = data_offset + (place & kPlaceMask);
            if (has_far_places)
                entry->offset += int64_t(read_big32(record + 8)) << kPlaceBits;
            std::array<uint8_t, 4> length = {};
            if (!read_exactly(m_descriptor, entry->offset, length.data(), length.size()))
                return false;
            entry->size = read_big32(length.data());
            entry->offset += 4;
            if (entry->offset + entry->size > file_size)
                return false;
            const uint32_t name_offset = read_big16(record + 2);
            if (name_offset == kNoName)
                continue;
            const size_t name = names + name_offset;
            if (!map.Holds(name, 1) || !map.Holds(name + 1, *map.At(name)))
                return false;
            entry->name = std::string(reinterpret_cast<const char*>(map.At(name + 1)), *map.At(name));
        }
    }
    return true;
}

const ResourceFile::TypeList* ResourceFile::FindType(OSType type) const
{
    const auto list = std::ranges::find(m_types, type, &TypeList::type);
    return list == m_types.end() ? nullptr : &*list;
}

ResourceEntry* ResourceFile::Find(OSType type, int16_t id) const
{
    const auto found = m_by_id.find(id_key(type, id));
    return found == m_by_id.end() ? nullptr : found->second;
}

ResourceEntry* ResourceFile::FindNamed(OSType type, const std::string& name) const
{
    if (const TypeList* list = FindType(type))
        for (const std::unique_ptr<ResourceEntry>& entry : list->entries)
            if (entry->name == name)
                return entry.get();
    return nullptr;
}

ResourceEntry* ResourceFile::FindIndexed(OSType type, int index) const
{
    const TypeList* list = FindType(type);
    return list && index >= 0 && size_t(index) < list->entries.size() ? list->entries[size_t(index)].get() : nullptr;
}

int ResourceFile::Count(OSType type) const
{
    const TypeList* list = FindType(type);
    return list ? int(list->entries.size()) : 0;
}

ResourceEntry* ResourceFile::Append(OSType type, int16_t id)
{
    auto list = std::ranges::find(m_types, type, &TypeList::type);
    if (list == m_types.end())
        list = m_types.insert(list, TypeList{type, {}});
    list->entries.push_back(std::make_unique<ResourceEntry>());
    ResourceEntry* entry = list->entries.back().get();
    entry->file = this;
    entry->type = type;
    entry->id = id;
    m_by_id.emplace(id_key(type, id), entry); // of two with one number, the first counts
    return entry;
}

ResourceEntry* ResourceFile::Add(OSType type, int16_t id, std::optional<std::string> name)
{
    ResourceEntry* entry = Append(type, id);
    entry->name = std::move(name);
    entry->attributes = kResourceChanged;
    m_changed = true;
    return entry;
}

void ResourceFile::Remove(ResourceEntry* entry)
{
    const OSType type = entry->type;
    const int16_t id = entry->id;
    const auto list = std::ranges::find(m_types, type, &TypeList::type);
    std::erase_if(list->entries, [entry](const auto& owned) { return owned.get() == entry; });
    if (list->entries.empty())
        m_types.erase(list);
    Reindex(type, id);
    m_changed = true;
}

void ResourceFile::Renumber(ResourceEntry* entry, int16_t id)
{
    const int16_t old_id = std::exchange(entry->id, id);
    Reindex(entry->type, old_id);
    Reindex(entry->type, id);
}

void ResourceFile::Reindex(OSType type, int16_t id)
{
    m_by_id.erase(id_key(type, id));
    if (const TypeList* list = FindType(type))
        for (const std::unique_ptr<ResourceEntry>& entry : list->entries)
            m_by_id.emplace(id_key(type, entry->id), entry.get());
}

bool ResourceFile::ReadData(const ResourceEntry& entry, uint8_t* data) const
{
    if (!entry.newer_data)
        return entry.offset >= 0 && read_exactly(m_descriptor, entry.offset, data, entry.size);
    std::ranges::copy(*entry.newer_data, data);
    return true;
}

void ResourceFile::SetData(ResourceEntry* entry, std::vector<uint8_t> data)
{
    std::vector<uint8_t> old(data.size());
    if (entry->size == data.size() && ReadData(*entry, old.data()) && old == data)
        return;
    entry->size = uint32_t(data.size());
    entry->newer_data = std::move(data);
    m_changed = true;
}

bool ResourceFile::Create(const std::string& path)
{
    std::vector<uint8_t> bytes;
    Layout layout;
    layout.map_length = kMapHeaderSize + 2;
    layout.AppendTo(bytes);
    bytes.resize(size_t(kHeaderSize));
    layout.AppendTo(bytes);
    bytes.resize(bytes.size() + 8);
    append_big16(bytes, kMapHeaderSize);
    append_big16(bytes, kMapHeaderSize + 2);
    append_big16(bytes, 0xFFFF); // types - 1
    FileReplacement replacement(path);
    replacement.Write(bytes);
    return replacement.Finish();
}

bool ResourceFile::Revert()
{
    m_types.clear();
    m_by_id.clear();
    m_changed = false;
    return ReadMap();
}

bool ResourceFile::HasKnownMap() const
{
    return m_map && read_map_bytes(m_descriptor) == m_map;
}

bool ResourceFile::WasReplaced() const
{
    struct stat ours = {}, theirs = {};
    return stat(m_path.c_str(), &theirs) == 0 && (fstat(m_descriptor, &ours) != 0 || ours.st_ino != theirs.st_ino ||
                                                  ours.st_dev != theirs.st_dev || !HasKnownMap());
}

bool ResourceFile::Renew()
{
    Err error = 0;
    const std::unique_ptr<ResourceFile> theirs = Open(m_path, m_writable, &error); // whether it is sound
    if (!theirs)
        return false;
    std::swap(m_descriptor, theirs->m_descriptor);
    return Revert();
}

Err ResourceFile::Write()
{
    if (!HasKnownMap()) // records would be taken from where others are
        return kFileIOFailed;
    if (access(m_path.c_str(), F_OK) != 0 && !is_disk_there(m_descriptor, m_path))
        return kFileNotFound;
    std::vector<int64_t> places; // in the data
    FileReplacement replacement(m_path);
    replacement.Write(std::vector<uint8_t>(size_t(kHeaderSize)));
    int64_t position = 0;

    bool readable = true;
    ForEach([&](const ResourceEntry& entry) {
        std::vector<uint8_t> record;
        append_big32(record, entry.size);
        record.resize(4 + size_t(entry.size));
        readable = readable && ReadData(entry, record.data() + 4);
        replacement.Write(record);
        places.push_back(position);
        position += int64_t(record.size());
    });
    if (!readable)
        return kFileIOFailed;
    if (position > kLongestData)
        return kAddResourceFailed;

    // The map: types, then their records, then the names.
    std::vector<uint8_t> types;
    std::vector<uint8_t> references;
    std::vector<uint8_t> names;
    const size_t types_size = 2 + 8 * m_types.size();
    append_big16(types, uint32_t(m_types.size()) - 1);
    auto place = places.begin();
    for (const TypeList& list : m_types) {
        append_big32(types, list.type);
        append_big16(types, uint32_t(list.entries.size()) - 1);
        append_big16(types, uint32_t(types_size + references.size()));
        if (types_size + references.size() > 0xFFFF)
            return kAddResourceFailed;
        for (const std::unique_ptr<ResourceEntry>& entry : list.entries) {
            append_big16(references, uint16_t(entry->id));
            append_big16(references, entry->name ? uint32_t(names.size()) : kNoName);
            append_big32(references,
                         uint32_t(entry->attributes & ~kResourceChanged) << kPlaceBits | uint32_t(*place & kPlaceMask));
            append_big32(references, uint32_t(*place >> kPlaceBits));
            ++place;
            if (!entry->name)
                continue;
            if (names.size() >= kNoName)
                return kAddResourceFailed;
            names.push_back(uint8_t(entry->name->size()));
            names.insert(names.end(), entry->name->begin(), entry->name->end());
        }
    }
    const size_t names_offset = kMapHeaderSize + types.size() + references.size();
    if (names_offset > 0xFFFF)
        return kAddResourceFailed;

    Layout layout;
    layout.map_offset += uint32_t(position);
    layout.data_length = uint32_t(position);
    layout.map_length = uint32_t(names_offset + names.size());
    std::vector<uint8_t> map;
    layout.AppendTo(map);
    map.resize(24);
    append_big16(map, kMapHeaderSize);
    append_big16(map, uint32_t(names_offset));
    for (const std::vector<uint8_t>* part : {&types, &references, &names})
        map.insert(map.end(), part->begin(), part->end());
    replacement.Write(map);
    std::vector<uint8_t> header;
    layout.AppendTo(header);
    replacement.WriteAt(0, header);
    if (!replacement.Finish())
        return kFileIOFailed;

    const int descriptor = open(m_path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return open_error();
    close(std::exchange(m_descriptor, descriptor));
    header.insert(header.end(), map.begin(), map.end());
    m_map = std::move(header);
    place = places.begin();
    ForEach([&](ResourceEntry& entry) {
        entry.offset = kHeaderSize + *place + 4;
        entry.newer_data.reset();
        ++place;
    });
    m_changed = false;
    return 0;
}
