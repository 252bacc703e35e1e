#pragma once

#include "nxcore/strings/byte_string.h"
#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <string>
#include <vector>

// Values as text and back, for preferences, layouts and data sources. Numbers have a decimal point and no grouping,
// whatever the user's settings are.
namespace DataBinding
{

// The text is no value of the type.
struct BadConversion {
};

template <class T>
struct ConversionPolicy;

template <>
struct ConversionPolicy<bool> {
    static std::wstring ToText(bool value) { return value ? L"1" : L"0"; }
    static bool FromText(const std::wstring& text); // 1, 0, true, false
};

template <>
struct ConversionPolicy<int16_t> {
    static std::wstring ToText(int16_t value) { return std::to_wstring(value); }
    static int16_t FromText(const std::wstring& text);
};

template <>
struct ConversionPolicy<int32_t> {
    static std::wstring ToText(int32_t value) { return std::to_wstring(value); }
    static int32_t FromText(const std::wstring& text);
};

// From 2147483648 up the text is that of a negative number.
template <>
struct ConversionPolicy<uint32_t> {
    static std::wstring ToText(uint32_t value) { return std::to_wstring(int32_t(value)); }
    static uint32_t FromText(const std::wstring& text);
};

// Six significant digits.
template <>
struct ConversionPolicy<double> {
    static std::wstring ToText(double value);
    static double FromText(const std::wstring& text); // 0 for a text of fitting characters that is no number
};

template <>
struct ConversionPolicy<float> {
    static std::wstring ToText(float value) { return ConversionPolicy<double>::ToText(value); }
    static float FromText(const std::wstring& text) { return float(ConversionPolicy<double>::FromText(text)); }
};

template <>
struct ConversionPolicy<std::wstring> {
    static std::wstring ToText(const std::wstring& value) { return value; }
    static std::wstring FromText(const std::wstring& text) { return text; }
};

template <>
struct ConversionPolicy<std::string> {
    static std::wstring ToText(const std::string& value) { return mb_to_w(value); }
    static std::string FromText(const std::wstring& text) { return w_to_mb(text); }
};

template <>
struct ConversionPolicy<TNxStringUTF8> {
    static std::wstring ToText(const TNxStringUTF8& value) { return value; }
    static TNxStringUTF8 FromText(const std::wstring& text) { return text; }
};

template <>
struct ConversionPolicy<TNxDynamicString> {
    static std::wstring ToText(const TNxDynamicString& value) { return value; }
    static TNxDynamicString FromText(const std::wstring& text) { return text; }
};

// Pointers belong to the run and have no text.
template <class T>
struct ConversionPolicy<T*> {
    static std::wstring ToText(T*) { return {}; }
    static T* FromText(const std::wstring&) { return nullptr; }
};

// An element of a list is "<length>" and its text; the length counts UTF-16 units.
std::wstring element_text(const std::wstring& text);

// Takes the next one off the front; throws BadConversion for a text that ends too early.
std::wstring take_element_text(std::wstring& text);

template <class T>
struct ConversionPolicy<std::vector<T>> {
    static std::wstring ToText(const std::vector<T>& values)
    {
        std::wstring text;
        for (const T& value : values)
            text += element_text(ConversionPolicy<T>::ToText(value));
        return text;
    }
    static std::vector<T> FromText(std::wstring text)
    {
        std::vector<T> values;
        while (!text.empty())
            values.push_back(ConversionPolicy<T>::FromText(take_element_text(text)));
        return values;
    }
};

} // namespace DataBinding
