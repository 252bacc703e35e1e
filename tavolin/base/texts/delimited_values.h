#pragma once

#include <string>
#include <string_view>

// Layouts write several values into one text: "data-source: brush-size; default: 5;".

// What stands behind the first `key`, up to the next `closing` and without spaces around it. Empty: there is none.
std::string extract_delimited_value(const std::string& text, std::string_view key, char closing);
std::wstring extract_delimited_value_w(const std::wstring& text, std::wstring_view key, wchar_t closing);

void trim_spaces(std::string& text); // at both ends; tabs and the like stay
void trim_spaces(std::wstring& text);
