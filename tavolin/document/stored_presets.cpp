#include "tavolin/document/stored_presets.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/resource_records.h"

#include <algorithm>

namespace
{

struct MainFile : ResFileScope {
    MainFile() : ResFileScope(renewed_res_file(main_resource_file())) {}

    explicit operator bool() const { return main_resource_file() != -1; }
};

} // namespace

bool read_preset(OSType type, const std::string& name, std::span<uint8_t> record)
{
    const MainFile file;
    const Handle stored = file ? Get1NamedResource(type, PascalName(name).text) : nullptr;
    if (!stored || !*stored || GetHandleSize(stored) < int64_t(record.size()))
        return false;
    std::copy_n(*stored, record.size(), record.begin());
    return true;
}

bool write_preset(OSType type, const std::string& name, std::span<const uint8_t> record)
{
    const MainFile file;
    if (!file)
        return false;
    uint8_t text[256];
    string_to_pstring(name, text);
    Handle stored = Get1NamedResource(type, text);
    if (stored) {
        SetHandleSize(stored, int64_t(record.size()));
    } else {
        stored = NewHandle(int64_t(record.size()));
        AddResource(stored, type, Unique1ID(type), text);
    }
    if (!stored || GetHandleSize(stored) != int64_t(record.size()))
        return false;
    std::ranges::copy(record, *stored);
    ChangedResource(stored);
    UpdateResFile(main_resource_file());
    return ResError() == 0;
}

bool delete_preset(OSType type, const std::string& name)
{
    const MainFile file;
    const Handle stored = file ? Get1NamedResource(type, PascalName(name).text) : nullptr;
    if (!stored)
        return false;
    delete_resource(stored);
    UpdateResFile(main_resource_file());
    return true;
}

std::vector<std::string> preset_names(OSType type)
{
    const MainFile file;
    std::vector<std::string> names;
    for (int16_t i = 1; file && i <= CountResources(type); ++i) {
        uint8_t name[256] = {};
        GetResInfo(Get1IndResource(type, i), nullptr, nullptr, name);
        names.push_back(pstring_to_string(name));
    }
    std::ranges::sort(names);
    return names;
}
