#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "riplib/tile.h"

class PagingFile;

// Owns the memory of all tiles. While the budget allows, a cell that needs memory gets a new tile, else the
// tile that was used least recently by any picture, whose pixels go to the paging file first.
class ITileManager
{
public:
    static ITileManager& instance();

    // --- Budget. It follows the machine's memory; beyond a share that is always granted, tiles take only what other
    // programs leave.

    uint64_t GetTotalMemForApp() const; // bytes that tiles may use
    uint64_t GetFreeMem() const;        // what is left of them
    uint32_t GetDesiredFreeMem() const; // what the program likes to keep for itself
    int get_n_tiles() const;            // tiles in use
    int get_tile_budget() const;
    int locked_tiles() const;
    int free_tiles() const; // in use, but without a picture

    // Makes room for that many bytes of the program's own; false when there is not enough.
    bool memory_prep(uint64_t bytes);
    int64_t free_mem(int64_t bytes); // the bytes given back to the system

    // To the system: all tiles without a picture, for when the program rests. Whole stretches go at once, which leaves
    // the system its large pages.
    void GiveBackFreeTiles();

    // --- Scratch memory: a tile of the caller's own, locked until it is given back.

    ITile* grab_tile();
    void ungrab_tile(ITile* tile);

    // --- Paging file

    // For the idle pass of the program: writes the changed tile that was not used for longest. False when
    // there is none, or no paging file yet. Also reports errors that other threads met.
    bool write_dirty_buffer();

    // States that the library sets and the program clears once it has told the user.
    bool GetTempFileOverflow() const; // the disk is full; memory still holds everything
    void SetTempFileOverflow(bool overflow);
    bool GetPixelsLost() const; // neither memory nor disk had room for a change
    void SetPixelsLost(bool lost);
    bool GetDiskError() const; // reading or writing the file failed
    void SetDiskError(bool error);
    bool GetTempFileOpen() const;

    // False: what is painted now would be lost, with all that the program can give up for it.
    bool HasRoomForChanges();

    // Grows when pixels are lost or cannot be read. Who makes a file of pictures compares it before and after.
    uint32_t GetFailures() const { return m_failures; }

    // --- Set-up, for IRIP and tests

    bool init_tiles(); // also done by the first picture
    bool IsInitialized() const;
    void cleanupTiles(); // at exit; pictures that are left lose their pixels and can still be disposed of

    static int BudgetFor(uint64_t physical_memory, int percent); // in tiles
    static int GrantedFor(uint64_t physical_memory);             // of these, whatever other programs need
    void SetPhysicalMemoryUsage(int percent);
    void SetPhysicalMemory(uint64_t bytes); // in place of what the machine has
    void SetTempFileFolder(const std::wstring& folder);
    void SetTempFileName(const std::wstring& name);
    void SetFreeMemoryRequestCallback(bool (*callback)());
    void SetReportErrorCallback(void (*callback)(int16_t code));

private:
    friend class IPictureDatabase;

    enum class WriteResult { written, no_room, failed };
    using StateLock = std::unique_lock<std::mutex>;

    ITileManager();
    ~ITileManager() = default;

    // A cell's tile, locked for the caller, from memory, disk or the constant value; or null.
    ITile* LockCell(IPictureDatabase& picture, ITileControl& control, Rect bounds, bool for_write, bool no_read);
    void ReadAhead(ITileControl& control);

    // Below, the caller holds the state lock.

    // These let go of the lock while they ask the program for room.
    ITile* ObtainTile(StateLock& lock);                               // a claimed tile
    ITile* WaitForTile(StateLock& lock, const ITileControl& control); // until it has its pixels; null: not in memory
    bool AttachTile(StateLock& lock, ITile& tile, IPictureDatabase& picture, ITileControl& control, Rect bounds,
                    bool no_read);
    bool HasRoomForChange(StateLock& lock);
    template <class Attempt>
    auto RetryWithMoreRoom(StateLock& lock, Attempt attempt) -> decltype(attempt());

    bool ReduceChanges(); // below the number of changed tiles that memory may hold
    ITile* OldestChangedTile(bool needs_no_slot = false);
    void NoteFailure(ITileControl& control, uint32_t flag);
    ITile* TakeTile(bool may_grow);
    ITile* FindFree();
    ITile* FindLeastRecent(bool allow_new_slots, std::span<ITile* const> refused);
    template <class CanLeave>
    void CollectOldest(const CanLeave& can_leave);
    ITile* CommitTile();
    void Decommit(std::span<ITile> tiles); // claimed ones without a picture, beside each other
    bool OthersLeaveMemory();
    void SetFree(ITile& tile, bool free);
    void Detach(ITile& tile);
    void ClearCell(ITileControl& control); // gives up its tile and its place on disk
    static void PlaceTile(ITileControl& control, IPictureDatabase& picture, Rect bounds);
    static void ExchangeCells(ITileControl& a, ITileControl& b); // all but the flags of undo
    WriteResult WriteTile(ITile& tile);
    bool WriteUnlockedTile(ITile& tile); // false when it is in use
    void UpdateBudget(StateLock& lock);
    int64_t FreeTiles(int64_t bytes);
    void ReportPendingError();

    mutable std::mutex m_state; // of tiles, controls and the paging file; pixels are guarded by locks on tiles
    std::mutex m_asking;        // one thread at a time asks the program to free something
    std::condition_variable m_tile_filled;
    ITile* m_tiles = nullptr; // room for the whole pool; the first `m_made` exist
    uint8_t* m_memory = nullptr;
    int m_made = 0;
    int m_first_uncommitted = 0;
    int m_first_free = 0; // no free tile lies before it
    int m_committed_end = 0;
    int m_pool_size = 0;
    int m_budget = 0;
    int m_in_use = 0;
    int m_free = 0;
    struct OldTile {
        ITile* tile;
        uint64_t use; // when it was found
    };
    std::vector<OldTile> m_oldest; // the next to leave, the oldest last
    int m_granted = 0;             // so many tiles may be in use before others are asked for memory again
    std::chrono::steady_clock::time_point m_next_request = {};
    int m_usage_percent = 75;
    uint64_t m_physical_memory = 0;
    std::unique_ptr<PagingFile> m_paging_file;
    std::atomic<bool> m_overflow = false;
    std::atomic<bool> m_pixels_lost = false;
    std::atomic<uint32_t> m_failures = 0;
    std::atomic<bool> m_disk_error = false;
    bool m_disk_full = false;
    bool m_overflow_reported = false;
    bool m_disk_error_reported = false;
    bool m_creation_reported = false;
    std::atomic<int16_t> m_pending_error = 0;
    bool (*m_free_memory)() = nullptr;
    void (*m_report_error)(int16_t) = nullptr;
};
