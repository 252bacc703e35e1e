#include "tavolin/scripts/script_storage.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/scripts/script_library.h"

bool ScriptStorage::Skip(int32_t count)
{
    std::array<uint8_t, 4096> unused;
    while (count > 0) {
        const int32_t part = std::min<int32_t>(count, unused.size());
        if (!Read({unused.data(), size_t(part)}))
            return false;
        count -= part;
    }
    return true;
}

bool MemoryScriptStorage::Write(std::span<const uint8_t> added)
try {
    m_bytes.insert(m_bytes.end(), added.begin(), added.end());
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

bool MemoryScriptStorage::Read(std::span<uint8_t> out)
{
    if (m_bytes.size() - size_t(m_position) < out.size()) {
        m_position = ScriptPosition(m_bytes.size());
        return false;
    }
    std::copy_n(m_bytes.begin() + m_position, out.size(), out.begin());
    m_position += ScriptPosition(out.size());
    return true;
}

bool MemoryScriptStorage::Seek(ScriptPosition target)
{
    if (target < 0 || size_t(target) > m_bytes.size())
        return false;
    m_position = target;
    return true;
}

ResourceScriptStorage::ResourceScriptStorage(const Place& where, int16_t first_new_id)
    : m_place(where), m_first_id(first_new_id), m_page_id(first_new_id)
{
    m_page.reserve(page_size);
}

std::unique_ptr<ResourceScriptStorage> ResourceScriptStorage::Open(const Place& place, int16_t id)
{
    const ResFileScope current(place.file);
    const Handle resource = Get1Resource(place.first_type, id);
    if (!resource)
        return nullptr;
    std::unique_ptr<ResourceScriptStorage> storage(new ResourceScriptStorage(place));
    storage->m_first_id = id;
    if (!storage->LoadPage(id))
        return nullptr;
    return storage;
}

bool ResourceScriptStorage::PageExists(int id) const
{
    const ResFileScope current(m_place.file);
    const bool loading = ResLoad();
    SetResLoad(false);
    const Handle resource = Get1Resource(TypeOf(id), int16_t(id));
    SetResLoad(loading);
    return resource != nullptr;
}

bool ResourceScriptStorage::LoadPage(int id)
{
    const ResFileScope current(m_place.file);
    const Handle resource = Get1Resource(TypeOf(id), int16_t(id));
    if (!resource || !*resource)
        return false;
    m_page.assign(*resource, *resource + GetHandleSize(resource));
    ReleaseResource(resource);
    m_page_id = id;
    m_offset = 0;
    return true;
}

bool ResourceScriptStorage::StorePage()
{
    const ResFileScope current(m_place.file);
    const Handle resource = NewHandle(int64_t(m_page.size()));
    if (!resource)
        return false;
    std::copy(m_page.begin(), m_page.end(), *resource);
    const uint8_t no_name[1] = {0};
    AddResource(resource, TypeOf(m_page_id), int16_t(m_page_id), no_name);
    if (ResError() != 0) {
        DisposeHandle(resource);
        return false;
    }
    WriteResource(resource);
    const bool written = ResError() == 0;
    ReleaseResource(resource);
    m_page.clear();
    ++m_page_id;
    return written;
}

bool ResourceScriptStorage::Write(std::span<const uint8_t> added)
{
    while (!added.empty()) {
        const size_t part = std::min(added.size(), size_t(page_size) - m_page.size());
        m_page.insert(m_page.end(), added.begin(), added.begin() + part);
        added = added.subspan(part);
        if (m_page.size() == size_t(page_size) && !StorePage())
            return false;
    }
    return true;
}

bool ResourceScriptStorage::Read(std::span<uint8_t> out)
{
    while (!out.empty()) {
        if (m_offset == m_page.size() && (!PageExists(m_page_id + 1) || !LoadPage(m_page_id + 1)))
            return false;
        const size_t part = std::min(out.size(), m_page.size() - m_offset);
        std::copy_n(m_page.begin() + m_offset, part, out.begin());
        out = out.subspan(part);
        m_offset += part;
        if (part == 0)
            return false;
    }
    return true;
}

ScriptPosition ResourceScriptStorage::Tell() const
{
    if (m_offset == m_page.size() && PageExists(m_page_id + 1))
        return ScriptPosition(m_page_id + 1) << 16;
    return ScriptPosition(m_page_id) << 16 | ScriptPosition(m_offset);
}

bool ResourceScriptStorage::Seek(ScriptPosition position)
{
    const int id = int(position >> 16);
    const size_t target = size_t(position & 0xFFFF);
    if (id != m_page_id && !LoadPage(id))
        return false;
    if (target > m_page.size())
        return false;
    m_offset = target;
    return true;
}

bool ResourceScriptStorage::Finish()
{
    return m_page.empty() || StorePage();
}

void ResourceScriptStorage::Discard()
{
    const ResFileScope current(m_place.file);
    for (int id = m_first_id; id < m_page_id; ++id)
        delete_resource(Get1Resource(TypeOf(id), int16_t(id)));
    UpdateResFile(m_place.file);
}

ScriptResourceFile::~ScriptResourceFile()
{
    CloseResFile(m_number);
}

ScriptPlace& current_script_place()
{
    static ScriptPlace place;
    return place;
}

bool StoredScript::Exists() const
{
    if (place.library) {
        const ScriptLibrary::Entry* const entry = place.library->Find(id);
        return entry && entry->serial == serial;
    }
    if (!place.file)
        return false;
    const ResFileScope current(place.file->Number());
    return Get1Resource('RECS', int16_t(id)) != nullptr;
}
