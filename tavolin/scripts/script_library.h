#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

class ScriptStorage;

// The file that keeps scripts: a directory of entries, each a chain of pages, and perhaps a thumbnail. Changes are
// written at once, the data before the directory, so that a crash costs at most the script that was being recorded.
// Programs on several displays may share the file.
class ScriptLibrary : public std::enable_shared_from_this<ScriptLibrary>
{
public:
    static constexpr size_t thumbnail_size = 16392;

    // A library that is open already is shared. A missing or empty file becomes a new library; null for one that is
    // damaged or cannot be written.
    static std::shared_ptr<ScriptLibrary> Open(const std::wstring& path);
    ~ScriptLibrary();
    ScriptLibrary(const ScriptLibrary&) = delete;

    struct EntryFlags {
        static constexpr uint16_t Automatic = 1;
        static constexpr uint16_t BeingWritten = 0x100;
    };
    struct Entry {
        std::string name;
        uint16_t flags = 0;
        bool in_use = false;
        uint32_t time = 0; // seconds as GetDateTime tells them
        uint32_t size = 0;
        uint32_t first_page = 0;
        uint32_t thumbnail_page = 0;
        uint64_t serial = 0; // not in the file: no two entries have had the same
    };

    // Entries keep their index until they are deleted.
    std::vector<int> Entries();
    const Entry* Find(int index) const;     // null: there is none
    int FindNamed(const std::string& name); // -1: none
    // Whoever names a script wants to keep it: it is not automatic any longer.
    bool Rename(int index, const std::string& name);
    bool SetFlags(int index, uint16_t flags);
    bool Delete(int index); // not while it is being written

    std::vector<uint8_t> ReadThumbnail(int index) const; // empty: none
    bool WriteThumbnail(int index, std::span<const uint8_t> thumbnail);

    std::unique_ptr<ScriptStorage> WriteNew(const std::string& name); // null: no room
    std::unique_ptr<ScriptStorage> Read(int index);
    int64_t Room() const; // bytes that the disk has left

    // Puts other bytes in the place of a script. The old ones stay until the new ones are written; false: still there.
    bool Rewrite(int index, std::span<const uint8_t> script);

    // --- For the scripts themselves. Pages hold `page_room` bytes; page 0 is the directory.
    static constexpr uint32_t page_size = 65536;
    static constexpr uint32_t page_room = page_size - 8;
    uint32_t AddPage(uint32_t after, std::span<const uint8_t> bytes); // 0: the disk is full
    bool RewritePage(uint32_t page, uint32_t next, std::span<const uint8_t> bytes);
    bool ReadPage(uint32_t page, uint32_t& next, std::vector<uint8_t>& bytes) const;
    bool UpdateEntry(int index, const Entry& entry);

private:
    ScriptLibrary(int descriptor, std::wstring path) : m_file(descriptor), m_where(std::move(path)) {}
    bool Create();
    bool Load();
    void Refresh();    // what other programs changed
    int StandAtPath(); // before changes: what took its place there, as from a backup, is joined with it; the file
    bool TakeScriptsOf(const std::string& other); // false: there is no room for all of them
    bool IsStill(int index);                      // the entry that it was, after that
    void ReadCounts();
    void EndAbandonedScripts();
    bool WriteHeader();
    // The page of the thumbnail, with the name where the directory has no room for it.
    bool WriteThumbnailPage(Entry& entry, std::span<const uint8_t> thumbnail);
    void ReadLongName(Entry& entry) const;
    uint32_t TakePage();
    void FreePages(uint32_t first);
    int FreeSlot();

    const int m_file;
    int m_turns = 0;
    const std::wstring m_where;
    uint32_t m_page_count = 1;
    uint32_t m_first_free_page = 0;
    std::vector<Entry> m_entries;     // by slot, from 1; slot 0 is the header
    std::vector<uint8_t> m_directory; // page 0, as it was read or written last
};

// The library that new scripts go to; null: none is open.
std::shared_ptr<ScriptLibrary>& current_script_library();
