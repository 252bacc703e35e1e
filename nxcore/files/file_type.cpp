#include "nxcore/files/file_type.h"

#include <algorithm>

void TNxFileType::AddPlatformType(uint32_t code)
{
    if (!HasPlatformType(code))
        m_codes.push_back(code);
}

bool TNxFileType::HasPlatformType(uint32_t code) const
{
    return std::ranges::find(m_codes, code) != m_codes.end();
}

const TNxFileType* TNxFileTypeList::FindNxFileType(const TNxFile& file) const
{
    uint32_t code = 0;
    file.GetTypeCode(code);
    const auto found = std::ranges::find_if(m_types, [code](const auto& type) { return type.HasPlatformType(code); });
    return found == m_types.end() ? nullptr : &*found;
}

const TNxFileType* TNxFileTypeList::FindByID(uint32_t id) const
{
    const auto found = std::ranges::find(m_types, id, &TNxFileType::GetID);
    return found == m_types.end() ? nullptr : &*found;
}
