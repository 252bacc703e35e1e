#pragma once

#include "platform/toolbox/dialogs.h"

#include <string>

// A pop-up menu in a dialog, bound to a number: the choice, from 1. The item of the dialog gives the place.
//
//     PopupControl unit(dialog, unit_item, unit_menu, chosen_unit);
//     …
//     if (item == unit_item && unit.TrackClick()) … // the choice has changed
class PopupControl
{
public:
    PopupControl(DialogPtr dialog, int16_t item, int16_t menu_id, int16_t& choice); // of the resource 'MENU'
    PopupControl(DialogPtr dialog, int16_t item, MenuHandle menu, int16_t& choice); // which stays the caller's
    ~PopupControl();
    PopupControl(const PopupControl&) = delete;
    PopupControl& operator=(const PopupControl&) = delete;

    bool TrackClick(); // after the dialog reported the item; a disabled choice is taken back
    void Enable(bool enable);
    void Refresh();                // after the choice or the menu changed
    std::wstring ItemText() const; // of the choice

    MenuHandle Menu() const { return m_menu; }

private:
    const DialogPtr m_dialog;
    const int16_t m_item;
    const MenuHandle m_menu; // may be null: then there is nothing to choose
    const bool m_owns_menu;
    int16_t& m_choice;
    bool m_enabled = true;
};
