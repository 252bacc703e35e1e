#pragma once

#include "platform/toolbox/types.h"

#include <string>

class TNxStringUTF8;

// Numbered texts: item `item` of list `list`, both from 1. A missing one answers false, and gives
// its place between two "~".
bool get_ind_string(PascalBuffer text, int16_t list, int16_t item);
bool get_ind_string_w(std::wstring& text, int16_t list, int16_t item);
bool get_ind_string_utf8(TNxStringUTF8& text, int16_t list, int16_t item);
bool has_ind_string(int16_t list, int16_t item);

std::string indexed_text(int16_t list, int16_t item); // UTF-8
std::wstring indexed_text_w(int16_t list, int16_t item);
