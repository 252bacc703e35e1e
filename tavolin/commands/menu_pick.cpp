#include "tavolin/commands/menu_pick.h"

#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/framework/services/menu.h"
#include "tavolin/upcalls/command_menus.h"

namespace
{

bool picking = false;

} // namespace

bool menu_command_is_picked()
{
    return picking;
}

std::string pick_menu_command(Point on_screen)
{
    constexpr int16_t menu_id = 5401;
    const CommandBar* const bar = get_command_item_tables().FindBar("MainDauberyMenuBar");
    if (!bar)
        return {};
    Framework::Menu menus(menu_id, {});
    int16_t position = 0;
    for (const std::string& key : bar->items) {
        menus.InsertItem(lookup_menu_label(key), position++);
        menus.SetItemSubmenu(position, find_menu_item(key).id);
    }
    insert_menu(menus, false);
    picking = true;
    const int32_t selection = PopUpMenuSelect(menus.GetHandle(), on_screen.v, on_screen.h, 0);
    picking = false;
    MacDeleteMenu(menu_id);
    DisposeMenu(menus.GetHandle());
    const CommandItem* const command =
        get_menu_item_command(GetMenuHandle(int16_t(selection >> 16)), int16_t(selection));
    return command && command->flyoutBarRef.empty() ? command->guid : std::string();
}
