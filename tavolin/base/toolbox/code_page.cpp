#include "tavolin/base/toolbox/code_page.h"
#include "platform/toolbox/text.h"

#include <cerrno>
#include <iconv.h>

namespace
{

std::string converted(const char* from, const char* to, std::string_view text, const char* instead)
{
    const iconv_t converter = iconv_open(to, from);
    std::string result;
    char* input = const_cast<char*>(text.data());
    size_t left = text.size();
    while (left > 0) {
        char buffer[256];
        char* output = buffer;
        size_t room = sizeof buffer;
        const size_t outcome = iconv(converter, &input, &left, &output, &room);
        result.append(buffer, size_t(output - buffer));
        if (outcome != size_t(-1) || errno == E2BIG)
            continue;
        result += instead;
        do {
            ++input;
            --left;
        } while (left > 0 && (uint8_t(*input) & 0xC0) == 0x80 && *instead);
    }
    iconv_close(converter);
    return result;
}

} // namespace

std::string utf8_to_code_page(std::string_view text)
{
    return converted("UTF-8", "WINDOWS-1252", text, "?");
}

std::string code_page_to_utf8(std::string_view text)
{
    return converted("WINDOWS-1252", "UTF-8", text, "");
}

bool is_utf8(std::string_view text)
{
    return converted("UTF-8", "UTF-8", text, "") == text;
}

std::string code_page_or_utf8(std::string_view text)
{
    return is_utf8(text) ? std::string(text) : code_page_to_utf8(text);
}

std::string to_code_page_or_utf8(std::string_view text)
{
    const std::string in_code_page = utf8_to_code_page(text);
    return code_page_or_utf8(in_code_page) == text ? in_code_page : std::string(text);
}

std::string record_bytes(const std::string& name)
{
    const std::wstring letters = utf8_to_wide(name);
    std::string bytes;
    for (const wchar_t letter : letters) {
        const std::optional<uint8_t> byte = mac_roman_byte(char32_t(letter));
        if (!byte)
            return name;
        bytes += char(*byte);
    }
    return bytes_to_wide(bytes) == letters ? bytes : name;
}
