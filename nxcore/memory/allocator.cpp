#include "nxcore/memory/allocator.h"

#include "nxcore/memory/live_blocks.h"
#include "nxcore/memory/memory_reserve.h"
#include "nxcore/memory/result.h"
#include "nxcore/memory/small_blocks.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <malloc.h>

namespace
{

constinit std::atomic<int32_t> last_error = kNxGood;
constinit LiveBlocks large_blocks[16];

LiveBlocks& live_blocks(const void* block)
{
    return large_blocks[(uintptr_t(block) >> 4) * 0x9E3779B97F4A7C15u >> 60];
}

void* failed(int32_t code)
{
    last_error.store(code, std::memory_order_relaxed);
    return nullptr;
}

void* allocate_large(size_t size)
{
    void* block = nullptr;
    if (size <= PTRDIFF_MAX && memory_reserve::allows(size)) {
        block = std::malloc(size);
        if (!block && memory_reserve::give_up(size))
            block = std::malloc(size);
    }
    if (!block)
        return failed(kNxNoMemory);
    if (!live_blocks(block).Add(block)) {
        std::free(block);
        return failed(kNxNoMemory);
    }
    return block;
}

void free_large(void* block)
{
    switch (live_blocks(block).Remove(block)) {
    case LiveBlocks::Removal::Done:
        std::free(block);
        break;
    case LiveBlocks::Removal::FreedBefore:
        failed(kNxFreedAlready);
        break;
    case LiveBlocks::Removal::Unknown:
        failed(kNxNoMemory);
        break;
    }
}

// 0 when the block is not in use or not the allocator's.
size_t room_of(void* block)
{
    if (small_blocks::contains(block)) {
        switch (small_blocks::condition(block)) {
        case small_blocks::Condition::InUse:
            return small_blocks::room(block);
        case small_blocks::Condition::Free:
            failed(kNxFreedAlready);
            return 0;
        case small_blocks::Condition::NotABlock:
            break;
        }
    } else if (live_blocks(block).Has(block)) {
        return malloc_usable_size(block);
    }
    failed(kNxNoMemory);
    return 0;
}

} // namespace

void* Nxmalloc(size_t size)
{
    if (size == 0)
        return nullptr;
    if (size <= small_blocks::kLargest) [[likely]] {
        if (void* block = small_blocks::allocate(size)) [[likely]]
            return block;
    }
    return allocate_large(size);
}

void* NxnewMalloc(size_t size)
{
    return Nxmalloc(size);
}

void* NxnewArrayMalloc(size_t size)
{
    return Nxmalloc(size);
}

void* Nxcalloc(size_t count, size_t size)
{
    if (size && count > std::numeric_limits<size_t>::max() / size)
        return failed(kNxNoMemory);
    void* block = Nxmalloc(count * size);
    if (block)
        std::memset(block, 0, count * size);
    return block;
}

void* Nxrealloc(void* block, size_t size)
{
    if (!block)
        return Nxmalloc(size);
    if (size == 0) {
        Nxfree(block);
        return nullptr;
    }
    const size_t room = room_of(block);
    if (room == 0)
        return nullptr;
    if (size <= room && size > room / 2)
        return block;
    void* moved = Nxmalloc(size);
    if (!moved)
        return nullptr;
    std::memcpy(moved, block, std::min(size, room));
    Nxfree(block);
    return moved;
}

void Nxfree(void* block)
{
    if (!block)
        return;
    if (!small_blocks::contains(block))
        return free_large(block);
    switch (small_blocks::condition(block)) {
    case small_blocks::Condition::InUse:
        small_blocks::free(block);
        break;
    case small_blocks::Condition::Free:
        failed(kNxFreedAlready);
        break;
    case small_blocks::Condition::NotABlock:
        failed(kNxNoMemory);
        break;
    }
}

void NxdeleteFree(void* block)
{
    Nxfree(block);
}

void NxdeleteArrayFree(void* block)
{
    Nxfree(block);
}

int32_t NxMemError()
{
    return last_error.load(std::memory_order_relaxed);
}

bool NxMemoryRanShort()
{
    return memory_reserve::was_needed();
}

void Nxmemcpy(void* destination, const void* source, size_t count)
{
    if (count)
        std::memcpy(destination, source, count);
}

void Nxmemmove(void* destination, const void* source, size_t count)
{
    if (count)
        std::memmove(destination, source, count);
}

void Nxmemfill(uint32_t value, void* destination, size_t count)
{
    uint8_t* at = static_cast<uint8_t*>(destination);
    for (size_t words = count / sizeof(value); words > 0; words--, at += sizeof(value))
        std::memcpy(at, &value, sizeof(value));
    for (size_t rest = count % sizeof(value); rest > 0; rest--)
        *at++ = uint8_t(value);
}
