#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>

// The addresses of the large blocks in use: their memory goes back to the system when they are freed, so nothing in it
// can tell a second free from a first one. Lies in memory of its own, because the allocator stands on it.
class LiveBlocks
{
public:
    enum class Removal { Done, FreedBefore, Unknown };

    bool Add(const void* block); // false without memory
    Removal Remove(const void* block);
    bool Has(const void* block);

private:
    static constexpr uintptr_t kFreed = 1; // in the lowest bit of an address that has gone

    uintptr_t* Find(uintptr_t address) const;
    bool Grow();

    std::mutex m_guard;
    uintptr_t* m_slots = nullptr;
    size_t m_size = 0;   // a power of two
    size_t m_filled = 0; // slots in use, those of gone addresses too
    size_t m_live = 0;
};
