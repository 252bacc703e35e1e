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

TNxStringUTF8::TNxStringUTF8(char character) : text_(1, widened(character)) {}

void TNxStringUTF8::FromCPtr(const char* text)
{
    if (text)
        text_ = bytes_to_wide(text);
}

void TNxStringUTF8::FromUTF8(const char* text)
{
    if (text)
        text_ = utf8_to_wide(text);
}

void TNxStringUTF8::FromPPtr(const unsigned char* pascal)
{
    if (pascal)
        text_ = up_to_zero(pascal_to_wide(pascal));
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
    return w_to_utf8(text_);
}

const char* TNxStringUTF8::GetUTF8() const
{
    narrow_ = w_to_utf8(text_);
    return narrow_.c_str();
}

void TNxStringUTF8::ToUTF8(char* buffer, uint32_t size) const
{
    const std::string text = w_to_utf8(text_);
    if (text.size() < size)
        std::memcpy(buffer, text.c_str(), text.size() + 1);
    else if (size)
        buffer[0] = 0;
}

void TNxStringUTF8::ToPPtr(unsigned char* buffer) const
{
    write_pascal(w_to_utf8(text_), buffer);
}

void TNxStringUTF8::ToFSSpec(unsigned char* buffer) const
{
    ToPPtr(buffer);
}

void TNxStringUTF8::ToTNxString(TNxString& out) const
{
    out.FromCPtr(w_to_utf8(text_).c_str());
}

bool TNxStringUTF8::IsCharAt(uint32_t index, const TNxStringUTF8& character) const
{
    return index < text_.size() && text_[index] == character.GetChar(0);
}

bool TNxStringUTF8::IsCharAt(uint32_t index, char character) const
{
    return index < text_.size() && text_[index] == widened(character);
}

// The standard string's "nowhere" is cut to kNotFound.
uint32_t TNxStringUTF8::Find(const TNxStringUTF8& text, uint32_t start) const
{
    return uint32_t(text_.find(text.text_, start));
}

uint32_t TNxStringUTF8::FindPosFromRight(const TNxStringUTF8& text, uint32_t start) const
{
    return uint32_t(text_.rfind(text.text_, start));
}

uint32_t TNxStringUTF8::FindCharPos(char character, uint32_t start) const
{
    return uint32_t(text_.find(widened(character), start));
}

uint32_t TNxStringUTF8::FindCharPosFromRight(char character, uint32_t start) const
{
    return uint32_t(text_.rfind(widened(character), start));
}

uint32_t TNxStringUTF8::FindFirstOf(const char* set) const
{
    const auto in_set = [set](wchar_t character) {
        return std::any_of(set, set + std::strlen(set), [&](char one) { return widened(one) == character; });
    };
    const auto found = std::ranges::find_if(text_, in_set);
    return found == text_.end() ? kNotFound : uint32_t(found - text_.begin());
}

uint32_t TNxStringUTF8::FindFirstNot(char character) const
{
    return uint32_t(text_.find_first_not_of(widened(character)));
}

bool TNxStringUTF8::IsEqualNotCaseSensitive(const TNxStringUTF8& other) const
{
    return std::ranges::equal(text_, other.text_, {}, folded, folded);
}

TNxStringUTF8& TNxStringUTF8::operator+=(const TNxStringUTF8& text)
{
    text_ += text.text_;
    return *this;
}

TNxStringUTF8& TNxStringUTF8::operator+=(wchar_t character)
{
    if (character)
        text_ += character;
    return *this;
}

TNxStringUTF8& TNxStringUTF8::operator+=(char character)
{
    return *this += widened(character);
}

void TNxStringUTF8::InsertStr(const TNxStringUTF8& text, uint32_t index)
{
    text_.insert(std::min<size_t>(index, text_.size()), text.text_);
}

bool TNxStringUTF8::EraseStr(uint32_t index, uint32_t count)
{
    text_.erase(index, count);
    return true;
}

TNxStringUTF8 TNxStringUTF8::SubString(uint32_t start, uint32_t count) const
{
    return text_.substr(start, count);
}

void TNxStringUTF8::SetLength(uint32_t length)
{
    if (length < text_.size())
        text_.resize(length);
}

void TNxStringUTF8::Replace(wchar_t from, wchar_t to, uint32_t start)
{
    if (start < text_.size())
        std::replace(text_.begin() + start, text_.end(), from, to);
}

void TNxStringUTF8::Replace(const TNxStringUTF8& what, const TNxStringUTF8& with, uint32_t start)
{
    if (what.text_.empty())
        return;
    const std::wstring replacement = with.text_;
    for (size_t at = start; (at = text_.find(what.text_, at)) != std::wstring::npos; at += replacement.size())
        text_.replace(at, what.text_.size(), replacement);
}

void TNxStringUTF8::ToUpper()
{
    text_ = upper_case(text_);
}

void TNxStringUTF8::ToLower()
{
    text_ = lower_case(text_);
}

int32_t TNxStringUTF8::ToInt32() const
{
    errno = 0;
    const long value = std::wcstol(text_.c_str(), nullptr, 10);
    const bool fits =
        errno == 0 && value >= std::numeric_limits<int32_t>::min() && value <= std::numeric_limits<int32_t>::max();
    return fits ? int32_t(value) : 0;
}

TNxStringUTF8& TNxStringUTF8::FromInt(int64_t value)
{
    text_ = std::to_wstring(value);
    return *this;
}

TNxStringUTF8& TNxStringUTF8::FromBinary(const unsigned char* bytes, uint32_t count)
{
    constexpr wchar_t kDigits[] = L"0123456789abcdef";
    text_.clear();
    text_.reserve(size_t(count) * 2);
    for (uint32_t i = 0; i < count; i++) {
        text_ += kDigits[bytes[i] >> 4];
        text_ += kDigits[bytes[i] & 15];
    }
    return *this;
}

TNxStringUTF8 TNxStringUTF8::GetFileNameFromPathName() const
{
    return text_.substr(text_.rfind(kSeparator) + 1);
}

TNxStringUTF8 TNxStringUTF8::GetPathFromPathName() const
{
    const size_t separator = text_.rfind(kSeparator);
    return separator == std::wstring::npos ? text_ : text_.substr(0, separator + 1);
}

void TNxStringUTF8::EnsureDirEndsWithSeparator()
{
    if (!text_.ends_with(kSeparator) && IsDirectory())
        text_ += kSeparator;
}

bool TNxStringUTF8::IsDirectory() const
{
    struct stat status;
    return stat(w_to_utf8(text_).c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

void TNxStringUTF8::RemoveExtension()
{
    text_.resize(std::min(text_.rfind(L'.'), text_.size()));
}

bool TNxStringUTF8::IsFolderNameCompliant() const
{
    return text_.find_first_of(L"\\/:*?\"<>|\r\n") == std::wstring::npos &&
           text_.find_first_not_of(L' ') != std::wstring::npos && text_.find_first_not_of(L'.') != std::wstring::npos &&
           !text_.starts_with(L' ') && !text_.ends_with(L' ') && !text_.ends_with(L'.');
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
