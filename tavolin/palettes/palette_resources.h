#pragma once

#include "platform/toolbox/types.h"

#include <cstddef>
#include <cstdint>
#include <span>

class palette_obj;

// Palettes as the records of resource files that older layouts are made of.

// Tells the painter when the record cannot be added, with a name or without.
void add_resource_reporting(Handle record, OSType type, int16_t id, ConstPascal name);

// A picture of a palette, into the current file, in place of one with its number. The handle stays the caller's. The
// number; -1: there is no handle.
inline constexpr int16_t next_palette_picture = -1; // takes a number that no other has
int16_t write_p3pc_resource(Handle picture, int16_t id, ConstPascal name);

// The head of a layout, 'P3PA', between the order of the file and that of the processor. Callers refuse shorter
// records.
inline constexpr size_t palette_header_size = 146;
void swap_palette_resource(std::span<uint8_t, palette_header_size> header);

// Palettes by their index. Answers the one that was there.
palette_obj* set_palette_slot(size_t index, palette_obj* palette);
