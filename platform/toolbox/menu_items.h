#pragma once

#include "platform/toolbox/menus.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

struct MenuItem {
    std::wstring text;
    std::wstring shortcut; // begins with a tab when the program has set it
    bool enabled = true;
    int16_t command = 0; // a key, or kSubmenuCommand
    int16_t mark = 0;    // a Mac Roman character, or the submenu's id
    std::map<std::pair<OSType, OSType>, Ref> properties;

    bool IsLine() const { return text == L"-"; }
    bool HasSubmenu() const { return command == kSubmenuCommand; }
    bool IsChecked() const { return mark != 0 && !HasSubmenu(); }
};

class MenuItems
{
public:
    std::wstring title;
    bool enabled = true;
    std::vector<MenuItem> list;
};

// Null for item 0 and for items that don't exist.
MenuItem* menu_item(MenuHandle menu, int16_t item);

bool can_be_chosen(const MenuItem& item);

// The menus of the bar, from left to right.
const std::vector<MenuHandle>& bar_menus();
