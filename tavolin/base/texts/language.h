#pragma once

#include <string>

class TNxStringUTF8;

// The language of the interface, a code such as "EN" that also names a folder of resources: the user's choice
// ("UILanguage" in the settings), else the desktop's language by "LanguageMap.xml", else "EN". A language without a
// folder counts as "EN".
std::string get_ui_language();
TNxStringUTF8 ui_language_utf8();

// Adds "lang=" and the language to an address that does not have it yet.
void add_language_query(TNxStringUTF8& address);

// Replaces "<LangCode>" and the tokens of the messaging service.
void expand_url_tokens(TNxStringUTF8& address);
