#pragma once

#include "platform/toolbox/types.h"

#include <optional>
#include <string>
#include <string_view>

// Pascal texts, numbers and dates as a person reads them.
//
// In a Pascal text a valid UTF-8 sequence is one character; any other byte is Mac Roman.

std::string wide_to_utf8(std::wstring_view text);
std::wstring utf8_to_wide(std::string_view text); // broken sequences become U+FFFD; for paths: file_name_to_wide

std::wstring pascal_to_wide(ConstPascal text);
std::wstring bytes_to_wide(std::string_view text);         // the same rule for any run of bytes, but not for paths
void wide_to_pascal(std::wstring_view text, PascalBuffer); // UTF-8, cut at a character

// The Macintosh character set: 256 characters, both ways.
char32_t mac_roman_character(uint8_t byte);
std::optional<uint8_t> mac_roman_byte(char32_t character);

void NumToString(int32_t number, PascalBuffer text);
void StringToNum(ConstPascal text, int32_t* number); // signs and blanks are allowed; junk gives 0

struct DateParts {
    int16_t year, month, day, hour, minute, second;
    int16_t weekday; // 1 = Sunday to 7
};

// Seconds since the start of 1904, local time; also stored in `seconds` unless that is null.
uint32_t GetDateTime(uint32_t* seconds);
void SecondsToDate(uint32_t seconds, DateParts* date);
uint32_t DateToSeconds(const DateParts* date); // the weekday is ignored

enum DateForm : int8_t { kShortDate = 0, kLongDate = 1, kAbbreviatedDate = 2 };

void IUDateString(uint32_t seconds, int8_t form, PascalBuffer text);
void IUTimeString(uint32_t seconds, bool with_seconds, PascalBuffer text);

// Read what the two functions above write; the other parts of `date` keep their values.
bool ParseDate(ConstPascal text, DateParts* date);
bool ParseTime(ConstPascal text, DateParts* date);

wchar_t lower_case(wchar_t letter); // in every script, whatever the locale

// Case and accents are ignored. 0 = equal.
int16_t IUEqualString(ConstPascal a, ConstPascal b);
int CompareText(ConstPascal a, ConstPascal b); // below 0, 0, above 0: the order for sorting

Handle GetIntlResource(int16_t number); // 0: the first byte is the decimal sign
Ref GetScriptManagerVariable(int16_t selector);
void KeyScript(int16_t script);
int16_t CharacterByteType(const char* text, int16_t at);
