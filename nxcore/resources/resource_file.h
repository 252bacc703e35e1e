#pragma once

#include "nxcore/files/file.h"
#include "nxcore/resources/resource.h"

#include <cstdint>
#include <memory>
#include <vector>

class TNxProgress
{
public:
    virtual ~TNxProgress() = default;
    virtual void Start(const TNxString& text, int32_t maximum) = 0;
    virtual void SetProgress(int32_t value) = 0;
};

// The map of a file in the classic resource format. Resources are loaded when they are asked for; changes reach the
// disk with UpdateResFile. Operations answer a code of result.h.
class TNxResourceFile
{
public:
    // Null when the file cannot be read or its map leads outside it.
    static std::unique_ptr<TNxResourceFile> Open(const TNxStringUTF8& path);
    ~TNxResourceFile();
    TNxResourceFile(const TNxResourceFile&) = delete;
    TNxResourceFile& operator=(const TNxResourceFile&) = delete;

    // Both raise the resource's references by one.
    int32_t GetResource(uint32_t type, int16_t id, TNxResource*& out, bool loadData);
    int32_t GetNamedResource(uint32_t type, const TNxString& name, TNxResource*& out, bool loadData);

    int32_t AddResource(TNxResource& resource); // a detached one
    int16_t UniqueResourceID(uint32_t type) const;
    int32_t UpdateResFile(TNxProgress* progress); // writes nothing when nothing changed

    // Text `index`, from 1, of the text list `id`; a file that lacks the list asks the next one.
    int32_t GetIndexedString(TNxString& out, int16_t id, int16_t index);
    void SetNextFile(TNxResourceFile* next) { next_ = next; }

    // The file that GetCurrentIndexedString asks; none at start.
    static void InitCurrentRessourceFile();
    static void SetCurrent(TNxResourceFile* file);
    static int32_t GetCurrentIndexedString(TNxString& out, int16_t id, int16_t index);
    static void ShutDown();

private:
    friend class TNxResource;
    struct Entry;
    struct TypeList;

    explicit TNxResourceFile(NxRef<INxFile> file);
    bool ReadMap();
    Entry* Find(const TNxResource& resource);
    int32_t Load(Entry& entry, uint32_t type, bool loadData);
    int32_t Hand(Entry& entry, uint32_t type, TNxResource*& out, bool loadData);
    int32_t Drop(TNxResource& resource);

    NxRef<INxFile> file_;
    std::vector<TypeList> types_;
    uint32_t dataOffset_ = 0;
    uint16_t attributes_ = 0;
    bool rewrite_ = false;
    TNxResourceFile* next_ = nullptr;
};
