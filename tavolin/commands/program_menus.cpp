#include "tavolin/commands/program_menus.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/menus.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/commands/menu_pick.h"
#include "tavolin/commands/registered_menus.h"
#include "tavolin/commands/workspace_menu.h"
#include "tavolin/framework/services/menu.h"
#include "tavolin/io/document_templates.h"
#include "tavolin/painting/saved_strokes.h"
#include "tavolin/plugins/host/plugin_commands.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/interface_state.h"

namespace
{

Err menu_opens(void*, EventRef event, void*)
{
    MenuHandle menu = nullptr;
    if (GetEventParameter(event, '----', &menu))
        update_menu_items(menu);
    return kEventNotHandled;
}

void show_state(MenuHandle menu, int16_t item, const CommandState& state)
{
    (state.enabled ? EnableItem : DisableItem)(menu, item);
    if (state.checked)
        CheckItem(menu, item, *state.checked);
    if (!state.title.empty())
        set_menu_item_text(menu, item, state.title);
}

} // namespace

bool setup_menus()
{
    CommandItemTables& tables = get_command_item_tables();
    if (!ReloadCommandTables())
        return false;
    tables.SelectShortcutTable("MainShortcutKeyTable");
    build_bar_menus("MainDauberyMenuBar", BarMenus::InMenuBar);
    build_bar_menus("PaletteMenus", BarMenus::Palettes);
    if (tables.SelectShortcutTable("BrushCreatorShortcutKeyTable"))
        build_bar_menus("BrushCreatorMenuBar", BarMenus::Kept);
    tables.SelectShortcutTable("MainShortcutKeyTable");
    build_recent_documents_menu();
    build_workspace_menu();
    build_strokes_menu();
    build_template_menu();
    build_plugin_menus();

    constexpr EventType opening = {'menu', kMenuOpening};
    InstallEventHandler(GetApplicationEventTarget(), menu_opens, 1, &opening, nullptr);
    return true;
}

void update_menu_items(MenuHandle menu)
{
    update_registered_menu(menu);
    const int16_t count = CountMenuItems(menu);
    for (int16_t item = 1; item <= count; ++item) {
        const CommandItem* command = get_menu_item_command(menu, item);
        if (!command)
            continue;
        if (!command->flyoutBarRef.empty()) {
            if (command->guid == template_menu_key)
                build_template_menu(); // painters save new ones at any time
            const bool has_items = CountMenuItems(find_menu_item(command->guid).menu) > 0;
            (has_items ? EnableItem : DisableItem)(menu, item);
            continue;
        }
        set_menu_item_shortcut(menu, item, get_item_shortcut(*command));
        if (menu_command_is_picked())
            show_state(menu, item, {.enabled = true, .checked = false, .title = lookup_menu_label(command->guid)});
        else if (const CommandTableRow* row = find_command(command->guid))
            show_state(menu, item, row->State());
    }
}
