#include "tavolin/base/texts/delimited_values.h"

namespace
{

template <class Character>
void trim(std::basic_string<Character>& text)
{
    constexpr Character space = ' ';
    text.erase(text.find_last_not_of(space) + 1);
    text.erase(0, text.find_first_not_of(space));
}

template <class Character>
std::basic_string<Character> extract(const std::basic_string<Character>& text, std::basic_string_view<Character> key,
                                     Character closing)
{
    const size_t found = text.find(key);
    if (found == text.npos)
        return {};
    const size_t start = found + key.size(), end = text.find(closing, start);
    if (end == text.npos)
        return {};
    std::basic_string<Character> value = text.substr(start, end - start);
    trim(value);
    return value;
}

} // namespace

std::string extract_delimited_value(const std::string& text, std::string_view key, char closing)
{
    return extract(text, key, closing);
}

std::wstring extract_delimited_value_w(const std::wstring& text, std::wstring_view key, wchar_t closing)
{
    return extract(text, key, closing);
}

void trim_spaces(std::string& text)
{
    trim(text);
}

void trim_spaces(std::wstring& text)
{
    trim(text);
}
