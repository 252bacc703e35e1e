#include "tavolin/upcalls/command_menus.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"

#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/framework/services/menu.h"

#include <map>

namespace
{

constexpr int16_t first_menu_id = 100;

struct PaletteMenu {
    int16_t kind;
    const char* key;
};
constexpr PaletteMenu palette_menus[] = {
    {17, "MenuPalettes|Colors"},
    {18, "MenuPalettes|Papers"},
    {19, "MenuPalettes|Gradients"},
    {22, "MenuPalettes|Weaves"},
    {28, "MenuPalettes|Layers"},
    {31, "MenuPalettes|Scripts"},
    {35, "MenuPalettes|Mixer"},
    {37, "MenuPalettes|Color_Info"},
    {38, "MenuPalettes|Color_Sets"},
    {53, "MenuPalettes|Info"},
    {176, "MenuPalettes|Channels"},
    {181, "MenuPalettes|Patterns"},
    {226, "MenuPalettes|Selection_Portfolio"},
    {227, "MenuPalettes|Image_Portfolio"},
    {228, "MenuPalettes|Tracker"},
};

std::map<std::string, MenuPlace>& menu_places()
{
    static std::map<std::string, MenuPlace> places;
    return places;
}

int16_t next_menu_id()
{
    static int16_t next = first_menu_id;
    return next++;
}

// Fills menus from bars, and the submenus of their items. A bar is not opened inside itself.
class MenuFiller
{
public:
    void Fill(Framework::Menu& menu, const CommandBar& bar)
    {
        m_path.insert(bar.guid);
        int16_t position = 0;
        for (const std::string& key : bar.items) {
            if (key == command_bar_line)
                menu.InsertSeparator(position);
            else
                menu.InsertItem(lookup_menu_string(key), position);
            ++position;
            if (const CommandItem* item = find_command_item(key))
                AttachCommand(menu, position, *item);
        }
        m_path.erase(bar.guid);
    }

private:
    void AttachCommand(Framework::Menu& menu, int16_t position, const CommandItem& item)
    {
        menu.SetItemCommand(position, &item);
        menu.SetItemShortcut(position, get_item_shortcut(item));
        if (item.flyoutBarRef.empty())
            return;
        const CommandBar* bar = get_command_item_tables().FindBar(item.flyoutBarRef);
        if (!bar || m_path.contains(bar->guid))
            return;
        // What is filled at run time is one menu, wherever it hangs.
        if (const MenuPlace& same = find_menu_item(item.guid); bar->items.empty() && GetMenuHandle(same.id)) {
            menu.SetItemSubmenu(position, same.id);
            return;
        }
        Framework::Menu submenu(next_menu_id(), lookup_menu_string(item.guid));
        menu.SetItemSubmenu(position, submenu.GetId());
        Fill(submenu, *bar);
        insert_menu(submenu, false);
        set_menu_item(item.guid, {submenu.GetHandle(), submenu.GetId()});
    }

    std::set<std::string> m_path;
};

void build_item_menu(const std::string& key, BarMenus place)
{
    Framework::Menu menu(next_menu_id(), lookup_menu_string(key));
    const CommandItem* item = find_command_item(key);
    const CommandBar* bar =
        item && !item->flyoutBarRef.empty() ? get_command_item_tables().FindBar(item->flyoutBarRef) : nullptr;
    if (!bar) {
        DisposeMenu(menu.GetHandle());
        return;
    }
    MenuFiller().Fill(menu, *bar);
    if (place != BarMenus::Kept)
        insert_menu(menu, place == BarMenus::InMenuBar);
    set_menu_item(item->guid, {menu.GetHandle(), menu.GetId()});
}

// The menus of a bar that were built.
template <class Act>
void for_each_menu(const std::string& bar_name, Act&& act)
{
    const CommandBar* bar = get_command_item_tables().FindBar(bar_name);
    if (!bar)
        return;
    for (const std::string& key : bar->items) {
        const auto place = menu_places().find(key);
        if (place != menu_places().end() && place->second.menu)
            act(place->second);
    }
}

} // namespace

void build_bar_menus(const std::string& bar_name, BarMenus place)
{
    if (const CommandBar* bar = get_command_item_tables().FindBar(bar_name))
        for (const std::string& key : bar->items)
            build_item_menu(key, place);
}

void remove_bar_menus(const std::string& bar)
{
    for_each_menu(bar, [](const MenuPlace& place) { MacDeleteMenu(place.id); });
}

void insert_bar_menus(const std::string& bar)
{
    for_each_menu(bar, [](const MenuPlace& place) { MacInsertMenu(place.menu, 0); });
}

void enable_bar_menus(const std::string& bar, bool enable)
{
    for_each_menu(bar, [enable](const MenuPlace& place) { (enable ? EnableItem : DisableItem)(place.menu, 0); });
}

MenuPlace& find_menu_item(const std::string& key)
{
    return menu_places()[key];
}

void set_menu_item(const std::string& key, MenuPlace place)
{
    menu_places()[key] = place;
}

MenuHandle get_palette_menu(int16_t palette_kind)
{
    for (const PaletteMenu& menu : palette_menus)
        if (menu.kind == palette_kind) {
            const auto place = menu_places().find(menu.key);
            return place == menu_places().end() ? nullptr : place->second.menu;
        }
    return nullptr;
}

void show_command_state(MenuHandle menu, int16_t item, const std::string& key)
{
    const CommandTableRow* const row = find_command(key);
    const CommandState state = row ? row->State() : CommandState{false, {}, {}};
    if (!state.enabled)
        DisableItem(menu, item);
    if (!state.title.empty())
        set_menu_item_text(menu, item, state.title);
}
