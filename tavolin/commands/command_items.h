#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

class TNxStringUTF8;

// What stands in menus and which keys run commands: "ItemData.xml", "CommandBars.xml" and "ShortcutKeyTable.xml".
//
// A command goes by its key: a group, a bar and a name, such as "MenuFile|Save".

// The character in the low byte (letters in lower case), the code of a special key above it, then modifiers.
using ShortcutCode = uint32_t;
inline constexpr ShortcutCode shortcut_cmd = 0x0100'0000; // Ctrl
inline constexpr ShortcutCode shortcut_shift = 0x0200'0000;
inline constexpr ShortcutCode shortcut_alt = 0x0800'0000;
inline constexpr ShortcutCode shortcut_ctrl = 0x1000'0000; // the right mouse button, or both Ctrl keys' old twin

struct EventRecord;
ShortcutCode shortcut_of_key(const EventRecord& event);

struct CommandItem {
    std::string guid;
    std::string flyoutBarRef; // the bar that opens as this item's submenu; or empty
};

struct CommandBar {
    std::string guid;
    std::vector<std::string> items; // keys; `command_bar_line` is a line between items
    std::set<std::string> fixedItems;
    std::set<std::string> indentedItems;
    std::set<std::string> readonlyItems;
};
inline constexpr char command_bar_line[] = "MenuFile|(-";

using ShortcutKeyTable = std::map<ShortcutCode, std::string>; // to command keys

class CommandItemTables
{
public:
    std::map<std::string, ShortcutKeyTable> tables;
    std::vector<CommandBar> commandBars;

    // The table that keys are looked up in; null: none.
    ShortcutKeyTable* Current() { return m_current; }
    void NewTable(const std::string& name);            // empty, and current
    bool SelectShortcutTable(const std::string& name); // false, and none is current, when there is no such table
    void DeleteAllTables();

    const CommandBar* FindBar(const std::string& guid) const; // the first; null: none

private:
    ShortcutKeyTable* m_current = nullptr;
};
CommandItemTables& get_command_item_tables();

// False when one of the files is missing or damaged; what could be read stays.
bool ReloadCommandTables();
bool read_command_tables(CommandItemTables& tables, const std::wstring& path);

// Items live as long as the program: menus point to them.
const CommandItem* find_command_item(const std::string& key);

// --- On the current table
void add_shortcut(ShortcutCode code, const std::string& key); // unless the code is taken
void set_shortcut(ShortcutCode code, const std::string& key);
int remove_shortcut(ShortcutCode code);                  // how many
std::string get_shortcut_command(ShortcutCode code);     // empty: none
ShortcutCode get_item_shortcut(const CommandItem& item); // the lowest; 0: none

// The name of the key alone, for menus.
std::wstring get_shortcut_key_name(ShortcutCode code);
