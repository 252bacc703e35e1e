#pragma once

#include "platform/toolbox/types.h"

struct ResourceEntry;

// What a Handle points to; its first member is what the program sees.
struct HandleBlock {
    Ptr data = nullptr; // null in a resource that is not loaded
    int64_t size = 0;
    ResourceEntry* resource = nullptr; // set while a resource file lists the handle
    bool holds_bitmap = false;
};

inline HandleBlock* handle_block(Handle handle)
{
    return reinterpret_cast<HandleBlock*>(handle);
}

// A handle that is thrown away leaves its place in the file, which keeps the record.
void forget_resource_handle(ResourceEntry* entry);

// A handle without data, as resources have until they are loaded.
Handle new_empty_handle();
