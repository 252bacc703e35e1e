#include "platform/toolbox/menus.h"

#include "platform/toolbox/memory.h"
#include "platform/toolbox/menu_items.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <span>

namespace
{

constexpr int16_t kCheckMark = 0x12; // the tick of the system font

// The menus that the program has inserted.
struct MenuList {
    std::vector<MenuHandle> bar;
    std::vector<MenuHandle> others; // pop-ups and submenus

    MenuHandle Find(int16_t id) const
    {
        for (const std::vector<MenuHandle>* menus : {&bar, &others})
            for (const MenuHandle menu : *menus)
                if ((*menu)->menuID == id)
                    return menu;
        return nullptr;
    }

    bool Remove(MenuHandle menu) { return std::erase(bar, menu) + std::erase(others, menu) > 0; }
};

MenuList& menu_list()
{
    static MenuList s_menus;
    return s_menus;
}

// Takes an item apart that is written with the marks of menu definitions.
MenuItem parse_item(std::wstring_view text)
{
    MenuItem item;
    for (size_t at = 0; at < text.size(); ++at) {
        const wchar_t next = at + 1 < text.size() ? text[at + 1] : L'\0';
        switch (text[at]) {
        case L'(':
            item.enabled = false;
            break;
        case L'/':
            item.command = mac_roman_byte(char32_t(next)).value_or(0);
            ++at;
            break;
        case L'!':
            item.mark = mac_roman_byte(char32_t(next)).value_or(kCheckMark);
            ++at;
            break;
        case L'<':
        case L'^': // style and icon
            ++at;
            break;
        default:
            item.text += text[at];
        }
    }
    return item;
}

std::vector<MenuItem> parse_items(const std::wstring& text)
{
    std::vector<MenuItem> items;
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find_first_of(L";\r", start), text.size());
        items.push_back(parse_item(std::wstring_view(text).substr(start, end - start)));
        start = end + 1;
    }
    return items;
}

// The record 'MENU': int16 count and the title, then for each item the bytes key, mark, disabled and 0, the int16
// submenu and the text; texts have a length byte.
class MenuReader
{
public:
    explicit MenuReader(std::span<const uint8_t> record) : m_rest(record) {}

    bool Good() const { return m_good; }

    int16_t Number()
    {
        const auto bytes = Take(2);
        return bytes.empty() ? int16_t(0) : int16_t(bytes[0] | bytes[1] << 8);
    }

    uint8_t Byte()
    {
        const auto bytes = Take(1);
        return bytes.empty() ? uint8_t(0) : bytes[0];
    }

    std::wstring Text()
    {
        const auto bytes = Take(Byte());
        return bytes_to_wide({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    }

private:
    std::span<const uint8_t> Take(size_t count)
    {
        m_good = m_good && count <= m_rest.size();
        if (!m_good)
            return {};
        const auto taken = m_rest.first(count);
        m_rest = m_rest.subspan(count);
        return taken;
    }

    std::span<const uint8_t> m_rest;
    bool m_good = true;
};

std::optional<MenuItems> read_menu(std::span<const uint8_t> record)
{
    MenuReader reader(record);
    MenuItems menu;
    const int count = reader.Number();
    menu.title = reader.Text();
    for (int index = 0; index < count && reader.Good(); ++index) {
        MenuItem item;
        item.command = reader.Byte();
        item.mark = reader.Byte();
        item.enabled = !reader.Byte();
        reader.Byte();
        if (const int16_t submenu = reader.Number()) {
            item.command = kSubmenuCommand;
            item.mark = submenu;
        }
        item.text = reader.Text();
        menu.list.push_back(std::move(item));
    }
    return reader.Good() ? std::optional(std::move(menu)) : std::nullopt;
}

MenuHandle make_menu(int16_t id, MenuItems items)
{
    const auto menu = reinterpret_cast<MenuHandle>(NewHandleClear(sizeof(MenuRecord)));
    if (menu)
        **menu = {id, new MenuItems(std::move(items))};
    return menu;
}

void insert_items(MenuHandle menu, const std::wstring& text, size_t after)
{
    std::vector<MenuItem>& list = (*menu)->items->list;
    const std::vector<MenuItem> items = parse_items(text);
    list.insert(list.begin() + ptrdiff_t(std::min(after, list.size())), items.begin(), items.end());
}

bool copy_out(const std::wstring& text, wchar_t* to, int room)
{
    if (room <= 0)
        return false;
    const size_t length = text.copy(to, size_t(room) - 1);
    to[length] = 0;
    return true;
}

void enable(MenuHandle menu, int16_t number, bool enabled)
{
    if (!menu)
        return;
    if (MenuItem* item = menu_item(menu, number))
        item->enabled = enabled;
    else if (number == 0)
        (*menu)->items->enabled = enabled;
}

} // namespace

MenuItem* menu_item(MenuHandle menu, int16_t item)
{
    if (!menu || item < 1 || size_t(item) > (*menu)->items->list.size())
        return nullptr;
    return &(*menu)->items->list[size_t(item) - 1];
}

bool can_be_chosen(const MenuItem& item)
{
    return item.enabled && !item.IsLine();
}

const std::vector<MenuHandle>& bar_menus()
{
    return menu_list().bar;
}

void InitMenus() {}

void SetMenuFont(int16_t, int16_t) {} // menus look like the rest of the interface

MenuHandle NewMenu(int16_t id, ConstPascal title)
{
    return NewMenuUnicode(id, pascal_to_wide(title));
}

MenuHandle NewMenuUnicode(int16_t id, const std::wstring& title)
{
    MenuItems items;
    items.title = title;
    return make_menu(id, std::move(items));
}

MenuHandle MacGetMenu(int16_t id)
{
    const Handle record = GetResource('MENU', id);
    if (!record)
        return nullptr;
    std::optional<MenuItems> items = read_menu({*record, size_t(GetHandleSize(record))});
    return items ? make_menu(id, std::move(*items)) : nullptr;
}

MenuHandle GetMenuHandle(int16_t id)
{
    return menu_list().Find(id);
}

void DisposeMenu(MenuHandle menu)
{
    if (!menu)
        return;
    menu_list().Remove(menu);
    delete (*menu)->items;
    DisposeHandle(plain_handle(menu));
}

void MacInsertMenu(MenuHandle menu, int16_t before)
{
    if (!menu)
        return;
    MenuList& menus = menu_list();
    menus.Remove(menu);
    if (before == -1) {
        menus.others.push_back(menu);
        return;
    }
    const auto place =
        std::ranges::find_if(menus.bar, [before](MenuHandle other) { return (*other)->menuID == before; });
    menus.bar.insert(before == 0 ? menus.bar.end() : place, menu);
}

void MacDeleteMenu(int16_t id)
{
    menu_list().Remove(menu_list().Find(id));
}

void MacAppendMenu(MenuHandle menu, ConstPascal items)
{
    if (menu)
        insert_items(menu, pascal_to_wide(items), (*menu)->items->list.size());
}

void InsertMenuItem(MenuHandle menu, ConstPascal items, int16_t after)
{
    if (menu)
        insert_items(menu, pascal_to_wide(items), size_t(std::max<int16_t>(after, 0)));
}

void DeleteMenuItem(MenuHandle menu, int16_t item)
{
    if (menu_item(menu, item))
        (*menu)->items->list.erase((*menu)->items->list.begin() + item - 1);
}

int16_t CountMenuItems(MenuHandle menu)
{
    return menu ? int16_t((*menu)->items->list.size()) : int16_t(0);
}

void GetMenuItemText(MenuHandle menu, int16_t number, PascalBuffer text)
{
    const MenuItem* item = menu_item(menu, number);
    wide_to_pascal(item ? item->text : std::wstring(), text);
}

void SetMenuItemText(MenuHandle menu, int16_t item, ConstPascal text)
{
    SetMenuItemTextUnicode(menu, item, pascal_to_wide(text));
}

void SetMenuItemTextUnicode(MenuHandle menu, int16_t number, const std::wstring& text)
{
    if (MenuItem* item = menu_item(menu, number))
        item->text = text;
}

void SetMenuItemShortcutUnicode(MenuHandle menu, int16_t number, const std::wstring& shortcut)
{
    if (MenuItem* item = menu_item(menu, number))
        item->shortcut = shortcut;
}

bool GetUnicodeMenuTitle(int16_t id, wchar_t* title, int room)
{
    const MenuHandle menu = GetMenuHandle(id);
    return menu && copy_out((*menu)->items->title, title, room);
}

bool GetUnicodeMenuString(int16_t id, int16_t number, wchar_t* text, int room, int)
{
    const MenuItem* item = menu_item(GetMenuHandle(id), number);
    return item && copy_out(item->text, text, room);
}

void EnableItem(MenuHandle menu, int16_t item)
{
    enable(menu, item, true);
}

void DisableItem(MenuHandle menu, int16_t item)
{
    enable(menu, item, false);
}

bool Qmw_GetItemEnabled(MenuHandle menu, int16_t number)
{
    const MenuItem* item = menu_item(menu, number);
    return item ? item->enabled : menu && number == 0 && (*menu)->items->enabled;
}

void CheckItem(MenuHandle menu, int16_t number, bool checked)
{
    MenuItem* item = menu_item(menu, number);
    if (item && !item->HasSubmenu())
        item->mark = checked ? kCheckMark : int16_t(0);
}

void SetItemCmd(MenuHandle menu, int16_t number, int16_t command)
{
    if (MenuItem* item = menu_item(menu, number))
        item->command = command;
}

void GetItemCmd(MenuHandle menu, int16_t number, int16_t* command)
{
    const MenuItem* item = menu_item(menu, number);
    *command = item ? item->command : int16_t(0);
}

void SetItemMark(MenuHandle menu, int16_t number, int16_t mark)
{
    if (MenuItem* item = menu_item(menu, number))
        item->mark = mark;
}

void GetItemMark(MenuHandle menu, int16_t number, int16_t* mark)
{
    const MenuItem* item = menu_item(menu, number);
    *mark = item ? item->mark : int16_t(0);
}

Err SetMenuItemProperty(MenuHandle menu, int16_t number, OSType creator, OSType name, Ref value)
{
    MenuItem* item = menu_item(menu, number);
    if (!item)
        return kMenuItemNotFound;
    item->properties[{creator, name}] = value;
    return 0;
}

Err GetMenuItemProperty(MenuHandle menu, int16_t number, OSType creator, OSType name, Ref* value)
{
    const MenuItem* item = menu_item(menu, number);
    if (!item)
        return kMenuItemNotFound;
    const auto found = item->properties.find({creator, name});
    if (found == item->properties.end())
        return kMenuPropertyNotFound;
    *value = found->second;
    return 0;
}
