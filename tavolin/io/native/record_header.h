#pragma once

#include "platform/toolbox/types.h"

#include <array>
#include <cstdint>

// A native document is a chain of records: first the document itself, then its layers from the bottom up. Every record
// starts with this header. Offsets count from the start of the record; 0: not there.

namespace record_flag
{
inline constexpr uint16_t uncompressed = 0x1;
inline constexpr uint16_t document = 0x2;
inline constexpr uint16_t other_mode = 0x4;
inline constexpr uint16_t water_color = 0x8;
inline constexpr uint16_t no_levels = 0x10;
inline constexpr uint16_t liquid_ink = 0x20;
inline constexpr uint16_t layer_mask = 0x40; // of the layer before
inline constexpr uint16_t text = 0x80;
inline constexpr uint16_t layer = 0x100;
inline constexpr uint16_t current = 0x200;
inline constexpr uint16_t masking_on = 0x400;
inline constexpr uint16_t path_mode = 0x800;
inline constexpr uint16_t path_mode_alt = 0x1000;
inline constexpr uint16_t masking_inverted = 0x2000;
inline constexpr uint16_t shape = 0x4000;
inline constexpr uint16_t plugin_data = 0x8000;
} // namespace record_flag

inline constexpr uint32_t version_with_channels = 0x22000;
inline constexpr uint32_t version_with_channel_table = 0x21000;
inline constexpr uint32_t version_plain = 0x20000;

struct RecordHeader {
    static constexpr int size = 64;

    uint32_t version = 0;
    int16_t height = 0;
    int16_t width = 0;
    uint16_t flags = 0;
    int16_t kind = 0;
    int16_t levels = 0;
    std::array<uint32_t, 3> channels = {};
    uint32_t channel_table = 0;
    uint16_t opacity = 0;             // of documents: whole pixels per inch
    uint16_t resolution_fraction = 0; // in 1/65536
    int16_t table_entries = 0;        // of the code for rows
    int16_t top = 0;
    int16_t left = 0;
    float value = 0;
    Rect wet = {};
    uint32_t resources = 0;
    uint32_t next = 0;
    uint32_t link = 0;
};

std::array<uint8_t, RecordHeader::size> store_header(const RecordHeader& header);
RecordHeader load_header(const std::array<uint8_t, RecordHeader::size>& bytes);
