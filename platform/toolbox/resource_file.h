#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

class ResourceFile;

// One record of an open file.
struct ResourceEntry {
    ResourceFile* file = nullptr;
    OSType type = 0;
    int16_t id = 0;
    uint8_t attributes = 0;
    std::optional<std::string> name;
    Handle handle = nullptr;                        // made by the first look-up
    uint32_t size = 0;                              // of the data that the file has or is about to get
    int64_t offset = -1;                            // in the file on disk
    std::optional<std::vector<uint8_t>> newer_data; // until the file is written
};

// A file of records on disk: a header of 256 bytes, the data of every record behind its length, and
// a map of types, records and names; all numbers have their high byte first.
class ResourceFile
{
public:
    // Null with a reason in `error` when the file cannot be opened or its map is damaged.
    static std::unique_ptr<ResourceFile> Open(const std::string& path, bool writable, Err* error);

    // A new file without records; false when it cannot be written.
    static bool Create(const std::string& path);

    ~ResourceFile();
    ResourceFile(const ResourceFile&) = delete;

    const std::string& Path() const { return m_path; }
    bool Writable() const { return m_writable; }

    ResourceEntry* Find(OSType type, int16_t id) const;
    ResourceEntry* FindNamed(OSType type, const std::string& name) const;
    ResourceEntry* FindIndexed(OSType type, int index) const; // from 0
    int Count(OSType type) const;

    ResourceEntry* Add(OSType type, int16_t id, std::optional<std::string> name);
    void Remove(ResourceEntry* entry); // destroys the entry
    void Renumber(ResourceEntry* entry, int16_t id);

    // Fills `data`, which has room for the entry's size.
    bool ReadData(const ResourceEntry& entry, uint8_t* data) const;

    void SetData(ResourceEntry* entry, std::vector<uint8_t> data);

    void MarkChanged() { m_changed = true; }
    bool Changed() const { return m_changed; }
    Err Write();              // everything, beside the file, then a rename
    bool Revert();            // to what was written last; all entries are new ones
    bool WasReplaced() const; // on disk, by another program, or written into; also when the disk was gone meanwhile
    bool Renew();             // to what that wrote, as Revert

    template <class Visit>
    void ForEach(Visit&& visit)
    {
        for (TypeList& list : m_types)
            for (const std::unique_ptr<ResourceEntry>& entry : list.entries)
                visit(*entry);
    }

private:
    struct TypeList {
        OSType type;
        std::vector<std::unique_ptr<ResourceEntry>> entries;
    };

    ResourceFile(std::string path, int descriptor, bool writable);
    bool ReadMap();
    bool ReadEntries(const std::vector<uint8_t>& map_bytes, int64_t file_size);
    bool HasKnownMap() const; // else nothing that was read about the file holds any more
    const TypeList* FindType(OSType type) const;
    ResourceEntry* Append(OSType type, int16_t id);
    void Reindex(OSType type, int16_t id);

    std::string m_path;
    int m_descriptor;
    bool m_writable;
    bool m_changed = false;
    std::optional<std::vector<uint8_t>> m_map; // as the disk had it last; nothing: it could not be read
    std::vector<TypeList> m_types;
    std::unordered_map<uint64_t, ResourceEntry*> m_by_id;
};
