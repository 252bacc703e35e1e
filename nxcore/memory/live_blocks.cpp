#include "nxcore/memory/live_blocks.h"

#include <algorithm>
#include <cstdlib>

// The slot that holds an address, live or gone, or the empty slot where it belongs.
uintptr_t* LiveBlocks::Find(uintptr_t address) const
{
    size_t at = size_t((address >> 4) * 0x9E3779B97F4A7C15u >> 20);
    for (;; at++) {
        uintptr_t& slot = m_slots[at & (m_size - 1)];
        if (slot == 0 || (slot & ~kFreed) == address)
            return &slot;
    }
}

bool LiveBlocks::Grow()
{
    const size_t newSize = std::max<size_t>(64, m_live * 4 > m_size ? m_size * 2 : m_size);
    auto* newSlots = static_cast<uintptr_t*>(std::calloc(newSize, sizeof(uintptr_t)));
    if (!newSlots)
        return false;
    uintptr_t* const oldSlots = m_slots;
    const size_t oldSize = m_size;
    m_slots = newSlots;
    m_size = newSize;
    m_filled = m_live;
    for (size_t i = 0; i < oldSize; i++) {
        if (oldSlots[i] && !(oldSlots[i] & kFreed))
            *Find(oldSlots[i]) = oldSlots[i];
    }
    std::free(oldSlots);
    return true;
}

bool LiveBlocks::Add(const void* block)
{
    std::lock_guard lock(m_guard);
    if (m_filled * 2 >= m_size && !Grow())
        return false;
    uintptr_t* slot = Find(uintptr_t(block));
    if (*slot == 0)
        m_filled++;
    *slot = uintptr_t(block);
    m_live++;
    return true;
}

LiveBlocks::Removal LiveBlocks::Remove(const void* block)
{
    std::lock_guard lock(m_guard);
    uintptr_t* slot = m_size ? Find(uintptr_t(block)) : nullptr;
    if (!slot || *slot == 0)
        return Removal::Unknown;
    if (*slot & kFreed)
        return Removal::FreedBefore;
    *slot |= kFreed;
    m_live--;
    return Removal::Done;
}

bool LiveBlocks::Has(const void* block)
{
    std::lock_guard lock(m_guard);
    return m_size && *Find(uintptr_t(block)) == uintptr_t(block);
}
