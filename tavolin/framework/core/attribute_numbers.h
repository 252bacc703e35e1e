#pragma once

#include "platform/drawing/theme.h"

#include <charconv>
#include <string>

// The number that the text of an attribute begins with. Without one the value stays.
template <class Number>
void read_number(const std::string& text, Number& value)
{
    std::from_chars(text.data(), text.data() + text.size(), value);
}

template <class Number>
Number number_or(const std::string& text, Number otherwise)
{
    read_number(text, otherwise);
    return otherwise;
}

inline int32_t scaled_number(const std::string& text, int32_t otherwise) // as large as the interface
{
    return theme::scaled(number_or(text, otherwise));
}
