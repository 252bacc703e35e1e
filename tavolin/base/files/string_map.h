#pragma once

#include "tavolin/base/binding/preference_values.h"

#include <map>

// A small dictionary as one named value of the preferences.
using string_map = std::map<TNxStringUTF8, TNxStringUTF8>;

namespace DataBinding
{

// Keys and values by turns, in the order of the keys.
template <>
struct ConversionPolicy<string_map> {
    static std::wstring ToText(const string_map& map);
    static string_map FromText(const std::wstring& text);
};

} // namespace DataBinding
