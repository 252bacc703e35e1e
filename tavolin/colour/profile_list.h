#pragma once

#include "tavolin/base/dialogs/popup_control.h"
#include "tavolin/colour/profile_catalogue.h"

#include <string>
#include <vector>

// A list of profiles in a dialog, by their names.
class ProfileList
{
public:
    // A name that is not in the catalogue gives the first one.
    ProfileList(DialogPtr dialog, int16_t item, const ProfileCatalogue& catalogue, const std::wstring& chosen);

    bool TrackClick() { return m_list.TrackClick(); } // true: another one was chosen
    std::wstring Chosen() const;                      // empty when there is none

private:
    struct Menu {
        explicit Menu(const std::vector<std::wstring>& names);
        ~Menu();
        Menu(const Menu&) = delete;
        const MenuHandle handle;
    };

    const std::vector<std::wstring> m_names;
    int16_t m_choice;
    const Menu m_menu;
    PopupControl m_list;
};
