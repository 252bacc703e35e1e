#include "tavolin/base/texts/menu_texts.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/string_table.h"

namespace
{

// Groups are the categories of the file.
const StringTable& menu_strings()
{
    static const StringTable table = [] {
        StringTable strings;
        strings.LoadResourceFile(L"MenuStrings.xml", false);
        return strings;
    }();
    return table;
}

} // namespace

std::wstring lookup_menu_string(const std::string& key)
{
    const std::wstring wide = utf8_to_w(key);
    const size_t bar = wide.find(L'|');
    const bool known = bar != wide.npos && menu_strings().Contains(wide.substr(0, bar), wide.substr(bar + 1));
    return known ? menu_strings().LookupPath(wide) : wide;
}

std::wstring lookup_menu_label(const std::string& key)
{
    std::wstring text = lookup_menu_string(key);
    if (const size_t mark = text.find(L'&'); mark != text.npos)
        text.erase(mark, 1);
    return text;
}

std::wstring general_text(const wchar_t* english)
{
    return StringTable::Instance().Lookup(L"General", english);
}
