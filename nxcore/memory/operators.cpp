// `new` and `delete` of the whole program go through its allocator. Over-aligned objects keep the system's.

#include "nxcore/memory/allocator.h"

#include <new>

// The sanitizers bring their own, which find faults that an allocator in use would hide.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

void* operator new(size_t size)
{
    for (;;) {
        if (void* block = Nxmalloc(size ? size : 1)) [[likely]]
            return block;
        const std::new_handler handler = std::get_new_handler();
        if (!handler)
            throw std::bad_alloc();
        handler();
    }
}

void* operator new[](size_t size)
{
    return operator new(size);
}

void* operator new(size_t size, const std::nothrow_t&) noexcept
{
    return Nxmalloc(size ? size : 1);
}

void* operator new[](size_t size, const std::nothrow_t&) noexcept
{
    return Nxmalloc(size ? size : 1);
}

void operator delete(void* block) noexcept
{
    Nxfree(block);
}

void operator delete[](void* block) noexcept
{
    Nxfree(block);
}

void operator delete(void* block, size_t) noexcept
{
    Nxfree(block);
}

void operator delete[](void* block, size_t) noexcept
{
    Nxfree(block);
}

void operator delete(void* block, const std::nothrow_t&) noexcept
{
    Nxfree(block);
}

void operator delete[](void* block, const std::nothrow_t&) noexcept
{
    Nxfree(block);
}

#endif
