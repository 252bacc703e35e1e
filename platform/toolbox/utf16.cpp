#include "platform/toolbox/utf16.h"

#include <cstdint>

std::u16string wide_to_utf16(std::wstring_view text)
{
    std::u16string units;
    for (const wchar_t character : text) {
        const auto code = uint32_t(character);
        if (code < 0x10000) {
            units += char16_t(code);
        } else {
            units += char16_t(0xD800 + ((code - 0x10000) >> 10));
            units += char16_t(0xDC00 + (code & 0x3FF));
        }
    }
    return units;
}

std::wstring utf16_to_wide(std::u16string_view units)
{
    std::wstring text;
    for (size_t i = 0; i < units.size() && units[i] != 0; ++i) {
        const bool pair = (units[i] & 0xFC00) == 0xD800 && i + 1 < units.size();
        if (pair)
            text += wchar_t(0x10000 + ((units[i] & 0x3FF) << 10) + (units[i + 1] & 0x3FF));
        else
            text += wchar_t(units[i]);
        i += pair;
    }
    return text;
}
