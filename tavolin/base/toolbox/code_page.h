#pragma once

#include <string>
#include <string_view>

// Texts of the system's 8-bit code page, Windows-1252, as older files keep them. Characters that the page lacks become
// "?"; bytes that it lacks are left out.
std::string utf8_to_code_page(std::string_view text);
std::string code_page_to_utf8(std::string_view text);
