#include "tavolin/app/windows/help_pages.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/commands/rows/rows.h"

namespace
{

constexpr int16_t about_alert = 3003;

constexpr CommandTableRow rows[] = {
    {"MenuHelp|Getting_Started", no_number, run<show_help_page, HelpPage::GettingStarted>, always.even_modal()},
    {"MenuHelp|Support", no_number, run<show_help_page, HelpPage::Support>, always.even_modal()},
    {"MenuHelp|Topics", no_number, run<show_help_page, HelpPage::Topics>, always.even_modal()},
    {"Tactiva|About", no_number, run<note_alert, about_alert>, always},
};

} // namespace

CommandRows help_commands()
{
    return rows;
}
