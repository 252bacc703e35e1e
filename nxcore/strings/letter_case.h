#pragma once

#include <string>
#include <string_view>

// Letter case by Unicode, whatever the user's language.
wchar_t upper_letter(wchar_t letter);
wchar_t lower_letter(wchar_t letter);

std::wstring upper_case(std::wstring_view text);
std::wstring lower_case(std::wstring_view text);

// The order of names in lists that must come out the same on every system: without regard to case, and by code where
// names differ in nothing else.
bool sorts_before(std::wstring_view a, std::wstring_view b);
