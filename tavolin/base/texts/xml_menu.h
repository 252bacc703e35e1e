#pragma once

#include <string>
#include <vector>

class TNxStringUTF8;

// A menu from an XML file: a title and the texts of its items. A file that cannot be read gives an empty menu.
class XmlMenu
{
public:
    explicit XmlMenu(const TNxStringUTF8& path);

    const std::wstring& Title() const { return m_title; }
    std::wstring ItemText(int16_t item) const; // from 1; empty for others

private:
    std::wstring m_title;
    std::vector<std::wstring> m_items;
};

std::wstring xml_menu_path(const std::wstring& menuName);
