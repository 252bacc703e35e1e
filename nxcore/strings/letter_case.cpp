#include "nxcore/strings/letter_case.h"

#include <algorithm>
#include <clocale>
#include <cwctype>

namespace
{

locale_t unicode()
{
    static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return locale;
}

std::wstring changed(std::wstring_view text, wchar_t (*change)(wchar_t))
{
    std::wstring result(text);
    std::ranges::transform(result, result.begin(), change);
    return result;
}

} // namespace

wchar_t upper_letter(wchar_t letter)
{
    if (letter < 0x80)
        return letter >= 'a' && letter <= 'z' ? letter - 32 : letter;
    return unicode() ? wchar_t(towupper_l(wint_t(letter), unicode())) : letter;
}

wchar_t lower_letter(wchar_t letter)
{
    if (letter < 0x80)
        return letter >= 'A' && letter <= 'Z' ? letter + 32 : letter;
    return unicode() ? wchar_t(towlower_l(wint_t(letter), unicode())) : letter;
}

std::wstring upper_case(std::wstring_view text)
{
    return changed(text, upper_letter);
}

std::wstring lower_case(std::wstring_view text)
{
    return changed(text, lower_letter);
}

bool sorts_before(std::wstring_view a, std::wstring_view b)
{
    const int order = lower_case(a).compare(lower_case(b));
    return order ? order < 0 : a < b;
}
