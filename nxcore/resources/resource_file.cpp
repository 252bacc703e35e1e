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
    : data(size), id_(id), type_(type), name_(name)
{
    if (bytes)
        std::copy_n(static_cast<const uint8_t*>(bytes), size, data.begin());
}

int32_t TNxResource::ReleaseResource()
{
    if (references_ > 0 && --references_ > 0)
        return kNxGood;
    if (changed_)
        return kNxResourceNotChanged;
    if (owner_)
        owner_->Detach(*this);
    delete this;
    return kNxGood;
}

int32_t TNxResource::Write()
{
    if (!owner_)
        return kNxResourceNotFound;
    if (!changed_ || (entry_->attributes & kProtected))
        return kNxResourceNotChanged;
    owner_->file_->SetData(entry_, data);
    changed_ = false;
    return kNxGood;
}

int32_t TNxResource::Remove()
{
    if (!owner_)
        return kNxGood;
    if (entry_->attributes & kProtected)
        return kNxResourceProtected;
    // What is still in the file only must not be lost with its entry.
    if (const int32_t failure = owner_->Load(*this))
        return failure;
    ResourceFile& file = *owner_->file_;
    ResourceEntry* entry = entry_;
    owner_->Detach(*this);
    file.Remove(entry);
    file.MarkChanged();
    changed_ = false;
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

TNxResourceFile::TNxResourceFile(std::unique_ptr<ResourceFile> file) : file_(std::move(file)) {}

TNxResourceFile::~TNxResourceFile()
{
    while (!loaded_.empty()) {
        TNxResource* resource = loaded_.begin()->second;
        Detach(*resource);
        resource->changed_ = false;
        if (resource->references_ == 0)
            delete resource;
    }
}

void TNxResourceFile::Detach(TNxResource& resource)
{
    loaded_.erase(resource.entry_);
    resource.owner_ = nullptr;
    resource.entry_ = nullptr;
}

int32_t TNxResourceFile::Load(TNxResource& resource)
{
    if (resource.loaded_)
        return kNxGood;
    std::vector<uint8_t> bytes(resource.entry_->size);
    if (!file_->ReadData(*resource.entry_, bytes.data()))
        return kNxIoFailure;
    resource.data = std::move(bytes);
    resource.loaded_ = true;
    return kNxGood;
}

int32_t TNxResourceFile::Hand(ResourceEntry* entry, TNxResource*& out, bool loadData)
{
    if (!entry)
        return kNxResourceNotFound;
    TNxResource*& resource = loaded_[entry];
    if (!resource) {
        resource = new TNxResource(nullptr, 0, entry->id, entry->type, TNxString255(entry->name.value_or("")));
        resource->owner_ = this;
        resource->entry_ = entry;
        resource->references_ = 0;
        resource->loaded_ = false;
    }
    if (const int32_t failure = loadData ? Load(*resource) : int32_t(kNxGood))
        return failure;
    resource->references_++;
    out = resource;
    return kNxGood;
}

int32_t TNxResourceFile::GetResource(uint32_t type, int16_t id, TNxResource*& out, bool loadData)
{
    return Hand(file_->Find(type, id), out, loadData);
}

int32_t TNxResourceFile::GetNamedResource(uint32_t type, const TNxString& name, TNxResource*& out, bool loadData)
{
    return Hand(file_->FindNamed(type, std::string(name.View())), out, loadData);
}

int32_t TNxResourceFile::AddResource(TNxResource& resource)
{
    if (resource.owner_)
        return kNxResourceListed;
    const std::string name(resource.name_.View());
    resource.owner_ = this;
    resource.entry_ =
        file_->Add(resource.type_, resource.id_, name.empty() ? std::nullopt : std::optional<std::string>(name));
    resource.changed_ = true;
    loaded_[resource.entry_] = &resource;
    file_->SetData(resource.entry_, resource.data);
    return kNxGood;
}

int16_t TNxResourceFile::UniqueResourceID(uint32_t type) const
{
    static std::minstd_rand random;
    constexpr uint32_t kHighest = 0x3FFF;
    uint32_t id = random() & kHighest;
    while (file_->Find(type, int16_t(id)))
        id = (id + 1) & 0x7FFF;
    return int16_t(id);
}

int32_t TNxResourceFile::UpdateResFile(TNxProgress* progress)
{
    for (const auto& [entry, resource] : loaded_)
        if (resource->changed_)
            resource->Write();
    if (!file_->Changed())
        return kNxGood;
    if (progress)
        progress->Start(TNxString31("Writing resource file"), 100);
    const bool written = file_->Write() == 0;
    if (progress)
        progress->SetProgress(100);
    return written ? int32_t(kNxGood) : int32_t(kNxIoFailure);
}

int32_t TNxResourceFile::GetIndexedString(TNxString& out, int16_t id, int16_t index)
{
    TNxResource* list = nullptr;
    if (GetResource(kTextList, id, list, true) != kNxGood)
        return next_ ? next_->GetIndexedString(out, id, index) : int32_t(kNxResourceNotFound);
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
