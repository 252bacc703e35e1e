#pragma once

#include "nxcore/memory/result.h"
#include "nxcore/strings/byte_string.h"

#include <cstdint>
#include <vector>

class TNxResourceFile;

// One resource with its data: detached, it owns itself; listed in a file's map, it belongs to the file and ends with
// the last reference.
class TNxResource
{
public:
    // Detached, with one reference. Without data the block is zeroed.
    TNxResource(const void* data, uint32_t size, int16_t id, uint32_t type, const TNxString& name);

    int32_t ReleaseResource(); // kNxResourceNotChanged when the last reference goes while changes are unwritten
    int32_t Write();           // the data of a changed resource into its file
    int32_t Remove();          // takes it out of its file and detaches it

    std::vector<uint8_t> data;

    int16_t GetID() const { return id_; }
    uint32_t GetType() const { return type_; }
    const TNxString255& GetName() const { return name_; }
    bool IsDetached() const { return owner_ == nullptr; }

private:
    friend class TNxResourceFile;
    ~TNxResource() = default;

    TNxResourceFile* owner_ = nullptr;
    int16_t id_;
    uint32_t type_;
    int32_t references_ = 1;
    bool loaded_ = true; // `data` holds what the file has
    TNxString255 name_;
};
