#include "nxcore/memory/live_blocks.h"

#include <algorithm>
#include <cstdlib>

// The slot that holds an address, live or gone, or the empty slot where it belongs.
uintptr_t* LiveBlocks::Find(uintptr_t address) const
{
    size_t at = size_t((address >> 4) * 0x9E3779B97F4A7C15u >> 20);
    for (;; at++) {
        uintptr_t& slot = slots_[at & (size_ - 1)];
        if (slot == 0 || (slot & ~kFreed) == address)
            return &slot;
    }
}

bool LiveBlocks::Grow()
{
    const size_t newSize = std::max<size_t>(64, live_ * 4 > size_ ? size_ * 2 : size_);
    auto* newSlots = static_cast<uintptr_t*>(std::calloc(newSize, sizeof(uintptr_t)));
    if (!newSlots)
        return false;
    uintptr_t* const oldSlots = slots_;
    const size_t oldSize = size_;
    slots_ = newSlots;
    size_ = newSize;
    filled_ = live_;
    for (size_t i = 0; i < oldSize; i++) {
        if (oldSlots[i] && !(oldSlots[i] & kFreed))
            *Find(oldSlots[i]) = oldSlots[i];
    }
    std::free(oldSlots);
    return true;
}

bool LiveBlocks::Add(const void* block)
{
    std::lock_guard lock(guard_);
    if (filled_ * 2 >= size_ && !Grow())
        return false;
    uintptr_t* slot = Find(uintptr_t(block));
    if (*slot == 0)
        filled_++;
    *slot = uintptr_t(block);
    live_++;
    return true;
}

LiveBlocks::Removal LiveBlocks::Remove(const void* block)
{
    std::lock_guard lock(guard_);
    uintptr_t* slot = size_ ? Find(uintptr_t(block)) : nullptr;
    if (!slot || *slot == 0)
        return Removal::Unknown;
    if (*slot & kFreed)
        return Removal::FreedBefore;
    *slot |= kFreed;
    live_--;
    return Removal::Done;
}

bool LiveBlocks::Has(const void* block)
{
    std::lock_guard lock(guard_);
    return size_ && *Find(uintptr_t(block)) == uintptr_t(block);
}
