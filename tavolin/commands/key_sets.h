#pragma once

#include "tavolin/commands/command_items.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

// The painter's own keys: named copies of the current shortcut table, kept in the workspace's settings. One of them is
// chosen and comes back at the next start. The keys as shipped are kept beside them.

struct KeySet {
    int16_t id;
    std::string name;
};
inline constexpr size_t most_key_sets = 49;

std::vector<KeySet> list_key_sets(); // at most that many
std::optional<int16_t> current_key_set();
void save_current_key_set_choice(int16_t id);

// --- Between the current table and the settings
void save_key_set(int16_t id); // an empty table is not saved; tells when it cannot be
bool load_key_set(int16_t id); // false, and nothing changed, when there is none
bool load_current_key_set();
void delete_key_set(int16_t id);

// After the tables were read: keeps them as shipped, makes the first set of a new workspace, and loads the chosen one.
void start_key_sets();
bool load_factory_key_set();

// --- Files for other painters and machines: a line for each key, the command and the code.
bool export_key_set_file(const std::wstring& path);

// Loads the file into the current table and keeps it as a new set. Nothing, and nothing changed: it cannot be read, or
// there are too many sets.
std::optional<KeySet> import_key_set_file(const std::wstring& path, const std::string& name);

// --- The form of both
std::vector<uint8_t> key_set_record(const ShortcutKeyTable& table);
ShortcutKeyTable read_key_set_record(std::span<const uint8_t> record);
std::string key_set_text(const ShortcutKeyTable& table);
ShortcutKeyTable read_key_set_text(const std::string& text);
