#pragma once

#include <string>

// The text of a command or menu by its key; the key itself when it has none.
std::wstring lookup_menu_string(const std::string& key);

std::wstring lookup_menu_label(const std::string& key); // without the mark of an access key

// A text that tells the state of the program, such as "Hide Grid"; its English form is the key.
std::wstring general_text(const wchar_t* english);
