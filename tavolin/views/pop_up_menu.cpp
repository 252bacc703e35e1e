#include "tavolin/views/pop_up_menu.h"

#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/commands/command_row.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/commands/menu_texts.h"

namespace
{
constexpr int16_t pop_up_menu_id = 1500;
}

PopUpMenu::PopUpMenu() : Menu(pop_up_menu_id, L"")
{
    insert_menu(*this, false);
}

PopUpMenu::~PopUpMenu()
{
    MacDeleteMenu(pop_up_menu_id);
    DisposeMenu(GetHandle());
}

int16_t PopUpMenu::Count() const
{
    return CountMenuItems(GetHandle());
}

void PopUpMenu::Add(const std::wstring& text)
{
    InsertItem(text, Count());
}

void PopUpMenu::AddLine()
{
    InsertSeparator(Count());
}

void PopUpMenu::AddCommand(const std::string& key)
{
    Add(lookup_menu_string(key));
    const CommandTableRow* const row = find_command(key);
    const CommandState state = row ? row->State() : CommandState{false, {}, {}};
    if (!state.enabled)
        Disable(Count());
    if (!state.title.empty())
        set_menu_item_text(GetHandle(), Count(), state.title);
}

void PopUpMenu::Check(int16_t item, bool checked)
{
    CheckItem(GetHandle(), item, checked);
}

void PopUpMenu::Disable(int16_t item)
{
    DisableItem(GetHandle(), item);
}

int16_t PopUpMenu::Choose(Point screen_point, int16_t under_pointer) const
{
    close_transient_popup();
    return int16_t(PopUpMenuSelect(GetHandle(), screen_point.v, screen_point.h, under_pointer));
}
