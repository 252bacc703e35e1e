#include "platform/toolbox/memory.h"

#include "platform/toolbox/handle_block.h"

#include <cstdlib>
#include <cstring>
#include <new>
#include <unistd.h>

namespace
{

constexpr Err kMemoryFull = -108;

thread_local Err t_last_error = 0;

// malloc gives blocks at multiples of 16. An empty block has an address too.
void* allocate(int64_t size, bool clear)
{
    void* block = nullptr;
    if (size >= 0)
        block = clear ? std::calloc(1, size_t(size) + (size == 0)) : std::malloc(size_t(size) + (size == 0));
    t_last_error = block ? 0 : kMemoryFull;
    return block;
}

Handle handle_for(void* data, int64_t size)
{
    if (!data)
        return nullptr;
    const Handle handle = new_empty_handle();
    if (!handle) {
        std::free(data);
        return nullptr;
    }
    *handle_block(handle) = {.data = static_cast<Ptr>(data), .size = size};
    return handle;
}

} // namespace

Handle new_empty_handle()
{
    HandleBlock* block = new (std::nothrow) HandleBlock;
    t_last_error = block ? 0 : kMemoryFull;
    return reinterpret_cast<Handle>(block);
}

Ptr NewPtr(int64_t size)
{
    return static_cast<Ptr>(allocate(size, false));
}

Ptr NewPtrClear(int64_t size)
{
    return static_cast<Ptr>(allocate(size, true));
}

void DisposePtr(Ptr block)
{
    std::free(block);
    t_last_error = 0;
}

Handle NewHandle(int64_t size)
{
    return handle_for(allocate(size, false), size);
}

Handle NewHandleClear(int64_t size)
{
    return handle_for(allocate(size, true), size);
}

void DisposeHandle(Handle handle)
{
    t_last_error = 0;
    if (!handle)
        return;
    HandleBlock* block = handle_block(handle);
    if (block->resource)
        forget_resource_handle(block->resource);
    std::free(block->data);
    delete block;
}

int64_t GetHandleSize(Handle handle)
{
    t_last_error = 0;
    return handle ? handle_block(handle)->size : 0;
}

void SetHandleSize(Handle handle, int64_t size)
{
    if (!handle || size < 0) {
        t_last_error = kMemoryFull;
        return;
    }
    HandleBlock* block = handle_block(handle);
    void* moved = std::realloc(block->data, size_t(size) + (size == 0));
    t_last_error = moved ? 0 : kMemoryFull;
    if (!moved)
        return;
    block->data = static_cast<Ptr>(moved);
    block->size = size;
}

Err PtrAndHand(const void* bytes, Handle handle, int64_t size)
{
    const int64_t before = GetHandleSize(handle);
    SetHandleSize(handle, before + size);
    if (t_last_error == 0 && size > 0)
        std::memcpy(*handle + before, bytes, size_t(size));
    return t_last_error;
}

Err MemError()
{
    return t_last_error;
}

void HSetCBit(Handle handle)
{
    if (handle)
        handle_block(handle)->holds_bitmap = true;
}

bool HasCBit(Handle handle)
{
    return handle && handle_block(handle)->holds_bitmap;
}

int64_t FreeMem()
{
    return int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE);
}

void MaxApplZone() {}

void MoreMasters() {}

int64_t PurgeMem(int64_t)
{
    return FreeMem();
}
