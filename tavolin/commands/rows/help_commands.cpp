#include "tavolin/base/messages/messaging.h"
#include "tavolin/commands/rows/rows.h"
#include "tavolin/touch/tactiva_dialogs.h"
#include "tavolin/upcalls/help_pages.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/welcome/welcome_book.h"

namespace
{

void show_about_page()
{
    if (touch_mode_is_on())
        touch_about_command();
    else
        show_welcome_book_soon(WelcomePage::About);
}

void check_for_updates()
{
    const ModalMenuBar menus; // grey, while its windows wait
    if (Mivex::Ostro::IBridge* const bridge = messaging_bridge())
        bridge->CheckForUpdates();
}

constexpr CommandTableRow rows[] = {
    {"MenuHelp|Getting_Started", no_number, run<show_help_page, HelpPage::GettingStarted>, always.even_modal()},
    {"MenuHelp|Support", no_number, run<show_help_page, HelpPage::Support>, always.even_modal()},
    {"MenuHelp|Topics", no_number, run<show_help_page, HelpPage::Topics>, always.even_modal()},
    {"MenuHelp|Updates", no_number, run<check_for_updates>},
    {"MenuHelp|Welcome", no_number, run<show_welcome_book_soon, WelcomePage::Welcome, false>},
    {"Tactiva|About", no_number, run<show_about_page>, always},
};

} // namespace

CommandRows help_commands()
{
    return rows;
}
