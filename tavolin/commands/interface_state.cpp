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

// Dialogs may end in another order than they began: one that comes up closes what only lives by the mouse.
struct ModalState {
    bool told = false;
    int scopes = 0;

    bool IsOn() const { return told || scopes > 0; }
};

ModalState& modal_state()
{
    static ModalState state;
    return state;
}

void change_modal_state(ModalState next)
{
    const bool modal = next.IsOn();
    const bool changes = std::exchange(modal_state(), next).IsOn() != modal;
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

} // namespace

void set_menu_bar_modal(bool modal)
{
    change_modal_state({modal, modal_state().scopes});
}

ModalMenuBar::ModalMenuBar()
{
    change_modal_state({modal_state().told, modal_state().scopes + 1});
}

ModalMenuBar::~ModalMenuBar()
{
    change_modal_state({modal_state().told, modal_state().scopes - 1});
}

bool menu_bar_is_modal()
{
    return modal_state().IsOn();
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
