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

    int16_t GetID() const { return id_; }
    uint32_t GetType() const { return type_; }
    const TNxString& GetName() const { return name_; }
    bool IsDetached() const { return owner_ == nullptr; }

private:
    friend class TNxResourceFile;
    ~TNxResource() = default;

    TNxResourceFile* owner_ = nullptr;
    ResourceEntry* entry_ = nullptr; // in the owner's map
    const int16_t id_;
    const uint32_t type_;
    const TNxString255 name_;
    int32_t references_ = 1;
    bool loaded_ = true;   // `data` is what the resource holds
    bool changed_ = false; // since the file last took it
};
