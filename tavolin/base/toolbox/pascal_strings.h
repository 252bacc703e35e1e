#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <string>

// Pascal texts: a length byte, then up to 255 bytes of UTF-8. All outputs have room for 256 bytes.

void copy_pstring(PascalBuffer to, ConstPascal from);   // null: empty
void copy_pstring32(PascalBuffer to, ConstPascal from); // at most 32 bytes, into a buffer of 33
void append_pstring(PascalBuffer to, ConstPascal more); // what does not fit is dropped
bool equal_pstrings(ConstPascal a, ConstPascal b);      // exactly

std::string pstring_to_string(ConstPascal text);
std::wstring pstring_to_wstring(ConstPascal text);
void string_to_pstring(const std::string& text, PascalBuffer out);
void wstring_to_pstring(const std::wstring& text, PascalBuffer out);

// A text for a call that takes a Pascal one.
struct PascalName {
    explicit PascalName(const std::string& name) { string_to_pstring(name, text); }

    uint8_t text[256];
};

// Through the second half of the program's translation table.
void translate_pascal_text(ConstPascal text, PascalBuffer out);

// Shortens a text that is wider in the current port's font and puts an ellipsis behind it. False when it fits.
bool truncate_pstring_to_width(PascalBuffer text, int16_t width);
