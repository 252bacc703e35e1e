#pragma once

#include "platform/toolbox/menus.h"

#include <cstdint>
#include <string>

// Menus made of command bars. A bar's items are its menus; an item that names a bar of its own opens a submenu. Every
// item of a menu carries its command.

struct MenuPlace {
    MenuHandle menu = nullptr;
    int16_t id = 0;
};

enum class BarMenus { InMenuBar, Palettes, Kept }; // kept for insert_bar_menus
void build_bar_menus(const std::string& bar, BarMenus place);
void remove_bar_menus(const std::string& bar);
void insert_bar_menus(const std::string& bar);
void enable_bar_menus(const std::string& bar, bool enable);

// The menu that belongs to a key, such as "MenuWindow|Window"; empty when it was not built.
MenuPlace& find_menu_item(const std::string& key);
void set_menu_item(const std::string& key, MenuPlace place);

// The menu of a palette window; null: it has none.
MenuHandle get_palette_menu(int16_t palette_kind);

// Enables, marks and names the items as the state of the program says.
void update_menu_items(MenuHandle menu);
void show_command_state(MenuHandle menu, int16_t item, const std::string& key); // the same for one item

// Runs what MenuSelect or a pop-up answered: the item's command, by the key that it carries.
void do_dynamic_menu_hit(int32_t selection, uint16_t modifiers);
