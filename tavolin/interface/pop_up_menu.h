#pragma once

#include "platform/toolbox/menus.h"

#include <string>

// A menu that appears at a place of the screen, as long as it is needed.
class PopUpMenu
{
public:
    PopUpMenu();
    ~PopUpMenu();
    PopUpMenu(const PopUpMenu&) = delete;
    PopUpMenu& operator=(const PopUpMenu&) = delete;

    MenuHandle GetHandle() const { return m_menu; }
    int16_t Count() const;
    void Add(const std::wstring& text);
    void AddLine();
    void AddCommand(const std::string& key); // by its text, and grey when the command is
    void Check(int16_t item, bool checked = true);
    void Disable(int16_t item);

    // The chosen item, or 0. One of them may lie under the pointer at first.
    int16_t Choose(Point screen_point, int16_t under_pointer = 0) const;

private:
    const MenuHandle m_menu;
};
