#include "nxcore/strings/byte_string.h"

#include "nxcore/memory/allocator.h"
#include "nxcore/strings/ascii_translation.h"
#include "nxcore/strings/characters.h"
#include "nxcore/strings/letter_case.h"
#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <cwchar>
#include <limits>

namespace
{

// Four characters, the first in the top byte, up to a zero byte.
std::string four_characters(uint32_t code)
{
    std::string text;
    for (; code >> 24; code <<= 8)
        text += char(code >> 24);
    return text;
}

char decimal_sign()
{
    const Handle format = GetIntlResource(0);
    return format && *format ? char(**format) : '.';
}

} // namespace

TNxString& TNxString::operator=(const TNxString& other)
{
    if (this != &other)
        SetText(other.View());
    return *this;
}

void TNxString::SetText(std::string_view text)
{
    if (text.size() > std::numeric_limits<uint32_t>::max() / 2 || !MakeRoom(uint32_t(text.size())))
        return;
    const std::string_view kept = cut_to_bytes(text, m_capacity);
    m_byte_length = uint32_t(kept.size());
    if (m_capacity == 0)
        return;
    if (!kept.empty())
        std::memmove(m_text, kept.data(), kept.size());
    m_text[m_byte_length] = 0;
}

void TNxString::SetText(const TNxString& source, uint32_t start, uint32_t count)
{
    const std::string_view text = source.View();
    const std::string_view rest = text.substr(character_offset(text, start));
    SetText(count ? rest.substr(0, character_offset(rest, count)) : rest);
}

// What does not fit is cut from the end.
void TNxString::ReplaceBytes(uint32_t offset, uint32_t count, std::string_view with)
{
    if (with.data() >= m_text && with.data() <= m_text + m_byte_length)
        return ReplaceBytes(offset, count, std::string(with));
    const uint64_t newLength = uint64_t(m_byte_length) - count + with.size();
    if (newLength > std::numeric_limits<uint32_t>::max() / 2 || !MakeRoom(uint32_t(newLength)))
        return;
    const std::string_view inserted = cut_to_bytes(with, m_capacity - offset);
    const size_t tailStart = offset + inserted.size();
    const std::string_view tail = inserted.size() < with.size()
                                      ? std::string_view()
                                      : cut_to_bytes(View().substr(offset + count), m_capacity - tailStart);
    if (!tail.empty())
        std::memmove(m_text + tailStart, tail.data(), tail.size());
    if (!inserted.empty())
        std::memcpy(m_text + offset, inserted.data(), inserted.size());
    m_byte_length = uint32_t(tailStart + tail.size());
    if (m_capacity)
        m_text[m_byte_length] = 0;
}

uint32_t TNxString::Length() const
{
    return uint32_t(character_count(View()));
}

void TNxString::FromCPtr(const char* text)
{
    if (text)
        SetText(std::string_view(text));
}

void TNxString::FromPPtr(const unsigned char* pascal)
{
    if (pascal)
        SetText({reinterpret_cast<const char*>(pascal + 1), pascal[0]});
}

void TNxString::ToCPtr(char* buffer) const
{
    std::memcpy(buffer, m_text, m_byte_length + 1);
}

void TNxString::ToPPtr(unsigned char* buffer) const
{
    buffer[0] = uint8_t(m_byte_length);
    std::memcpy(buffer + 1, m_text, buffer[0]);
}

void TNxString::FromInt32(int32_t value)
{
    SetText(std::to_string(value));
}

void TNxString::FromReal32(float value, uint8_t digits)
{
    digits = std::min<uint8_t>(digits, 9);
    const double rounded = std::floor(std::abs(double(value)) * std::pow(10.0, digits) + 0.5);
    if (!std::isfinite(rounded))
        return SetText("0");
    char text[64];
    std::string number(text, size_t(std::snprintf(text, sizeof text, "%.0f", rounded)));
    if (number.size() <= digits)
        number.insert(0, digits + 1 - number.size(), '0');
    if (digits)
        number.insert(number.size() - digits, 1, decimal_sign());
    if (value < 0 && rounded > 0)
        number.insert(0, 1, '-');
    SetText(number);
}

int32_t TNxString::ToInt32() const
{
    std::string digits(View());
    std::erase(digits, ',');
    const long value = std::strtol(digits.c_str(), nullptr, 10);
    return int32_t(std::clamp<long>(value, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}

void TNxString::FromOSType(uint32_t code, bool raw)
{
    constexpr uint32_t kSmallestText = 0x21212121;
    if (!raw && code <= kSmallestText)
        FromInt32(int32_t(code));
    else
        SetText(four_characters(code));
}

TNxString& TNxString::operator+=(const TNxString& other)
{
    ReplaceBytes(m_byte_length, 0, other.View());
    return *this;
}

TNxString& TNxString::operator+=(char byte)
{
    ReplaceBytes(m_byte_length, 0, {&byte, 1});
    return *this;
}

TNxString& TNxString::operator+=(uint16_t character)
{
    ReplaceBytes(m_byte_length, 0, character_text(character));
    return *this;
}

TNxString& TNxString::operator+=(uint32_t fourCharacters)
{
    ReplaceBytes(m_byte_length, 0, four_characters(fourCharacters));
    return *this;
}

void TNxString::InsertStr(const TNxString& other, uint32_t index)
{
    if (index <= Length())
        ReplaceBytes(uint32_t(character_offset(View(), index)), 0, other.View());
}

bool TNxString::EraseStr(int32_t start, int32_t count)
{
    if (start < 0 || count < 1 || uint32_t(start) >= Length())
        return false;
    const size_t offset = character_offset(View(), size_t(start));
    const size_t size = character_offset(View().substr(offset), size_t(count));
    ReplaceBytes(uint32_t(offset), uint32_t(size), {});
    return true;
}

void TNxString::SetLength(uint32_t characters)
{
    SetText(View().substr(0, character_offset(View(), characters)));
}

void TNxString::SubString(uint32_t start, uint32_t count)
{
    const std::string_view rest = View().substr(character_offset(View(), start));
    SetText(rest.substr(0, character_offset(rest, count)));
}

void TNxString::SetCharAt(uint16_t character, int32_t index)
{
    const size_t offset = character_offset(View(), size_t(std::max(index, 0)));
    if (offset >= m_byte_length)
        return;
    const std::string with = character_text(character);
    const size_t size = character_size(View(), offset);
    if (IsDynamic() || m_byte_length + with.size() - size <= m_capacity)
        ReplaceBytes(uint32_t(offset), uint32_t(size), with);
}

uint16_t TNxString::GetCharAt(int32_t index) const
{
    const size_t offset = character_offset(View(), size_t(std::max(index, 0)));
    return offset < m_byte_length ? character_code(View(), offset) : 0;
}

void TNxString::ToUpper()
{
    SetText(wide_to_utf8(upper_case(utf8_to_wide(View()))));
}

int32_t TNxString::SearchStr(const TNxString& text, int32_t start) const
{
    if (start < 0)
        return -1;
    size_t at = character_offset(View(), size_t(start));
    for (int32_t index = start; at < m_byte_length; index++) {
        if (View().substr(at).starts_with(text.View()))
            return index;
        at += character_size(View(), at);
    }
    return -1;
}

int32_t TNxString::FindCharPos(uint16_t character, int32_t start) const
{
    if (start < 0)
        return -1;
    size_t at = character_offset(View(), size_t(start));
    for (int32_t index = start; at < m_byte_length; index++) {
        if (character_code(View(), at) == character)
            return index;
        at += character_size(View(), at);
    }
    return -1;
}

int32_t TNxString::FindCharPosFromRight(uint16_t character, int32_t start) const
{
    if (start < 0 || uint32_t(start) >= Length())
        return -1;
    int32_t found = -1;
    size_t at = 0;
    for (int32_t index = 0; index <= start; index++) {
        if (character_code(View(), at) == character)
            found = index;
        at += character_size(View(), at);
    }
    return found;
}

int TNxString::Compare(const TNxString& other) const
{
    return std::wcscoll(lower_case(utf8_to_wide(View())).c_str(), lower_case(utf8_to_wide(other.View())).c_str());
}

bool TNxString::IsEqualNotCaseSensitive(const TNxString& other) const
{
    return upper_case(utf8_to_wide(View())) == upper_case(utf8_to_wide(other.View()));
}

void TNxString::TranslateAscii(bool secondHalf)
{
    SetText(translate_bytes(View(), secondHalf));
}

void TNxString::ToResourceText(TNxString& out) const
{
    out = *this;
    out.TranslateAscii(true);
}

// Resource text may hold one variant for each system: "@M...@W...@".
void TNxString::FromResourceText()
{
    std::string_view text = View();
    if (text.starts_with('@')) {
        const size_t variant = text.find("@W");
        text = variant == text.npos ? std::string_view() : text.substr(variant + 2);
        text = text.substr(0, text.find('@'));
    }
    SetText(translate_bytes(text, false));
}

TNxDynamicString::TNxDynamicString() : TNxString(&m_none, 0) {}

TNxDynamicString::TNxDynamicString(const char* text) : TNxDynamicString()
{
    FromCPtr(text);
}

TNxDynamicString::TNxDynamicString(const char* text, uint32_t bytes) : TNxDynamicString()
{
    if (text)
        SetText({text, bytes});
}

TNxDynamicString::TNxDynamicString(const std::string& text) : TNxDynamicString()
{
    SetText(std::string_view(text));
}

TNxDynamicString::TNxDynamicString(const std::wstring& text) : TNxDynamicString(w_to_mb(text)) {}

TNxDynamicString::TNxDynamicString(const TNxString& other) : TNxDynamicString()
{
    SetText(other.View());
}

TNxDynamicString::TNxDynamicString(const TNxDynamicString& other) : TNxDynamicString()
{
    SetText(other.View());
}

TNxDynamicString::TNxDynamicString(const TNxString& other, uint32_t start, uint32_t count) : TNxDynamicString()
{
    SetText(other, start, count);
}

TNxDynamicString::~TNxDynamicString()
{
    if (m_text != &m_none)
        NxdeleteArrayFree(m_text);
}

TNxDynamicString& TNxDynamicString::operator=(const TNxDynamicString& other)
{
    TNxString::operator=(other);
    return *this;
}

TNxDynamicString& TNxDynamicString::operator=(const std::string& text)
{
    SetText(std::string_view(text));
    return *this;
}

TNxDynamicString& TNxDynamicString::operator=(const std::wstring& text)
{
    return *this = w_to_mb(text);
}

TNxDynamicString::operator std::wstring() const
{
    return mb_to_w(StrGet());
}

bool TNxDynamicString::MakeRoom(uint32_t bytes)
{
    if (bytes <= m_capacity)
        return true;
    const uint32_t room = m_byte_length ? bytes + bytes / 2 : bytes;
    void* block = Nxrealloc(m_text == &m_none ? nullptr : m_text, size_t(room) + 1);
    if (!block)
        return false;
    m_text = static_cast<char*>(block);
    m_text[m_byte_length] = 0;
    m_capacity = room;
    return true;
}

TNxString1023 operator+(const TNxString& a, const TNxString& b)
{
    TNxString1023 sum(a);
    sum += b;
    return sum;
}

TNxString1023 operator+(const TNxString& a, const char* b)
{
    return a + TNxString1023(b);
}

TNxString1023 operator+(const TNxString& a, const std::string& b)
{
    return a + b.c_str();
}

bool NxIsJapanSystem()
{
    static const bool answer = [] {
        const char* language = "";
        for (const char* variable : {"LC_ALL", "LC_CTYPE", "LANG"}) {
            const char* value = std::getenv(variable);
            if (value && *value) {
                language = value;
                break;
            }
        }
        const std::string_view name(language, std::min<size_t>(std::strlen(language), 2));
        return name == "ja" || name == "zh" || name == "ko";
    }();
    return answer;
}
