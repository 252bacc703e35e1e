#pragma once

#include "tavolin/materials/carried_items.h"

// Layers of libraries that scripts carry whole: a few numbers and the pixels, as 32-bit words with high bytes first.

struct layer;
struct LibraryItemPlace;

ItemBody body_of_pattern(const layer& tile);

// Of a nozzle in use that no library has; else empty.
ItemBody unlisted_nozzle();
bool use_unlisted_nozzle(const ItemBody& body);

// Nothing for groups.
std::optional<ItemBody> carried_nozzle(const LibraryItemPlace& item);
std::optional<ItemBody> carried_pattern(const LibraryItemPlace& item);
std::optional<ItemBody> carried_image(const LibraryItemPlace& item);

// Each goes into the painter's own library, see take_brought_item; damaged ones are left out. True: playing goes on.
bool take_brought_nozzle(const LibraryItemCommand& choosing, const LibraryItemNames& names, const ItemBody& body);
bool take_brought_pattern(const LibraryItemCommand& choosing, const LibraryItemNames& names, const ItemBody& body);
bool take_brought_image(const LibraryItemCommand& choosing, const LibraryItemNames& names, const ItemBody& body);
