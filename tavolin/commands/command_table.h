#pragma once

#include "tavolin/upcalls/command_request.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct CommandTableRow;

// Running commands. A command has a key ("MenuFile|Save"); some also have a number, by which palettes know them.

// As a menu would show it. True for unknown keys.
bool is_command_key_enabled(const std::string& key);

const CommandTableRow* find_command(std::string_view key); // null: none
const CommandTableRow* find_command(int number);

// As by its key; false when it is greyed, or its tool refuses.
bool run_command(const CommandTableRow& row, CommandRequest request);

std::string GetCommandKeyById(int number);       // empty: none
int get_command_id_by_key(std::string_view key); // 0: none

// The number of a command by the English name that palettes and menus call it; -1: none.
int FindMenuCommandIdByName(const char* name);
