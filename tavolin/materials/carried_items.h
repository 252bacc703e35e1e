#pragma once

#include "tavolin/materials/library_item_script.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

// Scripts name the items that they work with, and are played where libraries have others of those names, or none. So
// the painter's recordings carry each item ahead of its first use, and again once another one has its name.

// An empty body stands for what came with the program, which everybody has.
using ItemBody = std::vector<uint8_t>;

// `read` answers with nothing where scripts cannot carry the item.
void carry_script_body(const BodyScriptCommand& command, const std::vector<std::string>& names,
                       const std::function<std::optional<ItemBody>()>& read);
void carry_library_item(const LibraryItemCommand& command, const LibraryItemNames& names,
                        const std::function<std::optional<ItemBody>()>& read);

// An item that no library has goes into every script that uses it, by a name that is always the same for the same item.
std::string name_of_unlisted_item(const std::string& like, const ItemBody& body);
void record_unlisted_item(const LibraryItemCommand& carrying, const LibraryItemCommand& choosing,
                          const LibraryItemNames& names, const ItemBody& body);

// --- Playing. The item goes into the library under its name; where another one has that, it stays, and the script's
// goes beside it. Until the scripts end, `choosing` that name then means this one.

struct BroughtItem {
    const LibraryItemCommand& choosing;
    const LibraryItemNames& names;
    const ItemBody& body;
};
struct LibraryAccess {
    std::function<ItemBody(const std::string& name)> read; // empty: there is none
    std::function<bool(const std::string& name)> add;      // the item that was brought
};
bool take_brought_item(const BroughtItem& item, const LibraryAccess& library); // false: it could not be added

// Records have room for an even number of bytes.
bool is_same_body(ItemBody a, ItemBody b);

std::string name_in_library(const LibraryItemCommand& choosing, const LibraryItemNames& names);
