#pragma once

#include <string>
#include <string_view>

// Names of files may be any bytes. Those that are no UTF-8 get characters that nobody else uses, and wide_to_utf8 gives
// them back. To be shown, they need others.
std::wstring file_name_to_wide(std::string_view name);
std::wstring without_broken_bytes(std::wstring text);
