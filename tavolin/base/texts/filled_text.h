#pragma once

#include <initializer_list>
#include <string>

// A text of the interface with its values: the first wherever it has "{0}", the next for "{1}", and so on. Places that
// no value is given for stay.
std::wstring filled_text(const std::wstring& text, std::initializer_list<std::wstring> values);
