#pragma once

#include "tavolin/materials/library_item_script.h"

#include <cstdint>
#include <vector>

// Items that scripts carry whole, for libraries that lack them: a few numbers and the pixels, as 32-bit words with high
// bytes first.

struct library_item_place;

// Nothing for what came with the program, and for groups.
std::vector<uint8_t> own_nozzle_body(const library_item_place& item);
std::vector<uint8_t> own_pattern_body(const library_item_place& item);
std::vector<uint8_t> own_portfolio_body(const library_item_place& item);

// Each goes into the painter's own library under its name; one that is there stays, and damaged ones are left out.
// True: playing goes on.
bool add_missing_nozzle(const LibraryItemNames& names, const std::vector<uint8_t>& body);
bool add_missing_pattern(const LibraryItemNames& names, const std::vector<uint8_t>& body);
bool add_missing_portfolio_item(const LibraryItemNames& names, const std::vector<uint8_t>& body);
