#pragma once

#include "platform/toolbox/types.h"

#include "tavolin/base/files/file_turn.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

// A file that keeps layers: an image portfolio, a pattern library or a nozzle library. It consists of pages, which
// hold records of any length or one tile of pixels each. What layers are as records stands in library_items.h.
//
// Changes are written at once, and what others wrote meanwhile counts: the program may run on two displays. What a
// damaged file says about itself is checked before use.
class AttrLibrary
{
public:
    static constexpr OSType portfolio_type = 'PICD', pattern_type = 'PATL', nozzle_type = 'NOZL';
    static constexpr int tile_side = 120; // pixels
    static constexpr int32_t page_size = 57856;

    // Of a record. Without a page there is none.
    struct Location {
        int32_t page = -1;
        int32_t offset = 0;

        explicit operator bool() const { return page >= 0; }
        friend bool operator==(const Location&, const Location&) = default;
    };
    struct Record {
        OSType type = 0;
        std::vector<uint8_t> payload; // high bytes first
    };

    // Replaces what is there by an empty library.
    static bool Create(const std::wstring& path, OSType type);

    // Null when it is none. A library that is open already is shared; one that cannot be written is read only.
    static std::shared_ptr<AttrLibrary> Open(const std::wstring& path);
    static bool IsOpen(const std::wstring& path);
    ~AttrLibrary();
    AttrLibrary(const AttrLibrary&) = delete;

    OSType GetType() const { return m_header.type; }
    const std::wstring& GetPath() const { return m_path; }
    std::wstring GetFileName() const;
    bool IsReadOnly() const { return m_read_only; }
    int GetItemCount() const { return m_header.items; }
    bool AddToItemCount(int change);
    bool ReachDisk(); // all that was written; only now a disk tells that it fails

    // Changes that belong together are made within one turn.
    class Turn : public FileTurn
    {
    public:
        explicit Turn(AttrLibrary& library) : FileTurn(library.StandAtPath(), library.m_turns)
        {
            if (IsFirst())
                library.ReadHeader();
        }
    };

    // --- Records
    Location AddRecord(OSType type, std::span<const uint8_t> payload); // none when it cannot be written
    std::optional<Record> ReadRecord(Location location) const;
    bool RewriteRecord(Location location, std::span<const uint8_t> payload); // in place; false: it has no room
    bool FreeRecord(Location location);                                      // false: it is still there
    std::vector<Location> FindRecords(OSType type) const;                    // in the order of the file

    // --- Tiles
    bool ReserveFreePages(int count);
    int32_t WriteTile(std::span<const uint32_t> pixels);           // into a page of its own; -1 when that fails
    bool ReadTile(int32_t page, std::span<uint32_t> pixels) const; // rows of `tile_side` pixels
    void FreePage(int32_t page);

private:
    struct Header {
        OSType type = 0;
        int32_t free_page = -1;
        int32_t free_pages = 0;
        int32_t next_run = -1;
        Location free_record;
        int32_t free_records = 0;
        int32_t items = 0;
        int32_t pages = 0;
    };
    struct RecordHeader {
        int32_t length = 0; // with itself
        OSType type = 0;
    };

    AttrLibrary(int file, std::wstring path, bool read_only)
        : m_file(file), m_path(std::move(path)), m_read_only(read_only)
    {
    }

    static std::optional<Header> HeaderOf(int file); // nothing: it is no library
    bool ReadHeader() const;
    int FollowPath() const; // where another file may lie now, as from a backup; the file
    int StandAtPath();      // the same before changes: a file that was deleted or moved away is there again
    bool WriteHeader();
    bool Read(int64_t place, std::span<uint8_t> bytes) const;
    bool Write(int64_t place, std::span<const uint8_t> bytes);
    int32_t ReadNumber(int64_t place) const; // -1 when it cannot be read
    bool WriteNumbers(int64_t place, std::initializer_list<int32_t> numbers);

    bool HoldsRecord(Location location) const;
    RecordHeader ReadRecordHeader(Location location) const; // a length of 0: there is no sound record
    Location ReadFreeLink(Location location) const;

    int32_t AddPages(int count);
    int32_t TakePage();
    int32_t StartRun(int pages);
    Location WriteIntoFreeRecord(std::span<const uint8_t> record);
    Location WriteIntoRunOfItsOwn(std::span<const uint8_t> record);
    bool PushFreeRecord(Location location, int32_t length);

    const int m_file;
    const std::wstring m_path;
    const bool m_read_only;
    mutable Header m_header; // as the file had it last
    int m_turns = 0;
    bool m_is_deleted = false; // and cannot be put back: what is written would go with the program
};
