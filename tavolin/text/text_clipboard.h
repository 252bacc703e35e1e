#pragma once

#include <optional>
#include <string>

// Text on the clipboard, alone.
void put_text_on_scrap(const std::wstring& text);
std::optional<std::wstring> get_text_from_scrap(); // nothing: there is none
bool scrap_has_text();
