#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <memory>
#include <vector>

class INxFile;

// A snapshot of one mounted volume. Operations answer a code of result.h or an errno value.
class TNxVolume
{
public:
    static std::unique_ptr<TNxVolume> Create() { return std::make_unique<TNxVolume>(); }

    int32_t SetFromFile(const INxFile* file); // the volume that holds its folder
    int32_t SetFromPath(const TNxStringUTF8& path);

    bool isVolumeLocked = false; // nothing can be written
    bool isOptical = false;
    bool isRemote = false;
    bool isEjectable = false;
    bool isRamDisk = false;
    uint64_t freeBytes = 0; // for this user
    uint64_t usedBytes = 0;
    uint64_t totalBytes = 0;
    TNxStringUTF8 name; // where it is mounted
};

// The volumes that can hold files, as they are mounted when the walk starts.
class TNxVolumeIterator
{
public:
    static std::unique_ptr<TNxVolumeIterator> Create() { return std::make_unique<TNxVolumeIterator>(); }

    int32_t First(TNxVolume* out);
    int32_t Next(TNxVolume* out); // kNxEnd behind the last
    bool HasMore();

private:
    void List();

    bool m_restart = true;
    std::vector<TNxVolume> m_volumes;
    size_t m_next = 0;
};
