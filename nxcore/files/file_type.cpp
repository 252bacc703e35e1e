#include "nxcore/files/file_type.h"

#include <algorithm>

void TNxFileType::AddPlatformType(uint32_t code)
{
    if (!HasPlatformType(code))
        codes_.push_back(code);
}

bool TNxFileType::HasPlatformType(uint32_t code) const
{
    return std::ranges::find(codes_, code) != codes_.end();
}

const TNxFileType* TNxFileTypeList::FindNxFileType(const TNxFile& file) const
{
    uint32_t code = 0;
    file.GetTypeCode(code);
    const auto found = std::ranges::find_if(types_, [code](const auto& type) { return type.HasPlatformType(code); });
    return found == types_.end() ? nullptr : &*found;
}

const TNxFileType* TNxFileTypeList::FindByID(uint32_t id) const
{
    const auto found = std::ranges::find(types_, id, &TNxFileType::GetID);
    return found == types_.end() ? nullptr : &*found;
}
