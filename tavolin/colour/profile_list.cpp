#include "tavolin/colour/profile_list.h"

#include "platform/toolbox/menus.h"

#include <algorithm>

namespace
{

std::vector<std::wstring> names_in(const ProfileCatalogue& catalogue)
{
    std::vector<std::wstring> names;
    for (const auto& [path, name] : catalogue)
        names.push_back(name);
    return names;
}

int16_t number_of(const std::wstring& name, const std::vector<std::wstring>& names)
{
    const auto found = std::ranges::find(names, name);
    return found == names.end() ? int16_t(1) : int16_t(found - names.begin() + 1);
}

} // namespace

ProfileList::Menu::Menu(const std::vector<std::wstring>& names) : handle(NewMenuUnicode(0, L"Profiles"))
{
    constexpr uint8_t placeholder[] = {1, ' '};
    for (const std::wstring& name : names) {
        MacAppendMenu(handle, placeholder);
        SetMenuItemTextUnicode(handle, CountMenuItems(handle), name);
    }
}

ProfileList::Menu::~Menu()
{
    DisposeMenu(handle);
}

ProfileList::ProfileList(DialogPtr dialog, int16_t item, const ProfileCatalogue& catalogue, const std::wstring& chosen)
    : m_names(names_in(catalogue)),
      m_choice(number_of(chosen, m_names)),
      m_menu(m_names),
      m_list(dialog, item, m_menu.handle, m_choice)
{
}

std::wstring ProfileList::Chosen() const
{
    return m_names.empty() ? std::wstring() : m_names[size_t(m_choice - 1)];
}
