#pragma once

#include <cstdint>

// What the operations of this library answer: 0, one of these codes, or an errno value where a header says so.
enum NxResult : int32_t {
    kNxGood = 0,
    kNxNoMemory = int32_t(0x80010002), // also: the block is not the allocator's
    kNxNotSupported = int32_t(0x80010006),
    kNxFreedAlready = int32_t(0x80010009),
    kNxIoFailure = int32_t(0x80010024),
    kNxEnd = int32_t(0x80010027), // end of the file, or no more items
    kNxCannotOpen = int32_t(0x8001002B),
    kNxAccessDenied = int32_t(0x8001002D),
    kNxTreeMismatch = int32_t(0x80010032),
    kNxNoVolume = int32_t(0x80010035),
    kNxNoOutlineFont = int32_t(0x80010042),
    kNxMapNotGrown = int32_t(0x8001006C),
    kNxResourceNotFound = int32_t(0x800100C0),
    kNxResourceListed = int32_t(0x800100C2),
    kNxResourceProtected = int32_t(0x800100C4),
    kNxResourceNotChanged = int32_t(0x800100C6), // or protected
    kNxNoInterface = int32_t(0x80014002),
};
