#pragma once

#include "platform/toolbox/menus.h"

#include <cstdint>
#include <string>
#include <vector>

// Menus that are made at run time, such as the list of documents. Their items run commands by English names and are
// enabled, checked and named as ui_bindings.h tells.

void reset_menu_registry(); // at start

// Names of items, from the first; they bind nothing by themselves.
void register_menu(MenuHandle menu, std::vector<std::string> names);

// An item's text may end in "|" and the command's name, which is taken off; else the whole text is the name.
void register_command_menu(MenuHandle menu);
void unregister_menu(int16_t menu_id);

void insert_registered_menu_item(int16_t menu_id, int16_t position, const std::string& name);
void rename_registered_menu_item(int16_t menu_id, int16_t item, const std::string& name);
void remove_registered_menu_item(int16_t menu_id, int16_t position);

// Empty for other menus and items.
std::string registered_command(int16_t menu_id, int16_t item);

void enable_all_registered_menus(bool on);
void update_registered_menu(MenuHandle menu); // before it opens; nothing for others
void enable_named_menu_items(const std::string& name, MenuHandle menu, bool on);

// "Shown text|Command": false, and nothing changed, without a bar inside the text.
bool split_command_suffix(std::wstring& text, std::string& name);
