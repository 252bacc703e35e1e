#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <span>
#include <vector>

struct ListLink;

// Friskets as one block of 32-bit words, for documents, path libraries and scripts. In files the words have their high
// bytes first.

// Those that share a flag with `filter`, 0: all of them. With `curves_only` curves go without their polygons, which
// readers draw anew.
std::vector<uint32_t> build_frisket_block(const ListLink& friskets, uint16_t filter, bool curves_only = true);

// Appends what the block holds; with `select` as picked paths of the selection. `name` is for old blocks, whose paths
// have none. False, and no change, when it is damaged.
bool read_frisket_block(ListLink& friskets, std::span<const uint32_t> block, bool select,
                        const TNxStringUTF8& name = {});
