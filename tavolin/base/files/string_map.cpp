#include "tavolin/base/files/string_map.h"

namespace DataBinding
{

std::wstring ConversionPolicy<StringMap>::ToText(const StringMap& map)
{
    std::wstring text;
    for (const auto& [key, value] : map)
        text += element_text(key) + element_text(value);
    return text;
}

StringMap ConversionPolicy<StringMap>::FromText(const std::wstring& text)
{
    StringMap map;
    std::wstring rest = text;
    while (!rest.empty()) {
        const std::wstring key = take_element_text(rest);
        map[key] = take_element_text(rest);
    }
    return map;
}

} // namespace DataBinding
