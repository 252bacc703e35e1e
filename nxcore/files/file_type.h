#pragma once

#include "nxcore/files/file.h"
#include "nxcore/strings/byte_string.h"

#include <cstdint>
#include <vector>

// A kind of document: an identifier and the type codes (see TNxCatalogInfo::fileType) that belong to it.
class TNxFileType
{
public:
    void SetID(uint32_t id) { m_id = id; }
    uint32_t GetID() const { return m_id; }
    void AddPlatformType(uint32_t code); // once
    bool HasPlatformType(uint32_t code) const;
    const std::vector<uint32_t>& GetPlatformTypes() const { return m_codes; }

    TNxString31 name;

private:
    std::vector<uint32_t> m_codes;
    uint32_t m_id = 0;
};

class TNxFileTypeList
{
public:
    void Add(const TNxFileType& type) { m_types.push_back(type); }
    const TNxFileType* FindNxFileType(const TNxFile& file) const; // the first that lists the file's type code
    const TNxFileType* FindByID(uint32_t id) const;

private:
    std::vector<TNxFileType> m_types;
};
