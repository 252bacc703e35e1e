#include "tavolin/document/thread_scratch.h"

#include "riplib/rip.h"

#include <omp.h>

#include <array>
#include <memory>
#include <new>
#include <vector>

namespace
{

constexpr int rows_per_thread = 4;
constexpr size_t tiles_per_thread = 5;

struct ThreadRows {
    int capacity = 0;
    std::vector<std::unique_ptr<uint32_t[]>> blocks;
};

ThreadRows& thread_rows()
{
    static ThreadRows rows;
    return rows;
}

uint32_t* thread_row(int index)
{
    const ThreadRows& rows = thread_rows();
    const size_t thread = omp_get_thread_num();
    return thread < rows.blocks.size() ? rows.blocks[thread].get() + size_t(index) * rows.capacity : nullptr;
}

std::vector<std::array<ITile*, tiles_per_thread>>& grabbed_tiles()
{
    static std::vector<std::array<ITile*, tiles_per_thread>> tiles(scratch_thread_count());
    return tiles;
}

} // namespace

int scratch_thread_count()
{
    static const int count = omp_get_max_threads();
    return count;
}

bool ensure_thread_row_buffers(int capacity)
{
    ThreadRows& rows = thread_rows();
    rows.blocks.clear();
    rows.capacity = 0;
    for (int thread = 0; thread < scratch_thread_count(); ++thread) {
        rows.blocks.emplace_back(new (std::nothrow) uint32_t[size_t(rows_per_thread) * capacity]);
        if (!rows.blocks.back()) {
            rows.blocks.clear();
            return false;
        }
    }
    rows.capacity = capacity;
    return true;
}

int thread_row_buffer_capacity()
{
    return thread_rows().capacity;
}

uint32_t* thread_row_buffer0()
{
    return thread_row(0);
}

uint32_t* thread_row_buffer1()
{
    return thread_row(1);
}

uint32_t* thread_row_buffer2()
{
    return thread_row(2);
}

uint32_t* thread_row_buffer3()
{
    return thread_row(3);
}

bool ensure_thread_tiles()
{
    for (auto& tiles : grabbed_tiles())
        for (ITile*& tile : tiles) {
            if (!tile)
                tile = RIP_instance().GetTileManager().grab_tile();
            if (!tile)
                return false;
        }
    return true;
}

void release_thread_tiles()
{
    for (auto& tiles : grabbed_tiles())
        for (ITile*& tile : tiles) {
            if (tile)
                RIP_instance().GetTileManager().ungrab_tile(tile);
            tile = nullptr;
        }
}

uint32_t* thread_tile(ThreadTile which)
{
    return grabbed_tiles()[omp_get_thread_num()][size_t(which)]->GetData();
}

bool init_thread_band_buffers()
{
    return ensure_thread_tiles();
}

void free_view_scratch()
{
    release_thread_tiles();
    thread_rows() = {};
}

bool free_memory_to_desired_level()
{
    ITileManager& tiles = RIP_instance().GetTileManager();
    return tiles.memory_prep(tiles.GetDesiredFreeMem());
}
