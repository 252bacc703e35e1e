#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct ListLink;

// Friskets as one block of 32-bit words, for documents, path libraries and scripts. In files the words have their high
// bytes first.

// Those that share a flag with `filter`, 0: all of them.
std::vector<uint32_t> build_frisket_block(const ListLink& friskets, uint16_t filter);

// Appends what the block holds; with `select` as picked paths of the selection. False, and no change, when it is
// damaged.
bool read_frisket_block(ListLink& friskets, std::span<const uint32_t> block, bool select);
