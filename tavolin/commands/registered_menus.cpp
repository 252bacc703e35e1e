#include "tavolin/commands/registered_menus.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/framework/services/menu.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/ui_bindings.h"

#include <map>

namespace
{

constexpr size_t longest_name = 63;

struct RegisteredMenu {
    MenuHandle menu = nullptr;
    std::vector<std::string> names; // of item 1 and on
};

std::map<int16_t, RegisteredMenu>& registered_menus()
{
    static std::map<int16_t, RegisteredMenu> menus;
    return menus;
}

RegisteredMenu* find_registered_menu(int16_t menu_id)
{
    const auto found = registered_menus().find(menu_id);
    return found == registered_menus().end() ? nullptr : &found->second;
}

void bind_items(int16_t menu_id, const RegisteredMenu& registered)
{
    unbind_menu(menu_id);
    for (size_t place = 0; place < registered.names.size(); ++place)
        BindPaletteCommand({menu_id, int16_t(place + 1), nullptr}, registered.names[place]);
}

void enable_items(const RegisteredMenu& registered, bool on)
{
    for (int item = 0; size_t(item) <= registered.names.size(); ++item)
        (on ? EnableItem : DisableItem)(registered.menu, int16_t(item));
}

// The command's own key stands beside the item when it needs Ctrl.
void show_command_key(MenuHandle menu, int16_t item, const std::string& name)
{
    const CommandItem* command = find_command_item(GetCommandKeyById(FindMenuCommandIdByName(name.c_str())));
    const ShortcutCode code = command ? get_item_shortcut(*command) : 0;
    if (code & shortcut_cmd)
        set_menu_item_shortcut(menu, item, code);
}

} // namespace

void reset_menu_registry()
{
    for (const auto& [id, registered] : registered_menus())
        unbind_menu(id);
    registered_menus().clear();
}

void register_menu(MenuHandle menu, std::vector<std::string> names)
{
    if (!menu)
        return;
    unbind_menu((*menu)->menuID);
    registered_menus()[(*menu)->menuID] = {menu, std::move(names)};
}

void register_command_menu(MenuHandle menu)
{
    if (!menu)
        return;
    std::vector<std::string> names;
    for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
        std::wstring text = get_menu_item_text(menu, item);
        std::string name = w_to_utf8(text);
        if (split_command_suffix(text, name)) {
            set_menu_item_text(menu, item, text);
            show_command_key(menu, item, name);
        }
        names.push_back(name);
    }
    register_menu(menu, std::move(names));
    bind_items((*menu)->menuID, registered_menus()[(*menu)->menuID]);
}

void unregister_menu(int16_t menu_id)
{
    unbind_menu(menu_id);
    registered_menus().erase(menu_id);
}

void insert_registered_menu_item(int16_t menu_id, int16_t position, const std::string& name)
{
    RegisteredMenu* registered = find_registered_menu(menu_id);
    if (!registered || position < 1 || size_t(position) > registered->names.size() + 1)
        return;
    registered->names.insert(registered->names.begin() + position - 1, name.substr(0, longest_name));
    bind_items(menu_id, *registered);
}

void rename_registered_menu_item(int16_t menu_id, int16_t item, const std::string& name)
{
    RegisteredMenu* registered = find_registered_menu(menu_id);
    if (!registered || item < 1 || size_t(item) > registered->names.size())
        return;
    registered->names[size_t(item - 1)] = name.substr(0, longest_name);
    BindPaletteCommand({menu_id, item, nullptr}, registered->names[size_t(item - 1)]);
}

void remove_registered_menu_item(int16_t menu_id, int16_t position)
{
    RegisteredMenu* registered = find_registered_menu(menu_id);
    if (!registered || position < 1 || size_t(position) > registered->names.size())
        return;
    registered->names.erase(registered->names.begin() + position - 1);
    bind_items(menu_id, *registered);
}

std::string registered_command(int16_t menu_id, int16_t item)
{
    const RegisteredMenu* registered = find_registered_menu(menu_id);
    const bool exists = registered && item >= 1 && size_t(item) <= registered->names.size();
    return exists ? registered->names[size_t(item - 1)] : std::string();
}

void enable_all_registered_menus(bool on)
{
    for (const auto& [id, registered] : registered_menus())
        enable_items(registered, on);
    redraw_menu_bar_soon();
}

void update_registered_menu(MenuHandle menu)
{
    const RegisteredMenu* const registered = menu ? find_registered_menu((*menu)->menuID) : nullptr;
    if (!registered)
        return;
    enable_items(*registered, true);
    refresh_menu_state((*menu)->menuID);
}

void enable_named_menu_items(const std::string& name, MenuHandle menu, bool on)
{
    const RegisteredMenu* registered = menu ? find_registered_menu((*menu)->menuID) : nullptr;
    for (size_t place = 0; registered && place < registered->names.size(); ++place)
        if (registered->names[place] == name)
            (on ? EnableItem : DisableItem)(menu, int16_t(place + 1));
}

bool split_command_suffix(std::wstring& text, std::string& name)
{
    const size_t bar = text.find(L'|');
    if (bar == text.npos || bar + 1 == text.size())
        return false;
    name = w_to_utf8(text.substr(bar + 1)).substr(0, longest_name);
    text.resize(bar);
    return true;
}
