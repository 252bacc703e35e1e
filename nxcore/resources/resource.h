#pragma once

#include "nxcore/memory/result.h"
#include "nxcore/strings/byte_string.h"

#include <cstdint>
#include <vector>

class TNxResourceFile;
struct ResourceEntry;

// One resource with its data. Detached, it ends with its last reference; listed in a file, it belongs to the file.
class TNxResource
{
public:
    // Detached, with one reference. Without data the block is zeroed.
    TNxResource(const void* bytes, uint32_t size, int16_t id, uint32_t type, const TNxString& name);

    int32_t ReleaseResource(); // kNxResourceNotChanged when the last reference goes while changes are unwritten
    int32_t Write();           // hands changed data to the file, which UpdateResFile writes
    int32_t Remove();          // takes it out of its file and detaches it

    std::vector<uint8_t> data;

    int16_t GetID() const { return m_id; }
    uint32_t GetType() const { return m_type; }
    const TNxString& GetName() const { return m_name; }
    bool IsDetached() const { return m_owner == nullptr; }

private:
    friend class TNxResourceFile;
    ~TNxResource() = default;

    TNxResourceFile* m_owner = nullptr;
    ResourceEntry* m_entry = nullptr; // in the owner's map
    const int16_t m_id;
    const uint32_t m_type;
    const TNxString255 m_name;
    int32_t m_references = 1;
    bool m_loaded = true;   // `data` is what the resource holds
    bool m_changed = false; // since the file last took it
};
