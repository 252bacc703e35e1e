#pragma once

#include "tavolin/materials/attribute_library.h"

#include <optional>
#include <string>
#include <vector>

// The record of an item in a portfolio, pattern or nozzle library: what there is to know of it beside its pixels, and
// where those lie.

namespace item_flag
{
inline constexpr uint32_t group = 1, masking = 2, masking_inverted = 4;
inline constexpr uint32_t feathered = 8; // of a nozzle: its cells keep to their grid
inline constexpr uint32_t listed = 16;   // an item of its own, not a member of a group
inline constexpr uint32_t hidden = 32;   // in its group; older programs show it
} // namespace item_flag

struct LibraryItemRecord {
    static constexpr OSType item_type = 'FLOT', shape_type = 'QWKT', preview_type = 'PICT', relief_type = 'THIK';

    uint32_t flags = 0;
    int16_t height = 0, width = 0;
    int16_t rows = 0, columns = 0; // of tiles; a group counts its members as rows
    Fixed resolution = 0;
    int16_t first = 0, second = 0; // a place, a pattern's kind and shift, or the first ranks of a nozzle
    uint32_t opacity = 0;          // of a nozzle: the size of its cells
    int32_t feather = 0;
    AttrLibrary::Location shape, preview;
    AttrLibrary::Location relief; // older programs pass it over
    std::string name;
    int16_t third = 0, fourth = 0; // a composite method, further numbers of a pattern, or more about ranks
    std::vector<int32_t> tiles;
    std::vector<AttrLibrary::Location> members;

    bool IsGroup() const { return flags & item_flag::group; }
};

std::string cut_item_name(const std::string& name); // to what a record has room for

std::vector<uint8_t> write_item_record(const LibraryItemRecord& item);
std::optional<LibraryItemRecord> read_item_record(const AttrLibrary& library,
                                                  AttrLibrary::Location location); // none: damaged

// The heights of thick paint, in as many tiles as the pixels; -1: one that is flat.
struct ItemRelief {
    int16_t method = 0;
    std::vector<int32_t> tiles;
};
std::vector<uint8_t> write_item_relief(const ItemRelief& relief);
std::optional<ItemRelief> read_item_relief(const AttrLibrary& library, const LibraryItemRecord& item);

inline constexpr int most_item_levels = 15; // groups in groups
void free_item_parts(AttrLibrary& library, const LibraryItemRecord& item, int level = 0);
bool delete_item_record(AttrLibrary& library, AttrLibrary::Location location); // with its members; false: still there
