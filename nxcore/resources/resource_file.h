#pragma once

#include "nxcore/resources/resource.h"
#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <map>
#include <memory>

class ResourceFile;

class TNxProgress
{
public:
    virtual ~TNxProgress() = default;
    virtual void Start(const TNxString& text, int32_t maximum) = 0;
    virtual void SetProgress(int32_t value) = 0;
};

// A file in the classic resource format, whose resources are objects that several users share. Operations answer a
// code of result.h.
class TNxResourceFile
{
public:
    // Null when the file cannot be read or is damaged.
    static std::unique_ptr<TNxResourceFile> Open(const TNxStringUTF8& path);
    ~TNxResourceFile(); // its resources are detached, and end unless somebody still holds them
    TNxResourceFile(const TNxResourceFile&) = delete;
    TNxResourceFile& operator=(const TNxResourceFile&) = delete;

    // Both raise the resource's references by one.
    int32_t GetResource(uint32_t type, int16_t id, TNxResource*& out, bool loadData);
    int32_t GetNamedResource(uint32_t type, const TNxString& name, TNxResource*& out, bool loadData);

    int32_t AddResource(TNxResource& resource); // a detached one
    int16_t UniqueResourceID(uint32_t type) const;

    // Writes the file anew beside the old one; nothing when nothing changed. The progress may be null.
    int32_t UpdateResFile(TNxProgress* progress);

    // Text `index`, from 1, of the text list `id`. A file without the list asks the next one.
    int32_t GetIndexedString(TNxString& out, int16_t id, int16_t index);
    void SetNextFile(TNxResourceFile* next) { m_next = next; }

private:
    friend class TNxResource;

    explicit TNxResourceFile(std::unique_ptr<ResourceFile> file);
    int32_t Hand(ResourceEntry* entry, TNxResource*& out, bool loadData);
    int32_t Load(TNxResource& resource);
    void Detach(TNxResource& resource);

    std::unique_ptr<ResourceFile> m_file;
    std::map<ResourceEntry*, TNxResource*> m_loaded;
    TNxResourceFile* m_next = nullptr;
};
