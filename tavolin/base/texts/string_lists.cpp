#include "tavolin/base/texts/string_lists.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/texts/string_substitution.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/pascal_strings.h"

namespace
{

constexpr wchar_t kCategory[] = L"Str#";

std::wstring item_key(int16_t list, int16_t item)
{
    return std::to_wstring(list) + L'_' + std::to_wstring(item);
}

} // namespace

bool has_ind_string(int16_t list, int16_t item)
{
    return StringTable::Instance().Contains(kCategory, item_key(list, item));
}

// The string files come first, then the toolbox's lists, then those of the substitution file.
bool get_ind_string_w(std::wstring& text, int16_t list, int16_t item)
{
    text = StringTable::Instance().Lookup(kCategory, item_key(list, item));
    if (has_ind_string(list, item))
        return true;
    uint8_t pascal[256] = {};
    GetIndString(pascal, list, item);
    if (pascal[0] == 0 && !CStringSubstitution::Instance().GetListItem(list, item, nullptr, pascal))
        return false;
    text = TNxStringUTF8(pascal);
    return true;
}

bool get_ind_string_utf8(TNxStringUTF8& text, int16_t list, int16_t item)
{
    std::wstring wide;
    const bool found = get_ind_string_w(wide, list, item);
    text = wide;
    return found;
}

bool get_ind_string(PascalBuffer text, int16_t list, int16_t item)
{
    std::wstring wide;
    const bool found = get_ind_string_w(wide, list, item);
    wstring_to_pstring(wide, text);
    return found;
}

std::string indexed_text(int16_t list, int16_t item)
{
    TNxStringUTF8 text;
    get_ind_string_utf8(text, list, item);
    return text.GetUTF8();
}

std::wstring indexed_text_w(int16_t list, int16_t item)
{
    std::wstring text;
    get_ind_string_w(text, list, item);
    return text;
}
