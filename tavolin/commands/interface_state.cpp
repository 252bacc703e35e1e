#include "tavolin/upcalls/interface_state.h"

#include "platform/toolbox/menus.h"
#include "platform/toolbox/port.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/upcalls/command_menus.h"
#include "tavolin/upcalls/ui_bindings.h"

#include <utility>

namespace
{

bool& modal_flag()
{
    static bool modal = false;
    return modal;
}

} // namespace

void set_menu_bar_modal(bool modal)
{
    const bool changes = std::exchange(modal_flag(), modal) != modal;
    enable_bar_menus("MainDauberyMenuBar", !modal);
    enable_bar_menus("PaletteMenus", !modal);
    Qmw_SetCtrlAltAsModifier(!modal);
    if (changes) {
        MacDrawMenuBar();
        Framework::ItemFactory::Instance().BroadcastNotification(modal ? "show-modal" : "close-modal");
    }
    if (!modal)
        update_last_effect_items();
}

bool menu_bar_is_modal()
{
    return modal_flag();
}

void update_last_effect_items()
{
    if (menu_bar_is_modal())
        return;
    refresh_ui_state();
    update_edit_command_states();
    enable_named_command("Last Effect", is_command_key_enabled("MenuEffects|Last_Effect"));
    enable_named_command("2nd Last Effect", is_command_key_enabled("MenuEffects|2nd_Last_Effect"));
}
