#pragma once

#include <string>
#include <string_view>

// Text in the units that clipboards and files count.

std::u16string wide_to_utf16(std::wstring_view text);
std::wstring utf16_to_wide(std::u16string_view units); // ends at the first 0
