#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "platform/toolbox/types.h"

// A picture is a grid of tiles. The record of a grid cell, its control, tells where the cell's pixels are:
// in memory, in the paging file, or nowhere, because all of them have one constant value.

class IPictureDatabase;
class ITileControl;
class ITileManager;

inline constexpr int tile_size = 240;                 // rows, and words in a row
inline constexpr int tile_mask_width = 4 * tile_size; // mask values in a row, four to a word
inline constexpr int tile_words = tile_size * tile_size;
inline constexpr int64_t tile_bytes = int64_t(tile_words) * 4;
inline constexpr int64_t tile_cost = tile_bytes + 32; // what a tile counts against the memory budget

// What the words of a picture mean. Colour pixels are 0xTTRRGGBB, TT the transparency (0 opaque).
// Masks are colour pictures as far as tiles go: each word holds four mask values in memory order.
enum tile_data_type : int32_t {
    tile_data_colour = 0,
    tile_data_integers = 2,
    tile_data_floats = 3,
    tile_data_packed_colour = 5,
};

// One tile's worth of memory. Tiles belong to the tile manager, which takes an unlocked tile away from
// its cell whenever it needs memory.
class alignas(64) ITile
{
public:
    // Rows of `tile_size` words, without gaps.
    uint32_t* GetData() const { return m_data; }
    uint32_t* GetRow(int row) const { return m_data + row * tile_size; }

    // Locks are counted: a tile stays where it is until each Lock has met its Unlock. Unlocking a tile
    // that is not locked does nothing. A tile fetched without a lock can be gone before it is locked
    // when other threads work on pictures: they use IPictureDatabase::lock_tile.
    void Lock();
    void Unlock();
    bool IsLocked() const;

    ITileControl* GetControl() const { return m_control; }
    IPictureDatabase* GetDatabase() const { return m_database; }
    Rect GetBounds() const { return m_bounds; } // pixels of the picture; masks count four to a pixel

    // The first words of the first rows in hexadecimal, or only their checksum.
    std::string GetDataAsText(int columns, int rows, bool checksum_only) const;

private:
    friend class IPictureDatabase;
    friend class ITileControl;
    friend class ITileManager;
    friend class LockedTile;
    friend class ShortUse;

    // In `m_holds`: the tile manager is moving this tile; locks taken meanwhile do not count.
    static constexpr uint32_t claimed = 0x4000'0000;

    inline bool TryLock(const ITileControl& owner); // false when the tile is not, or no longer, the owner's
    void EndLock() { m_holds.fetch_sub(1, std::memory_order_release); } // for who certainly has one
    bool TryClaim();                                                    // waits for short uses to end
    void EndClaim(bool keep_locked);

    // Advances with every tile that is brought in. Tiles used since then count as equally recent, so that
    // threads rarely write to each other's tiles.
    static inline std::atomic<uint64_t> clock = 1;
    void Stamp()
    {
        const uint64_t now = clock.load(std::memory_order_relaxed);
        if (m_last_use.load(std::memory_order_relaxed) != now)
            m_last_use.store(now, std::memory_order_relaxed);
    }

    // While the disk is full, changed pixels cannot leave memory. Who changes a tile then asks the tile manager first.
    static inline std::atomic<bool> changes_stay_in_memory = false;
    bool MayChange() const
    {
        return m_dirty.load(std::memory_order_relaxed) || !changes_stay_in_memory.load(std::memory_order_relaxed);
    }

    std::atomic<uint32_t> m_holds = 0;
    std::atomic<bool> m_dirty = false; // the pixels differ from the paging file
    bool m_free = true;
    bool m_committed = false; // the memory counts against the budget
    bool m_grabbed = false;
    std::atomic<uint64_t> m_last_use = 0; // 0: free, or worth nothing
    uint32_t* m_data = nullptr;
    ITileControl* m_control = nullptr;
    IPictureDatabase* m_database = nullptr;
    Rect m_bounds = {};
};

class ITileControl
{
public:
    enum Flags : uint32_t {
        constant = 0x8000,   // every pixel has the constant value
        owns_slot = 0x10000, // the cell has a place in the paging file
        undone = 0x20000,    // on an undo twin: the cell holds the saved pixels of the step
        aliased = 0x40000,   // not written since the step began; shares its place with the twin
        lost = 0x80000,      // a change found no memory: the pixels are not what they should be
        unread = 0x100000,   // the pixels could not be had when they were asked for last
    };

    ITileControl() = default;
    ITileControl(const ITileControl&) = delete;
    ITileControl& operator=(const ITileControl&) = delete;

    ITile* GetTile() const { return m_tile.load(std::memory_order_acquire); }
    bool GetFlag(uint32_t mask) const { return m_flags.load(std::memory_order_acquire) & mask; }
    void SetFlag(uint32_t mask) { m_flags.fetch_or(mask, std::memory_order_acq_rel); }
    void ClearFlag(uint32_t mask) { m_flags.fetch_and(~mask, std::memory_order_acq_rel); }
    uint32_t GetFlags() const { return m_flags.load(std::memory_order_acquire); }

    bool IsConstant() const { return GetFlag(constant); }
    uint32_t GetConstValue() const { return m_constant_value.load(std::memory_order_relaxed); }
    bool IsAliased() const { return GetFlag(aliased); }

    bool IsUndone() const { return GetFlag(undone); }
    void SetUndone() { SetFlag(undone); }
    void ClearUndone() { ClearFlag(undone); }

    int64_t GetDiskAddr() const { return m_disk_address; } // 0: none

    // Who keeps something that was made of pixels learns here whether it still holds: it begins a period, reads the
    // pixels, and asks later whether they have changed since.
    static uint64_t BeginPeriod() { return period.fetch_add(1, std::memory_order_relaxed) + 1; }
    bool HasChangedSince(uint64_t begin) const { return m_last_change.load(std::memory_order_relaxed) >= begin; }

    // To be called before the pixels of the cell's tile are changed.
    void DirtyTile(ITile* tile)
    {
        if (GetFlag(constant | aliased))
            ClearFlag(constant | aliased);
        if (!tile->m_dirty.load(std::memory_order_relaxed))
            tile->m_dirty.store(true, std::memory_order_relaxed);
        NoteChange();
    }

private:
    friend class IPictureDatabase;
    friend class ITileManager;
    friend class ShortUse;

    void MakeConstant(uint32_t value);
    void NoteChange()
    {
        const uint64_t now = period.load(std::memory_order_relaxed);
        if (m_last_change.load(std::memory_order_relaxed) != now)
            m_last_change.store(now, std::memory_order_relaxed);
    }

    static inline std::atomic<uint64_t> period = 1;

    std::atomic<ITile*> m_tile = nullptr;
    std::atomic<uint32_t> m_flags = 0;
    std::atomic<uint32_t> m_constant_value = 0;
    int64_t m_disk_address = 0;
    std::atomic<uint64_t> m_last_change = period.load(std::memory_order_relaxed); // the period of it
};

inline bool ITile::TryLock(const ITileControl& owner)
{
    const uint32_t before = m_holds.fetch_add(1, std::memory_order_acquire);
    if (!(before & claimed) && owner.GetTile() == this)
        return true;
    EndLock();
    return false;
}
