#pragma once

#include <cstddef>
#include <cstdint>

// The program's one allocator: blocks may be allocated in one library and freed in another, from any thread.
// `new` and `delete` use it as well; they throw std::bad_alloc where these functions answer null.

// Memory is not zeroed and aligned to 16 bytes. A size of 0 gives null.
void* Nxmalloc(size_t size);
void* NxnewMalloc(size_t size);
void* NxnewArrayMalloc(size_t size);

// The block is zeroed.
void* Nxcalloc(size_t count, size_t size);

// Null when there is no memory; the old block then stays as it was. A size of 0 frees the block.
void* Nxrealloc(void* block, size_t size);

// Null, a block that was freed already and a pointer from elsewhere are left alone; see NxMemError.
void Nxfree(void* block);
void NxdeleteFree(void* block);
void NxdeleteArrayFree(void* block);

// The last failure of any thread (see result.h); success never clears it.
int32_t NxMemError();

// Since the last call there was no more memory, and small requests were served from a reserve. It is filled again when
// as much is free; until then requests above 512 KB fail.
bool NxMemoryRanShort();

void Nxmemcpy(void* destination, const void* source, size_t count);
void Nxmemmove(void* destination, const void* source, size_t count);

// Repeats the four bytes of `value`, lowest first; the last `count` % 4 bytes get its lowest byte.
void Nxmemfill(uint32_t value, void* destination, size_t count);
