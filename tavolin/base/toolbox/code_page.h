#pragma once

#include <string>
#include <string_view>

// Texts of the system's 8-bit code page, Windows-1252, as older files keep them. Characters that the page lacks become
// "?"; bytes that it lacks are left out.
std::string utf8_to_code_page(std::string_view text);
std::string code_page_to_utf8(std::string_view text);

// Texts in files that were written either way: what is valid UTF-8 is read as such.
bool is_utf8(std::string_view text);
std::string code_page_or_utf8(std::string_view text);

// For them: the code page, which older programs read, where it has all letters.
std::string to_code_page_or_utf8(std::string_view text);

// A name for a field of a record: a byte a letter where the Macintosh character set has them all, else UTF-8.
// `bytes_to_wide` reads both.
std::string record_bytes(const std::string& name);
