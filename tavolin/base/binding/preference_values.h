#pragma once

#include "tavolin/base/binding/value_conversion.h"

#include <optional>
#include <string>
#include <vector>

// Values that the user's preferences keep from one session to the next, by name. Reading and writing works on the file
// in memory; preference_file.h says when it reaches the disk.
namespace DataBinding
{

// Whether the user's preferences can be kept at all.
bool preferences_available();

std::optional<std::wstring> read_preference_text(const std::string& name);
std::optional<std::vector<std::wstring>> read_preference_list(const std::string& name);
void write_preference_text(const std::string& name, const std::wstring& text);
void write_preference_list(const std::string& name, const std::vector<std::wstring>& items);

// False, and the value stays, when there is none or it does not read as the type.
template <class T>
bool read_preference(const std::string& name, T& value)
{
    const std::optional<std::wstring> text = read_preference_text(name);
    if (!text)
        return false;
    try {
        value = ConversionPolicy<T>::FromText(*text);
        return true;
    } catch (const BadConversion&) {
        return false;
    }
}

template <class T>
bool read_preference(const std::string& name, std::vector<T>& values)
{
    const std::optional<std::vector<std::wstring>> items = read_preference_list(name);
    if (!items)
        return false;
    try {
        std::vector<T> read;
        for (const std::wstring& item : *items)
            read.push_back(ConversionPolicy<T>::FromText(item));
        values = std::move(read);
        return true;
    } catch (const BadConversion&) {
        return false;
    }
}

template <class T>
void write_preference(const std::string& name, const T& value)
{
    write_preference_text(name, ConversionPolicy<T>::ToText(value));
}

template <class T>
void write_preference(const std::string& name, const std::vector<T>& values)
{
    std::vector<std::wstring> items;
    for (const T& value : values)
        items.push_back(ConversionPolicy<T>::ToText(value));
    write_preference_list(name, items);
}

} // namespace DataBinding
