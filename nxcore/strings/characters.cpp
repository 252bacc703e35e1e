#include "nxcore/strings/characters.h"

#include "platform/toolbox/text.h"

#include <algorithm>

size_t character_size(std::string_view text, size_t offset)
{
    const uint8_t first = uint8_t(text[offset]);
    const size_t size = first < 0xC2 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : first < 0xF5 ? 4 : 1;
    if (offset + size > text.size())
        return 1;
    const auto continues = [](char byte) { return (uint8_t(byte) & 0xC0) == 0x80; };
    return std::ranges::all_of(text.substr(offset + 1, size - 1), continues) ? size : 1;
}

uint16_t character_code(std::string_view text, size_t offset)
{
    const size_t size = character_size(text, offset);
    return size == 1 ? uint8_t(text[offset]) : uint16_t(utf8_to_wide(text.substr(offset, size))[0]);
}

std::string character_text(uint16_t code)
{
    const wchar_t character = code;
    return wide_to_utf8({&character, 1});
}

size_t character_count(std::string_view text)
{
    size_t count = 0;
    for (size_t at = 0; at < text.size(); at += character_size(text, at))
        count++;
    return count;
}

size_t character_offset(std::string_view text, size_t index)
{
    size_t at = 0;
    for (; index > 0 && at < text.size(); index--)
        at += character_size(text, at);
    return at;
}

std::string_view cut_to_bytes(std::string_view text, size_t limit)
{
    if (text.size() <= limit)
        return text;
    size_t end = 0;
    for (size_t size; end < limit && end + (size = character_size(text, end)) <= limit;)
        end += size;
    return text.substr(0, end);
}
