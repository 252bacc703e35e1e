#include "platform/toolbox/text.h"

#include "platform/toolbox/memory.h"

#include <charconv>
#include <cwctype>
#include <langinfo.h>
#include <limits>
#include <locale.h>
#include <wctype.h>

namespace
{

// The letter below an accent, for the letters of Western and Central Europe.
wchar_t without_accent(wchar_t letter)
{
    static constexpr std::wstring_view kAccented = L"àáâãäåāăąçćčďđèéêëēėęěìíîïīįłñńňòóôõöøōőŕřśšşťţùúûüūůűųýÿžźż";
    static constexpr std::wstring_view kPlain = L"aaaaaaaaacccddeeeeeeeeiiiiiilnnnoooooooorrsssttuuuuuuuuyyzzz";
    static_assert(kAccented.size() == kPlain.size());
    const size_t at = kAccented.find(letter);
    return at == kAccented.npos ? letter : kPlain[at];
}

std::wstring sort_key(ConstPascal text)
{
    std::wstring key = pascal_to_wide(text);
    for (wchar_t& letter : key)
        letter = without_accent(lower_case(letter));
    return key;
}

} // namespace

wchar_t lower_case(wchar_t letter)
{
    static const locale_t s_locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return wchar_t(s_locale ? towlower_l(wint_t(letter), s_locale) : std::towlower(wint_t(letter)));
}

void NumToString(int32_t number, PascalBuffer text)
{
    char* first = reinterpret_cast<char*>(text + 1);
    text[0] = uint8_t(std::to_chars(first, first + 16, number).ptr - first);
}

void StringToNum(ConstPascal text, int32_t* number)
{
    int64_t value = 0;
    bool negative = false;
    for (int at = 1; at <= text[0]; ++at) {
        const uint8_t character = text[at];
        if (character == '-')
            negative = true;
        else if (character >= '0' && character <= '9')
            value = std::min<int64_t>(value * 10 + (character - '0'), int64_t(1) << 31);
        else if (character != ' ' && character != '+') {
            value = 0;
            break;
        }
    }
    value = negative ? -value : value;
    *number = int32_t(std::min<int64_t>(value, std::numeric_limits<int32_t>::max()));
}

int CompareText(ConstPascal a, ConstPascal b)
{
    return sort_key(a).compare(sort_key(b));
}

int16_t IUEqualString(ConstPascal a, ConstPascal b)
{
    return CompareText(a, b) != 0;
}

namespace
{

// Of the user's country. The program itself writes numbers with a point.
uint8_t decimal_sign_of_locale()
{
    const locale_t country = newlocale(LC_NUMERIC_MASK, "", nullptr);
    const std::string sign = country ? nl_langinfo_l(RADIXCHAR, country) : ".";
    if (country)
        freelocale(country);
    return sign == "," ? ',' : '.';
}

} // namespace

Handle GetIntlResource(int16_t number)
{
    static const Handle s_numbers = [] {
        const uint8_t sign = decimal_sign_of_locale();
        const uint8_t kNumberFormat[] = {sign, uint8_t(sign == ',' ? '.' : ','), ';', '$', 0, 0};
        Handle format = NewHandle(0);
        PtrAndHand(kNumberFormat, format, sizeof kNumberFormat);
        return format;
    }();
    return number == 0 ? s_numbers : nullptr;
}

Ref GetScriptManagerVariable(int16_t)
{
    return 0;
}

void KeyScript(int16_t) {}

int16_t CharacterByteType(const char*, int16_t)
{
    return 0;
}
