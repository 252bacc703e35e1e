#include "nxcore/resources/resource_file.h"

#include "nxcore/resources/stream.h"
#include "platform/toolbox/resource_file.h"

#include <random>

namespace
{

constexpr uint32_t kTextList = 0x53545223; // 'STR#'
constexpr uint8_t kProtected = 0x08;

} // namespace

TNxResource::TNxResource(const void* bytes, uint32_t size, int16_t id, uint32_t type, const TNxString& name)
    : data(size), m_id(id), m_type(type), m_name(name)
{
    if (bytes)
        std::copy_n(static_cast<const uint8_t*>(bytes), size, data.begin());
}

int32_t TNxResource::ReleaseResource()
{
    if (m_references > 0 && --m_references > 0)
        return kNxGood;
    if (m_changed)
        return kNxResourceNotChanged;
    if (m_owner)
        m_owner->Detach(*this);
    delete this;
    return kNxGood;
}

int32_t TNxResource::Write()
{
    if (!m_owner)
        return kNxResourceNotFound;
    if (!m_changed || (m_entry->attributes & kProtected))
        return kNxResourceNotChanged;
    m_owner->m_file->SetData(m_entry, data);
    m_changed = false;
    return kNxGood;
}

int32_t TNxResource::Remove()
{
    if (!m_owner)
        return kNxGood;
    if (m_entry->attributes & kProtected)
        return kNxResourceProtected;
    // What is still in the file only must not be lost with its entry.
    if (const int32_t failure = m_owner->Load(*this))
        return failure;
    ResourceFile& file = *m_owner->m_file;
    ResourceEntry* entry = m_entry;
    m_owner->Detach(*this);
    file.Remove(entry);
    file.MarkChanged();
    m_changed = false;
    return kNxGood;
}

std::unique_ptr<TNxResourceFile> TNxResourceFile::Open(const TNxStringUTF8& path)
{
    Err error = 0;
    std::unique_ptr<ResourceFile> file = ResourceFile::Open(path, true, &error);
    if (!file)
        file = ResourceFile::Open(path, false, &error);
    return std::unique_ptr<TNxResourceFile>(file ? new TNxResourceFile(std::move(file)) : nullptr);
}

TNxResourceFile::TNxResourceFile(std::unique_ptr<ResourceFile> file) : m_file(std::move(file)) {}

TNxResourceFile::~TNxResourceFile()
{
    while (!m_loaded.empty()) {
        TNxResource* resource = m_loaded.begin()->second;
        Detach(*resource);
        resource->m_changed = false;
        if (resource->m_references == 0)
            delete resource;
    }
}

void TNxResourceFile::Detach(TNxResource& resource)
{
    m_loaded.erase(resource.m_entry);
    resource.m_owner = nullptr;
    resource.m_entry = nullptr;
}

int32_t TNxResourceFile::Load(TNxResource& resource)
{
    if (resource.m_loaded)
        return kNxGood;
    std::vector<uint8_t> bytes(resource.m_entry->size);
    if (!m_file->ReadData(*resource.m_entry, bytes.data()))
        return kNxIoFailure;
    resource.data = std::move(bytes);
    resource.m_loaded = true;
    return kNxGood;
}

int32_t TNxResourceFile::Hand(ResourceEntry* entry, TNxResource*& out, bool loadData)
{
    if (!entry)
        return kNxResourceNotFound;
    TNxResource*& resource = m_loaded[entry];
    if (!resource) {
        resource = new TNxResource(nullptr, 0, entry->id, entry->type, TNxString255(entry->name.value_or("")));
        resource->m_owner = this;
        resource->m_entry = entry;
        resource->m_references = 0;
        resource->m_loaded = false;
    }
    if (const int32_t failure = loadData ? Load(*resource) : int32_t(kNxGood))
        return failure;
    resource->m_references++;
    out = resource;
    return kNxGood;
}

int32_t TNxResourceFile::GetResource(uint32_t type, int16_t id, TNxResource*& out, bool loadData)
{
    return Hand(m_file->Find(type, id), out, loadData);
}

int32_t TNxResourceFile::GetNamedResource(uint32_t type, const TNxString& name, TNxResource*& out, bool loadData)
{
    return Hand(m_file->FindNamed(type, std::string(name.View())), out, loadData);
}

int32_t TNxResourceFile::AddResource(TNxResource& resource)
{
    if (resource.m_owner)
        return kNxResourceListed;
    const std::string name(resource.m_name.View());
    resource.m_owner = this;
    resource.m_entry =
        m_file->Add(resource.m_type, resource.m_id, name.empty() ? std::nullopt : std::optional<std::string>(name));
    resource.m_changed = true;
    m_loaded[resource.m_entry] = &resource;
    m_file->SetData(resource.m_entry, resource.data);
    return kNxGood;
}

int16_t TNxResourceFile::UniqueResourceID(uint32_t type) const
{
    static std::minstd_rand random;
    constexpr uint32_t kHighest = 0x3FFF;
    uint32_t id = random() & kHighest;
    while (m_file->Find(type, int16_t(id)))
        id = (id + 1) & 0x7FFF;
    return int16_t(id);
}

int32_t TNxResourceFile::UpdateResFile(TNxProgress* progress)
{
    for (const auto& [entry, resource] : m_loaded)
        if (resource->m_changed)
            resource->Write();
    if (!m_file->Changed())
        return kNxGood;
    if (progress)
        progress->Start(TNxString31("Writing resource file"), 100);
    const bool written = m_file->Write() == 0;
    if (progress)
        progress->SetProgress(100);
    return written ? int32_t(kNxGood) : int32_t(kNxIoFailure);
}

int32_t TNxResourceFile::GetIndexedString(TNxString& out, int16_t id, int16_t index)
{
    TNxResource* list = nullptr;
    if (GetResource(kTextList, id, list, true) != kNxGood)
        return m_next ? m_next->GetIndexedString(out, id, index) : int32_t(kNxResourceNotFound);
    TNxResourceStream stream(*list);
    int16_t count = 0;
    stream >> count;
    const bool listed = index > 0 && index <= count;
    TNxString255 text;
    for (int16_t i = 0; listed && i < index; i++)
        stream >> text;
    const bool found = listed && stream.state == TNxiostream::kGood;
    list->ReleaseResource();
    if (!found)
        return kNxResourceNotFound;
    out = text;
    return kNxGood;
}
