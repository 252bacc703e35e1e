#pragma once

#include "tavolin/base/binding/preference_values.h"

#include <map>

// A small dictionary as one named value of the preferences.
using StringMap = std::map<TNxStringUTF8, TNxStringUTF8>;

namespace DataBinding
{

// Keys and values by turns, in the order of the keys.
template <>
struct ConversionPolicy<StringMap> {
    static std::wstring ToText(const StringMap& map);
    static StringMap FromText(const std::wstring& text);
};

} // namespace DataBinding
