#include "tavolin/io/files/string_map.h"

namespace DataBinding
{

namespace
{

// An element that is shorter than it says was cut off.
std::wstring take_whole_element(std::wstring& text)
{
    const std::wstring before = text;
    const std::wstring element = take_element_text(text);
    if (!before.starts_with(L'<' + std::to_wstring(element.size()) + L'>'))
        throw BadConversion();
    return element;
}

} // namespace

std::wstring ConversionPolicy<string_map>::ToText(const string_map& map)
{
    std::wstring text;
    for (const auto& [key, value] : map)
        for (const std::wstring element : {key.GetWide(), value.GetWide()})
            text += L'<' + std::to_wstring(element.size()) + L'>' + element;
    return text;
}

string_map ConversionPolicy<string_map>::FromText(const std::wstring& text)
{
    string_map map;
    std::wstring rest = text;
    while (!rest.empty()) {
        const std::wstring key = take_whole_element(rest);
        map[key] = take_whole_element(rest);
    }
    return map;
}

} // namespace DataBinding
