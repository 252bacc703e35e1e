#include "tavolin/framework/services/menu.h"

#include "nxcore/strings/letter_case.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/commands/command_items.h"

namespace
{

constexpr OSType command_creator = 'QWPC';
constexpr OSType command_tag = 'GUID';
constexpr uint8_t placeholder[] = "\x01 ";
constexpr uint8_t separator[] = "\x02(-";
constexpr int longest_text = 256;

struct KeyName {
    uint16_t code; // key code, character
    const wchar_t* name;
};
constexpr KeyName key_names[] = {
    {0x3009, L"Tab"},  {0x3120, L"Space"},     {0x3308, L"Backspace"}, {0x4710, L"NumLock"}, {0x6010, L"F5"},
    {0x6110, L"F6"},   {0x6210, L"F7"},        {0x6310, L"F3"},        {0x6410, L"F8"},      {0x6510, L"F9"},
    {0x6710, L"F11"},  {0x6910, L"F13"},       {0x6D10, L"F10"},       {0x6F10, L"F12"},     {0x7205, L"Insert"},
    {0x7301, L"Home"}, {0x740B, L"Page_Up"},   {0x757F, L"Delete"},    {0x7610, L"F4"},      {0x7704, L"End"},
    {0x7810, L"F2"},   {0x790C, L"Page_Down"}, {0x7A10, L"F1"},        {0x7B1C, L"Left"},    {0x7C1D, L"Right"},
    {0x7D1F, L"Down"}, {0x7E1E, L"Up"},
};

std::wstring key_text(uint32_t shortcut)
{
    if (!(shortcut & 0xFF00))
        return std::wstring(1, upper_letter(wchar_t(mac_roman_character(uint8_t(shortcut)))));
    const wchar_t* name = L"";
    for (const KeyName& key : key_names)
        if (key.code == (shortcut & 0xFFFF))
            name = key.name;
    return StringTable::Instance().Lookup(L"FunctionKeys", name);
}

const wchar_t* modifier_format(uint32_t shortcut)
{
    const bool ctrl = shortcut & shortcut_cmd;
    const bool alt = shortcut & shortcut_alt;
    if (shortcut & shortcut_shift)
        return ctrl  ? alt ? L"IDS_Qmw_SHIFTCTRLALT" : L"IDS_Qmw_SHIFTCTRL"
               : alt ? L"IDS_Qmw_SHIFTALTFUNCTKEY"
                     : L"IDS_Qmw_SHIFTFUNCTKEY";
    return ctrl ? alt ? L"IDS_Qmw_CTRLALT" : L"IDS_Qmw_CTRL" : alt ? L"IDS_Qmw_ALTFUNCTKEY" : L"IDS_Qmw_FUNCTKEY";
}

} // namespace

namespace Framework
{

void Menu::InsertItem(const std::wstring& text, int16_t after)
{
    InsertMenuItem(m_handle, placeholder, after);
    SetMenuItemTextUnicode(m_handle, after + 1, text);
}

void Menu::InsertSeparator(int16_t after)
{
    InsertMenuItem(m_handle, separator, after);
}

void Menu::SetItemCommand(int16_t item, const CommandItem* command)
{
    set_menu_item_command(m_handle, item, command);
}

void Menu::SetItemShortcut(int16_t item, uint32_t shortcut)
{
    set_menu_item_shortcut(m_handle, item, shortcut);
}

void Menu::SetItemSubmenu(int16_t item, int16_t menu_id)
{
    SetItemCmd(m_handle, item, kSubmenuCommand);
    SetItemMark(m_handle, item, menu_id);
}

} // namespace Framework

void insert_menu(const Framework::Menu& menu, bool into_bar)
{
    MacInsertMenu(menu.GetHandle(), into_bar ? 0 : -1);
}

void set_menu_item_command(MenuHandle menu, int16_t item, const CommandItem* command)
{
    SetMenuItemProperty(menu, item, command_creator, command_tag, Ref(command));
}

void set_menu_item_text(MenuHandle menu, int16_t item, const std::wstring& text)
{
    SetMenuItemTextUnicode(menu, item, text);
}

void insert_menu_item_text(MenuHandle menu, const std::wstring& text, int16_t position)
{
    InsertMenuItem(menu, placeholder, position);
    SetMenuItemTextUnicode(menu, position, text);
}

void set_menu_item_shortcut(MenuHandle menu, int16_t item, uint32_t shortcut)
{
    SetMenuItemShortcutUnicode(menu, item, shortcut_menu_text(shortcut));
}

std::wstring get_menu_title(int16_t menu_id)
{
    wchar_t title[longest_text] = {};
    return GetUnicodeMenuTitle(menu_id, title, longest_text) ? title : L"";
}

std::wstring get_menu_item_text(MenuHandle menu, int16_t item)
{
    wchar_t text[longest_text] = {};
    return menu && GetUnicodeMenuString((*menu)->menuID, item, text, longest_text) ? text : L"";
}

std::wstring shortcut_menu_text(uint32_t shortcut)
{
    if (!(shortcut & 0xFF))
        return {};
    std::wstring text = StringTable::Instance().Lookup(L"KeyboardAccelerators", modifier_format(shortcut));
    if (const size_t place = text.find(L"%s"); place != text.npos)
        text.replace(place, 2, key_text(shortcut));
    return L'\t' + text;
}

const CommandItem* get_menu_item_command(MenuHandle menu, int16_t item)
{
    Ref command = {};
    if (GetMenuItemProperty(menu, item, command_creator, command_tag, &command))
        return nullptr;
    return reinterpret_cast<const CommandItem*>(command);
}
