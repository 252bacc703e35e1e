#include "tavolin/interface/pop_up_menu.h"

#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/upcalls/command_menus.h"

namespace
{

constexpr int16_t pop_up_menu_id = 1500;
constexpr uint8_t placeholder[] = "\x01 ", separator[] = "\x02(-";

} // namespace

PopUpMenu::PopUpMenu() : m_menu(NewMenuUnicode(pop_up_menu_id, {}))
{
    MacInsertMenu(m_menu, -1);
}

PopUpMenu::~PopUpMenu()
{
    MacDeleteMenu(pop_up_menu_id);
    DisposeMenu(m_menu);
}

int16_t PopUpMenu::Count() const
{
    return CountMenuItems(m_menu);
}

void PopUpMenu::Add(const std::wstring& text)
{
    InsertMenuItem(m_menu, placeholder, Count());
    SetMenuItemTextUnicode(m_menu, Count(), text);
}

void PopUpMenu::AddLine()
{
    InsertMenuItem(m_menu, separator, Count());
}

void PopUpMenu::AddCommand(const std::string& key)
{
    Add(lookup_menu_string(key));
    show_command_state(m_menu, Count(), key);
}

void PopUpMenu::Check(int16_t item, bool checked)
{
    CheckItem(m_menu, item, checked);
}

void PopUpMenu::Disable(int16_t item)
{
    DisableItem(m_menu, item);
}

int16_t PopUpMenu::Choose(Point screen_point, int16_t under_pointer) const
{
    close_transient_popup();
    return int16_t(PopUpMenuSelect(m_menu, screen_point.v, screen_point.h, under_pointer));
}
