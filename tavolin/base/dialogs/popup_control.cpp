#include "tavolin/base/dialogs/popup_control.h"

#include "platform/toolbox/port.h"
#include "tavolin/base/toolbox/pascal_strings.h"

PopupControl::PopupControl(DialogPtr dialog, int16_t item, int16_t menu_id, int16_t& choice)
    : m_dialog(dialog), m_item(item), m_menu(MacGetMenu(menu_id)), m_owns_menu(true), m_choice(choice)
{
    Refresh();
}

PopupControl::PopupControl(DialogPtr dialog, int16_t item, MenuHandle menu, int16_t& choice)
    : m_dialog(dialog), m_item(item), m_menu(menu), m_owns_menu(false), m_choice(choice)
{
    Refresh();
}

PopupControl::~PopupControl()
{
    if (m_owns_menu && m_menu)
        DisposeMenu(m_menu);
}

bool PopupControl::TrackClick()
{
    if (!m_enabled || !m_menu)
        return false;
    const int16_t wanted = Qmw_GetComboBoxSelect(m_dialog, m_item);
    if (wanted == m_choice || wanted < 1)
        return false;
    if (!Qmw_GetItemEnabled(m_menu, wanted)) {
        Qmw_SetComboBoxSelect(m_dialog, m_item, m_choice);
        return false;
    }
    m_choice = wanted;
    return true;
}

void PopupControl::Enable(bool enable)
{
    if (enable == m_enabled)
        return;
    m_enabled = enable;
    Qmw_EnableControl(m_dialog, m_item, enable);
}

void PopupControl::Refresh()
{
    Qmw_BuildComboBox(m_dialog, m_item, m_menu, m_choice);
}

std::wstring PopupControl::ItemText() const
{
    uint8_t text[256] = {0};
    if (m_menu && m_choice >= 1 && m_choice <= CountMenuItems(m_menu))
        GetMenuItemText(m_menu, m_choice, text);
    return pstring_to_wstring(text);
}
