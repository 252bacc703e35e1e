#include "tavolin/base/toolbox/resource_records.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/toolbox/pascal_strings.h"

#include <algorithm>

ResFileScope::ResFileScope(int16_t file) : m_before(CurResFile())
{
    UseResFile(file);
}

ResFileScope::~ResFileScope()
{
    UseResFile(m_before);
}

int16_t open_res_file_once(const std::wstring& path, bool writable)
{
    const int16_t open = ResourceFileAlreadyOpenW(path);
    return open != -1 ? open : OpenResFileW(path, writable ? kChangeResources : kReadResources);
}

int16_t open_res_file_for_change(const std::wstring& path)
{
    const ResFileScope as_before(CurResFile());
    const int16_t file = OpenResFileW(path, kChangeResources);
    return file != -1 ? file : OpenResFileW(path, kReadResources);
}

int16_t renewed_res_file(int16_t file)
{
    if (file != -1)
        RenewResFile(file);
    return file;
}

std::optional<std::vector<uint8_t>> read_resource_bytes(int16_t file, OSType type, int16_t id, size_t least_size)
{
    if (file == -1)
        return std::nullopt;
    const ResFileScope scope(file);
    const Handle record = Get1Resource(type, id);
    if (!record || !*record || size_t(GetHandleSize(record)) < least_size)
        return std::nullopt;
    return std::vector<uint8_t>(*record, *record + GetHandleSize(record));
}

bool put_resource_handle(int16_t file, Handle record, OSType type, int16_t& id, const std::string& name, bool replace)
{
    if (!record)
        return false;
    const ResFileScope scope(file == -1 ? CurResFile() : file);
    if (id < 0)
        id = Unique1ID(type);
    const Handle old = Get1Resource(type, id);
    if (old && !replace) {
        DisposeHandle(record);
        return false;
    }
    delete_resource(old);
    uint8_t text[256];
    string_to_pstring(name, text);
    AddResource(record, type, id, text);
    if (ResError()) {
        DisposeHandle(record);
        return false;
    }
    return true;
}

bool put_resource_bytes(int16_t file, std::span<const uint8_t> record, OSType type, int16_t& id,
                        const std::string& name, bool replace)
{
    const Handle copy = NewHandle(int64_t(record.size()));
    if (!copy)
        return false;
    std::ranges::copy(record, *copy);
    return put_resource_handle(file, copy, type, id, name, replace);
}

static bool update(int16_t file)
{
    UpdateResFile(file == -1 ? CurResFile() : file);
    return ResError() == 0;
}

bool write_resource_handle(int16_t file, Handle record, OSType type, int16_t& id, const std::string& name, bool replace)
{
    return put_resource_handle(file, record, type, id, name, replace) && update(file);
}

bool write_resource_bytes(int16_t file, std::span<const uint8_t> record, OSType type, int16_t& id,
                          const std::string& name, bool replace)
{
    return put_resource_bytes(file, record, type, id, name, replace) && update(file);
}

bool save_resource_file(int16_t file)
{
    if (update(file))
        return true;
    RevertResFile(file);
    return false;
}

void delete_resource(Handle record)
{
    if (!record)
        return;
    RemoveResource(record);
    DisposeHandle(record);
}

int16_t count_resources_in(int16_t file, OSType type)
{
    if (file == -1)
        return 0;
    const ResFileScope scope(file);
    return CountResources(type);
}
