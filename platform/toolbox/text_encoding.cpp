#include "platform/toolbox/file_names.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace
{

constexpr std::array<uint16_t, 128> kMacRomanUpperHalf = {
    0x00C4, 0x00C5, 0x00C7, 0x00C9, 0x00D1, 0x00D6, 0x00DC, 0x00E1, 0x00E0, 0x00E2, 0x00E4, 0x00E3, 0x00E5,
    0x00E7, 0x00E9, 0x00E8, 0x00EA, 0x00EB, 0x00ED, 0x00EC, 0x00EE, 0x00EF, 0x00F1, 0x00F3, 0x00F2, 0x00F4,
    0x00F6, 0x00F5, 0x00FA, 0x00F9, 0x00FB, 0x00FC, 0x2020, 0x00B0, 0x00A2, 0x00A3, 0x00A7, 0x2022, 0x00B6,
    0x00DF, 0x00AE, 0x00A9, 0x2122, 0x00B4, 0x00A8, 0x2260, 0x00C6, 0x00D8, 0x221E, 0x00B1, 0x2264, 0x2265,
    0x00A5, 0x00B5, 0x2202, 0x2211, 0x220F, 0x03C0, 0x222B, 0x00AA, 0x00BA, 0x03A9, 0x00E6, 0x00F8, 0x00BF,
    0x00A1, 0x00AC, 0x221A, 0x0192, 0x2248, 0x2206, 0x00AB, 0x00BB, 0x2026, 0x00A0, 0x00C0, 0x00C3, 0x00D5,
    0x0152, 0x0153, 0x2013, 0x2014, 0x201C, 0x201D, 0x2018, 0x2019, 0x00F7, 0x25CA, 0x00FF, 0x0178, 0x2044,
    0x20AC, 0x2039, 0x203A, 0xFB01, 0xFB02, 0x2021, 0x00B7, 0x201A, 0x201E, 0x2030, 0x00C2, 0x00CA, 0x00C1,
    0x00CB, 0x00C8, 0x00CD, 0x00CE, 0x00CF, 0x00CC, 0x00D3, 0x00D4, 0xF8FF, 0x00D2, 0x00DA, 0x00DB, 0x00D9,
    0x0131, 0x02C6, 0x02DC, 0x00AF, 0x02D8, 0x02D9, 0x02DA, 0x00B8, 0x02DD, 0x02DB, 0x02C7};

// Half of a pair, which no text has alone.
constexpr char32_t first_broken_byte = 0xDC80, last_broken_byte = 0xDCFF;

struct Character {
    char32_t code;
    int length; // 0: no valid sequence starts here
};

Character read_utf8(std::string_view text)
{
    const auto byte = [&](size_t at) { return at < text.size() ? uint8_t(text[at]) : 0; };
    const auto follows = [&](size_t at) { return (byte(at) & 0xC0) == 0x80; };
    const uint32_t first = byte(0);
    if (first < 0x80)
        return {first, 1};
    if (first >= 0xC2 && first < 0xE0 && follows(1))
        return {(first & 0x1F) << 6 | (byte(1) & 0x3Fu), 2};
    if (first >= 0xE0 && first < 0xF0 && follows(1) && follows(2)) {
        const char32_t code = (first & 0x0F) << 12 | (byte(1) & 0x3Fu) << 6 | (byte(2) & 0x3Fu);
        if (code >= 0x800 && (code < 0xD800 || code > 0xDFFF))
            return {code, 3};
    }
    if (first >= 0xF0 && first < 0xF5 && follows(1) && follows(2) && follows(3)) {
        const char32_t code =
            (first & 0x07) << 18 | (byte(1) & 0x3Fu) << 12 | (byte(2) & 0x3Fu) << 6 | (byte(3) & 0x3Fu);
        if (code >= 0x10000 && code <= 0x10FFFF)
            return {code, 4};
    }
    return {0, 0};
}

int write_utf8(char32_t code, char bytes[4])
{
    if (code >= first_broken_byte && code <= last_broken_byte) {
        bytes[0] = char(code);
        return 1;
    }
    if (code > 0x10FFFF || (code >= 0xD800 && code <= 0xDFFF))
        code = 0xFFFD;
    if (code < 0x80) {
        bytes[0] = char(code);
        return 1;
    }
    const int length = code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
    for (int at = length - 1; at > 0; --at, code >>= 6)
        bytes[at] = char(0x80 | (code & 0x3F));
    bytes[0] = char((0xF00 >> length & 0xFF) | code);
    return length;
}

template <class ReadOther>
std::wstring decode(std::string_view text, ReadOther&& read_other)
{
    std::wstring wide;
    wide.reserve(text.size());
    while (!text.empty()) {
        const Character character = read_utf8(text);
        wide += wchar_t(character.length ? character.code : read_other(uint8_t(text[0])));
        text.remove_prefix(size_t(std::max(character.length, 1)));
    }
    return wide;
}

} // namespace

std::string wide_to_utf8(std::wstring_view text)
{
    std::string narrow;
    narrow.reserve(text.size());
    char bytes[4];
    for (const wchar_t character : text)
        narrow.append(bytes, size_t(write_utf8(char32_t(character), bytes)));
    return narrow;
}

std::wstring utf8_to_wide(std::string_view text)
{
    return decode(text, [](uint8_t) { return char32_t(0xFFFD); });
}

std::wstring file_name_to_wide(std::string_view name)
{
    return decode(name, [](uint8_t byte) { return first_broken_byte - 0x80 + byte; });
}

std::wstring without_broken_bytes(std::wstring text)
{
    std::ranges::replace_if(
        text, [](wchar_t one) { return char32_t(one) >= first_broken_byte && char32_t(one) <= last_broken_byte; },
        L'\uFFFD');
    return text;
}

std::wstring bytes_to_wide(std::string_view text)
{
    return decode(text, mac_roman_character);
}

std::wstring pascal_to_wide(ConstPascal text)
{
    return text ? bytes_to_wide({reinterpret_cast<const char*>(text + 1), text[0]}) : std::wstring();
}

void wide_to_pascal(std::wstring_view text, PascalBuffer pascal)
{
    char bytes[4];
    int used = 0;
    for (const wchar_t character : text) {
        const int length = write_utf8(char32_t(character), bytes);
        if (used + length > 255)
            break;
        std::memcpy(pascal + 1 + used, bytes, size_t(length));
        used += length;
    }
    pascal[0] = uint8_t(used);
}

char32_t mac_roman_character(uint8_t byte)
{
    return byte < 0x80 ? byte : kMacRomanUpperHalf[byte - 0x80];
}

std::optional<uint8_t> mac_roman_byte(char32_t character)
{
    if (character < 0x80)
        return uint8_t(character);
    const auto at = std::ranges::find(kMacRomanUpperHalf, character);
    if (at == kMacRomanUpperHalf.end())
        return std::nullopt;
    return uint8_t(0x80 + (at - kMacRomanUpperHalf.begin()));
}
