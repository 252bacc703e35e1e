#pragma once

#include "tavolin/scripts/script_session.h"
#include "tavolin/scripts/stored_script.h"

#include <map>
#include <set>
#include <span>
#include <string>

struct canvas;

// Where the bytes of a script lie.
class ScriptStorage
{
public:
    virtual ~ScriptStorage() = default;

    virtual bool Write(std::span<const uint8_t> bytes) = 0;
    virtual bool Overwrite(std::span<const uint8_t>) { return false; }

    // All bytes or none; the position moves to the end when there are too few.
    virtual bool Read(std::span<uint8_t> bytes) = 0;
    virtual bool Skip(int32_t count);

    virtual ScriptPosition Tell() const = 0;
    virtual bool Seek(ScriptPosition position) = 0;

    virtual bool Flush() { return true; } // what gathered, for whoever reads the script before it ends
    virtual bool Finish() = 0;            // false: the end could not be written
    virtual void Discard() = 0;

    std::map<std::string, uint32_t> carried_items;     // the script has them in it, with this checksum
    int64_t carried_size = 0;                          // of pictures among them
    std::set<const canvas*> known_pictures;            // open ones that it has been in, or brings
    bool begins_with_all_in_hand = false;              // of the painter's, also what he had copied
    virtual int64_t Room() const { return INT64_MAX; } // for more

    virtual StoredScript Stored() const { return {}; } // the script that it is for others
    int32_t Id() const { return Stored().id; }

    static constexpr int32_t page_size = 65536;
};

class MemoryScriptStorage : public ScriptStorage
{
public:
    MemoryScriptStorage() = default;
    explicit MemoryScriptStorage(std::vector<uint8_t> script) : m_bytes(std::move(script)) {}

    const std::vector<uint8_t>& Bytes() const { return m_bytes; }

    bool Write(std::span<const uint8_t> added) override;
    bool Read(std::span<uint8_t> out) override;
    ScriptPosition Tell() const override { return m_position; }
    bool Seek(ScriptPosition target) override;
    bool Finish() override
    {
        m_bytes.shrink_to_fit();
        return true;
    }
    void Discard() override { m_bytes.clear(); }

private:
    std::vector<uint8_t> m_bytes;
    ScriptPosition m_position = 0;
};

// A chain of resources with consecutive ids: the first bears the script's name and has a type of its own.
class ResourceScriptStorage : public ScriptStorage
{
public:
    struct Place {
        int16_t file = -1;
        OSType first_type = 0;
        OSType page_type = 0;
        std::shared_ptr<ScriptResourceFile> kept_open = nullptr;
    };

    // A new script behind those that the file holds.
    ResourceScriptStorage(const Place& place, int16_t first_new_id);

    // An existing one; null when it is missing.
    static std::unique_ptr<ResourceScriptStorage> Open(const Place& place, int16_t id);

    StoredScript Stored() const override { return {{nullptr, m_place.kept_open}, m_first_id, 0}; }
    std::span<const uint8_t> CurrentPage() const { return m_page; }

    bool Write(std::span<const uint8_t> added) override;
    bool Read(std::span<uint8_t> out) override;
    ScriptPosition Tell() const override; // the resource's id in the upper half, the offset in the lower
    bool Seek(ScriptPosition position) override;
    bool Finish() override;
    void Discard() override;

private:
    explicit ResourceScriptStorage(const Place& where) : m_place(where) {}

    OSType TypeOf(int id) const { return id == m_first_id ? m_place.first_type : m_place.page_type; }
    bool PageExists(int id) const;
    bool LoadPage(int id);
    bool StorePage();

    Place m_place;
    int16_t m_first_id = 0;
    int m_page_id = 0; // of the page in memory
    std::vector<uint8_t> m_page;
    size_t m_offset = 0;
};

// A new one behind all others of the file.
std::unique_ptr<ScriptStorage> new_resource_script(const std::shared_ptr<ScriptResourceFile>& file);

// An entry of the open scripts library; null when there is none, or no room.
std::unique_ptr<ScriptStorage> new_library_script();
// Reads an entry that is still written, as far as it goes now.
std::unique_ptr<ScriptStorage> open_live_library_script(ScriptStorage& written);
