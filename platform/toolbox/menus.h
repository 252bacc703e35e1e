#pragma once

#include "platform/toolbox/types.h"

#include <string>

// Menus of the menu bar, pop-ups and submenus. Items count from 1; item 0 is the whole menu. Null
// menus are ignored. Shortcut texts begin with a tab and are only shown: the program matches keys
// itself.

class MenuItems;

struct MenuRecord {
    int16_t menuID;
    MenuItems* items;
};
using MenuHandle = MenuRecord**;

void InitMenus();
void MacDrawMenuBar();
void SetMenuFont(int16_t font, int16_t size);

MenuHandle NewMenu(int16_t id, ConstPascal title);
MenuHandle NewMenuUnicode(int16_t id, const std::wstring& title);
MenuHandle MacGetMenu(int16_t id);    // from the resource 'MENU'; null when it is missing
MenuHandle GetMenuHandle(int16_t id); // among the inserted ones
void DisposeMenu(MenuHandle menu);

// `before`: id of a menu of the bar, 0 = end of the bar, -1 = pop-up or submenu.
void MacInsertMenu(MenuHandle menu, int16_t before);
void MacDeleteMenu(int16_t id);

// The texts of these two may hold several items divided by ";" and the marks of menu definitions:
// "(" disabled, "/" a command key, "!" a mark, "<" a style; "(-" is a line.
void MacAppendMenu(MenuHandle menu, ConstPascal items);
void InsertMenuItem(MenuHandle menu, ConstPascal items, int16_t after);
void DeleteMenuItem(MenuHandle menu, int16_t item);
int16_t CountMenuItems(MenuHandle menu);

void GetMenuItemText(MenuHandle menu, int16_t item, PascalBuffer text);
void SetMenuItemText(MenuHandle menu, int16_t item, ConstPascal text);
void SetMenuItemTextUnicode(MenuHandle menu, int16_t item, const std::wstring& text);
void SetMenuItemShortcutUnicode(MenuHandle menu, int16_t item, const std::wstring& shortcut);

// By the id of an inserted menu. `room` counts characters with the final 0.
bool GetUnicodeMenuTitle(int16_t id, wchar_t* title, int room);
bool GetUnicodeMenuString(int16_t id, int16_t item, wchar_t* text, int room, int with_shortcut = 1);

void EnableItem(MenuHandle menu, int16_t item);
void DisableItem(MenuHandle menu, int16_t item);
void CheckItem(MenuHandle menu, int16_t item, bool checked);

constexpr int16_t kSubmenuCommand = 0x1B; // as an item's command: its mark is the id of a submenu

void SetItemCmd(MenuHandle menu, int16_t item, int16_t command);
void GetItemCmd(MenuHandle menu, int16_t item, int16_t* command);
void SetItemMark(MenuHandle menu, int16_t item, int16_t mark);
void GetItemMark(MenuHandle menu, int16_t item, int16_t* mark);

constexpr Err kMenuPropertyNotFound = -5604;
constexpr Err kMenuItemNotFound = -5622;

Err SetMenuItemProperty(MenuHandle menu, int16_t item, OSType creator, OSType name, Ref value);
Err GetMenuItemProperty(MenuHandle menu, int16_t item, OSType creator, OSType name, Ref* value);

// Both answer id << 16 | item; item 0 = none. `where`: the press in the menu bar, in screen
// coordinates. The pop-up opens with `item_under_pointer` at (top, left).
int32_t MenuSelect(Point where);
int32_t PopUpMenuSelect(MenuHandle menu, int16_t top, int16_t left, int16_t item_under_pointer);
