#include "tavolin/base/binding/value_conversion.h"

#include <algorithm>
#include <cerrno>
#include <cwchar>
#include <limits>
#include <locale>
#include <sstream>

namespace DataBinding
{
namespace
{

// An optional sign and at least one digit, nothing else.
bool is_integer_text(std::wstring_view text)
{
    if (text.size() > 1 && (text[0] == L'+' || text[0] == L'-'))
        text.remove_prefix(1);
    return !text.empty() && text.find_first_not_of(L"0123456789") == text.npos;
}

int64_t read_integer(const std::wstring& text, int64_t lowest, int64_t highest)
{
    if (!is_integer_text(text))
        throw BadConversion();
    errno = 0;
    const int64_t value = std::wcstoll(text.c_str(), nullptr, 10);
    if (errno != 0 || value < lowest || value > highest)
        throw BadConversion();
    return value;
}

template <class T>
T read_integer(const std::wstring& text)
{
    return T(read_integer(text, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

size_t utf16_units(wchar_t character)
{
    return uint32_t(character) > 0xFFFF ? 2 : 1;
}

} // namespace

bool ConversionPolicy<bool>::FromText(const std::wstring& text)
{
    if (text == L"1" || text == L"true")
        return true;
    if (text == L"0" || text == L"false")
        return false;
    throw BadConversion();
}

int16_t ConversionPolicy<int16_t>::FromText(const std::wstring& text)
{
    return read_integer<int16_t>(text);
}

int32_t ConversionPolicy<int32_t>::FromText(const std::wstring& text)
{
    return read_integer<int32_t>(text);
}

uint32_t ConversionPolicy<uint32_t>::FromText(const std::wstring& text)
{
    constexpr int64_t kHighest = std::numeric_limits<uint32_t>::max();
    return uint32_t(read_integer(text, -kHighest, kHighest));
}

std::wstring ConversionPolicy<double>::ToText(double value)
{
    std::wostringstream stream;
    stream.imbue(std::locale::classic());
    stream << value;
    return stream.str();
}

double ConversionPolicy<double>::FromText(const std::wstring& text)
{
    if (text.empty() || text.find_first_not_of(L"0123456789+-dDeE.") != text.npos)
        throw BadConversion();
    std::wistringstream stream(text);
    stream.imbue(std::locale::classic());
    double value = 0;
    stream >> value;
    return value;
}

std::wstring element_text(const std::wstring& text)
{
    size_t units = 0;
    for (const wchar_t character : text)
        units += utf16_units(character);
    return L'<' + std::to_wstring(units) + L'>' + text;
}

std::wstring take_element_text(std::wstring& text)
{
    const size_t end = text.find(L'>');
    if (text[0] != L'<' || end == text.npos)
        throw BadConversion();
    const size_t length = ConversionPolicy<uint32_t>::FromText(text.substr(1, end - 1));
    size_t next = end + 1;
    for (size_t units = 0; units < length; ++next) {
        if (next == text.size())
            throw BadConversion();
        units += utf16_units(text[next]);
    }
    std::wstring element = text.substr(end + 1, next - end - 1);
    text.erase(0, next);
    return element;
}

} // namespace DataBinding
