#pragma once

#include "platform/toolbox/types.h"

// Blocks of memory: plain ones behind a Ptr, and resizable ones behind a Handle. Blocks start at
// multiples of 16; null means that memory was refused. All of it may be called from any thread.

Ptr NewPtr(int64_t size);
Ptr NewPtrClear(int64_t size);
void DisposePtr(Ptr block);

Handle NewHandle(int64_t size);
Handle NewHandleClear(int64_t size);
void DisposeHandle(Handle handle); // null is allowed
int64_t GetHandleSize(Handle handle);
void SetHandleSize(Handle handle, int64_t size);                // keeps the contents; only this moves a block
Err PtrAndHand(const void* bytes, Handle handle, int64_t size); // appends

// 0, or -108 when the calling thread's last call was refused.
Err MemError();

// Marks a picture that holds a bitmap instead of drawing commands.
void HSetCBit(Handle handle);
bool HasCBit(Handle handle);

int64_t FreeMem();
void MaxApplZone();
void MoreMasters();
int64_t PurgeMem(int64_t wanted);

// Handles with a typed record (`MenuHandle`, `PicHandle`, ...) are plain handles too.
template <class Record>
Handle plain_handle(Record** handle)
{
    return reinterpret_cast<Handle>(handle);
}

// Run-length compression of bytes. `from` and `to` move past what was read and written;
// packing `count` bytes writes at most count + (count + 126) / 127.
void PackBits(const uint8_t*& from, uint8_t*& to, int32_t count);

// Writes `count` bytes. False when the packed data ends early or does not fit the count; both
// pointers stand behind the last complete byte then.
bool UnpackBits(const uint8_t*& from, const uint8_t* end, uint8_t*& to, int32_t count);
