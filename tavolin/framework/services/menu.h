#pragma once

#include "platform/toolbox/menus.h"

#include <cstdint>
#include <string>

struct CommandItem;

namespace Framework
{

// Builds one of the toolbox's menus. The menu itself stays when the builder goes.
class Menu
{
public:
    Menu(int16_t id, const std::wstring& title) : m_handle(NewMenuUnicode(id, title)), m_id(id) {}

    // Behind an item; 0: in front of all.
    void InsertItem(const std::wstring& text, int16_t after);
    void InsertSeparator(int16_t after);

    void SetItemCommand(int16_t item, const CommandItem* command);
    void SetItemShortcut(int16_t item, uint32_t shortcut); // a ShortcutCode; 0 takes it away
    void SetItemSubmenu(int16_t item, int16_t menu_id);

    MenuHandle GetHandle() const { return m_handle; }
    int16_t GetId() const { return m_id; }

private:
    const MenuHandle m_handle;
    const int16_t m_id;
};

} // namespace Framework

void insert_menu(const Framework::Menu& menu, bool into_bar); // else among submenus and pop-ups

void set_menu_item_command(MenuHandle menu, int16_t item, const CommandItem* command);
void set_menu_item_text(MenuHandle menu, int16_t item, const std::wstring& text);
void insert_menu_item_text(MenuHandle menu, const std::wstring& text, int16_t position); // one past the last item
void set_menu_item_shortcut(MenuHandle menu, int16_t item, uint32_t shortcut);
std::wstring get_menu_title(int16_t menu_id);
std::wstring get_menu_item_text(MenuHandle menu, int16_t item);

// What menus show behind a tab, such as "Ctrl+Shift+S"; empty without a character.
std::wstring shortcut_menu_text(uint32_t shortcut);

const CommandItem* get_menu_item_command(MenuHandle menu, int16_t item); // null: none
