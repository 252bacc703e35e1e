#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// Records in resource files, libraries, scripts and documents have their high bytes first. These functions turn the
// fields of a record around in place, by the layout of its four-character type.

enum class ByteOrderChange : int32_t {
    ToFile = 0,   // the record is native and is about to be written
    ToNative = 1, // the record was just read
};

// Types without a layout stay as they are. Fields behind the record's end are left alone.
void swap_resource_bytes(ByteOrderChange change, OSType type, int32_t size, void* record);

// The types whose records the toolbox converts by itself, ended by 0.
extern const OSType resource_type_table[];
void swap_resource_by_type_index(ByteOrderChange change, int16_t index, int32_t size, void* record);

// For the toolbox's sessions.
int32_t resource_swap_callback(int32_t change, int16_t type_index, int32_t size, void* record);
