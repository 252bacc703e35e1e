#include "nxcore/strings/wide_string.h"

#include "nxcore/strings/byte_string.h"
#include "nxcore/strings/letter_case.h"
#include "platform/toolbox/text.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <cwchar>
#include <limits>
#include <sys/stat.h>

namespace
{

constexpr wchar_t kSeparator = L'/';

wchar_t widened(char character)
{
    return uint8_t(character);
}

std::wstring up_to_zero(std::wstring text)
{
    text.resize(std::min(text.find(L'\0'), text.size()));
    return text;
}

// The length byte tells the length modulo 256, and that many bytes follow.
void write_pascal(const std::string& text, unsigned char* buffer)
{
    buffer[0] = uint8_t(text.size());
    std::memcpy(buffer + 1, text.data(), buffer[0]);
}

wchar_t folded(wchar_t letter)
{
    return letter >= L'A' && letter <= L'Z' ? letter + 32 : letter;
}

} // namespace

TNxStringUTF8::TNxStringUTF8(const char* text)
{
    FromCPtr(text);
}

TNxStringUTF8::TNxStringUTF8(const std::string& text)
{
    FromCPtr(text.c_str());
}

TNxStringUTF8::TNxStringUTF8(const TNxString& text)
{
    FromTNxString(text);
}

TNxStringUTF8::TNxStringUTF8(const unsigned char* pascal)
{
    FromPPtr(pascal);
}

TNxStringUTF8::TNxStringUTF8(char character) : m_text(1, widened(character)) {}

void TNxStringUTF8::FromCPtr(const char* text)
{
    if (text)
        m_text = bytes_to_wide(text);
}

void TNxStringUTF8::FromUTF8(const char* text)
{
    if (text)
        m_text = utf8_to_wide(text);
}

void TNxStringUTF8::FromPPtr(const unsigned char* pascal)
{
    if (pascal)
        m_text = up_to_zero(pascal_to_wide(pascal));
}

void TNxStringUTF8::FromFSSpec(const unsigned char* pascalName)
{
    FromPPtr(pascalName);
}

void TNxStringUTF8::FromTNxString(const TNxString& text)
{
    FromCPtr(text.StrGet());
}

TNxStringUTF8::operator std::string() const
{
    return w_to_utf8(m_text);
}

const char* TNxStringUTF8::GetUTF8() const
{
    m_narrow = w_to_utf8(m_text);
    return m_narrow.c_str();
}

void TNxStringUTF8::ToUTF8(char* buffer, uint32_t size) const
{
    const std::string text = w_to_utf8(m_text);
    if (text.size() < size)
        std::memcpy(buffer, text.c_str(), text.size() + 1);
    else if (size)
        buffer[0] = 0;
}

void TNxStringUTF8::ToPPtr(unsigned char* buffer) const
{
    write_pascal(w_to_utf8(m_text), buffer);
}

void TNxStringUTF8::ToFSSpec(unsigned char* buffer) const
{
    ToPPtr(buffer);
}

void TNxStringUTF8::ToTNxString(TNxString& out) const
{
    out.FromCPtr(w_to_utf8(m_text).c_str());
}

bool TNxStringUTF8::IsCharAt(uint32_t index, const TNxStringUTF8& character) const
{
    return index < m_text.size() && m_text[index] == character.GetChar(0);
}

bool TNxStringUTF8::IsCharAt(uint32_t index, char character) const
{
    return index < m_text.size() && m_text[index] == widened(character);
}

// The standard string's "nowhere" is cut to kNotFound.
uint32_t TNxStringUTF8::Find(const TNxStringUTF8& text, uint32_t start) const
{
    return uint32_t(m_text.find(text.m_text, start));
}

uint32_t TNxStringUTF8::FindPosFromRight(const TNxStringUTF8& text, uint32_t start) const
{
    return uint32_t(m_text.rfind(text.m_text, start));
}

uint32_t TNxStringUTF8::FindCharPos(char character, uint32_t start) const
{
    return uint32_t(m_text.find(widened(character), start));
}

uint32_t TNxStringUTF8::FindCharPosFromRight(char character, uint32_t start) const
{
    return uint32_t(m_text.rfind(widened(character), start));
}

uint32_t TNxStringUTF8::FindFirstOf(const char* set) const
{
    const auto in_set = [set](wchar_t character) {
        return std::any_of(set, set + std::strlen(set), [&](char one) { return widened(one) == character; });
    };
    const auto found = std::ranges::find_if(m_text, in_set);
    return found == m_text.end() ? kNotFound : uint32_t(found - m_text.begin());
}

uint32_t TNxStringUTF8::FindFirstNot(char character) const
{
    return uint32_t(m_text.find_first_not_of(widened(character)));
}

bool TNxStringUTF8::IsEqualNotCaseSensitive(const TNxStringUTF8& other) const
{
    return std::ranges::equal(m_text, other.m_text, {}, folded, folded);
}

TNxStringUTF8& TNxStringUTF8::operator+=(const TNxStringUTF8& text)
{
    m_text += text.m_text;
    return *this;
}

TNxStringUTF8& TNxStringUTF8::operator+=(wchar_t character)
{
    if (character)
        m_text += character;
    return *this;
}

TNxStringUTF8& TNxStringUTF8::operator+=(char character)
{
    return *this += widened(character);
}

void TNxStringUTF8::InsertStr(const TNxStringUTF8& text, uint32_t index)
{
    m_text.insert(std::min<size_t>(index, m_text.size()), text.m_text);
}

bool TNxStringUTF8::EraseStr(uint32_t index, uint32_t count)
{
    m_text.erase(index, count);
    return true;
}

TNxStringUTF8 TNxStringUTF8::SubString(uint32_t start, uint32_t count) const
{
    return m_text.substr(start, count);
}

void TNxStringUTF8::SetLength(uint32_t length)
{
    if (length < m_text.size())
        m_text.resize(length);
}

void TNxStringUTF8::Replace(wchar_t from, wchar_t to, uint32_t start)
{
    if (start < m_text.size())
        std::replace(m_text.begin() + start, m_text.end(), from, to);
}

void TNxStringUTF8::Replace(const TNxStringUTF8& what, const TNxStringUTF8& with, uint32_t start)
{
    if (what.m_text.empty())
        return;
    const std::wstring replacement = with.m_text;
    for (size_t at = start; (at = m_text.find(what.m_text, at)) != std::wstring::npos; at += replacement.size())
        m_text.replace(at, what.m_text.size(), replacement);
}

void TNxStringUTF8::ToUpper()
{
    m_text = upper_case(m_text);
}

void TNxStringUTF8::ToLower()
{
    m_text = lower_case(m_text);
}

int32_t TNxStringUTF8::ToInt32() const
{
    errno = 0;
    const long value = std::wcstol(m_text.c_str(), nullptr, 10);
    const bool fits =
        errno == 0 && value >= std::numeric_limits<int32_t>::min() && value <= std::numeric_limits<int32_t>::max();
    return fits ? int32_t(value) : 0;
}

TNxStringUTF8& TNxStringUTF8::FromInt(int64_t value)
{
    m_text = std::to_wstring(value);
    return *this;
}

TNxStringUTF8& TNxStringUTF8::FromBinary(const unsigned char* bytes, uint32_t count)
{
    constexpr wchar_t kDigits[] = L"0123456789abcdef";
    m_text.clear();
    m_text.reserve(size_t(count) * 2);
    for (uint32_t i = 0; i < count; i++) {
        m_text += kDigits[bytes[i] >> 4];
        m_text += kDigits[bytes[i] & 15];
    }
    return *this;
}

TNxStringUTF8 TNxStringUTF8::GetFileNameFromPathName() const
{
    return m_text.substr(m_text.rfind(kSeparator) + 1);
}

TNxStringUTF8 TNxStringUTF8::GetPathFromPathName() const
{
    const size_t separator = m_text.rfind(kSeparator);
    return separator == std::wstring::npos ? m_text : m_text.substr(0, separator + 1);
}

void TNxStringUTF8::EnsureDirEndsWithSeparator()
{
    if (!m_text.ends_with(kSeparator) && IsDirectory())
        m_text += kSeparator;
}

bool TNxStringUTF8::IsDirectory() const
{
    struct stat status;
    return stat(w_to_utf8(m_text).c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

void TNxStringUTF8::RemoveExtension()
{
    m_text.resize(std::min(m_text.rfind(L'.'), m_text.size()));
}

bool TNxStringUTF8::IsFolderNameCompliant() const
{
    return m_text.find_first_of(L"\\/:*?\"<>|\r\n") == std::wstring::npos &&
           m_text.find_first_not_of(L' ') != std::wstring::npos &&
           m_text.find_first_not_of(L'.') != std::wstring::npos && !m_text.starts_with(L' ') &&
           !m_text.ends_with(L' ') && !m_text.ends_with(L'.');
}

TNxStringUTF8 operator+(const TNxStringUTF8& a, const TNxStringUTF8& b)
{
    TNxStringUTF8 sum(a);
    sum += b;
    return sum;
}

std::string w_to_mb(const std::wstring& text)
{
    return w_to_utf8(text);
}

std::string w_to_utf8(const std::wstring& text)
{
    return wide_to_utf8(std::wstring_view(text).substr(0, text.find(L'\0')));
}

std::wstring mb_to_w(const std::string& text)
{
    return up_to_zero(bytes_to_wide(text));
}

std::wstring utf8_to_w(const std::string& text)
{
    return up_to_zero(utf8_to_wide(text));
}
