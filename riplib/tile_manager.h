#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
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

    // --- Budget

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

    // --- Scratch memory: a tile of the caller's own, locked until it is given back.

    ITile* grab_tile();
    void ungrab_tile(ITile* tile);

    // Makes n tiles ready at once before a long run needs them.
    void virtual_reserve_pages(int n);

    // --- Paging file

    // For the idle pass of the program: writes the changed tile that was not used for longest. False when
    // there is none, or no paging file yet. Also reports errors that other threads met.
    bool write_dirty_buffer();

    // States that the library sets and the program clears once it has told the user.
    bool GetTempFileOverflow() const; // pixels were lost: neither memory nor disk had room
    void SetTempFileOverflow(bool overflow);
    bool GetDiskError() const; // reading or writing the file failed
    void SetDiskError(bool error);
    bool GetTempFileOpen() const;

    // --- Set-up, for IRIP and tests

    bool init_tiles();
    bool IsInitialized() const;
    void SetPhysicalMemoryUsage(int percent);
    void SetPhysicalMemory(uint64_t bytes); // in place of what the machine has
    void cleanupTiles();                    // at exit, when all pictures are gone

private:
    ITileManager();
    ~ITileManager();
};
