#include "tavolin/base/texts/xml_menu.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/texts/xml_tree.h"

XmlMenu::XmlMenu(const TNxStringUTF8& path)
{
    XmlHandlers handlers;
    handlers.elementStart = [this](const std::string& name, const XmlAttributes& attributes) {
        const auto title = attributes.find("title");
        const std::wstring text = title == attributes.end() ? std::wstring() : utf8_to_w(title->second);
        if (name == "menu")
            m_title = text;
        else if (name == "item")
            m_items.push_back(text);
    };
    XmlTreeReader::ParseFile(path, XmlEncoding::Latin1, handlers);
}

std::wstring XmlMenu::ItemText(int16_t item) const
{
    return item >= 1 && size_t(item) <= m_items.size() ? m_items[size_t(item) - 1] : std::wstring();
}

std::wstring xml_menu_path(const std::wstring& menuName)
{
    TNxStringUTF8 path = StringTable::Instance().Lookup(L"NTS_General", L"XML menu path");
    path.Replace(L"{Menu Name}", menuName, 0);
    return resource_root() + path.GetWide();
}
