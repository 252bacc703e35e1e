#include "ostro/util/string_ex.h"

#include <algorithm>
#include <cwchar>
#include <cwctype>

namespace
{

constexpr const wchar_t* kBlanks = L"\t\n ";
constexpr size_t kLongestFormatted = 1 << 24;

int position(size_t found)
{
    return found == std::wstring::npos ? -1 : int(found);
}

} // namespace

WStringEx::WStringEx(const wchar_t* text) : m_text(text ? text : L"") {}

WStringEx::WStringEx(const wchar_t* text, int count) : m_text(text, std::max(count, 0)) {}

int WStringEx::GetLength() const
{
    return int(std::wcslen(m_text.c_str()));
}

int WStringEx::Compare(const wchar_t* other) const
{
    return std::wcscmp(m_text.c_str(), other ? other : L"");
}

int WStringEx::Find(wchar_t character, int start) const
{
    const wchar_t text[] = {character, 0};
    return character ? Find(text, start) : -1;
}

int WStringEx::Find(const wchar_t* text, int start) const
{
    if (!text || start >= GetLength())
        return -1;
    return position(std::wstring_view(m_text.c_str()).find(text, std::max(start, 0)));
}

int WStringEx::ReverseFind(wchar_t character) const
{
    return position(std::wstring_view(m_text.c_str()).rfind(character));
}

WStringEx WStringEx::Left(int count) const
{
    return Mid(0, count);
}

WStringEx WStringEx::Right(int count) const
{
    const int length = GetLength();
    return Mid(length - std::clamp(count, 0, length), length);
}

WStringEx WStringEx::Mid(int start, int count) const
{
    const int length = GetLength();
    start = std::clamp(start, 0, length);
    return WStringEx(m_text.c_str() + start, std::clamp(count, 0, length - start));
}

void WStringEx::Truncate(int index)
{
    if (index >= 0 && index < GetLength())
        m_text.resize(index);
}

void WStringEx::MakeUpper()
{
    std::ranges::transform(m_text, m_text.begin(), [](wchar_t character) { return std::towupper(character); });
}

void WStringEx::MakeLower()
{
    std::ranges::transform(m_text, m_text.begin(), [](wchar_t character) { return std::towlower(character); });
}

void WStringEx::TrimLeft()
{
    EndAtZero();
    m_text.erase(0, std::min(m_text.find_first_not_of(kBlanks), m_text.size()));
}

void WStringEx::TrimRight()
{
    EndAtZero();
    m_text.resize(m_text.find_last_not_of(kBlanks) + 1);
}

void WStringEx::Trim()
{
    TrimLeft();
    TrimRight();
}

int WStringEx::Replace(const wchar_t* old_text, const wchar_t* new_text)
{
    const std::wstring old_part = old_text ? old_text : L"", new_part = new_text ? new_text : L"";
    if (old_part.empty())
        return 0;
    EndAtZero();
    std::wstring result;
    int count = 0;
    size_t done = 0;
    for (size_t found; (found = m_text.find(old_part, done)) != std::wstring::npos; ++count) {
        result.append(m_text, done, found - done).append(new_part);
        done = found + old_part.size();
    }
    if (count)
        m_text = result.append(m_text, done);
    return count;
}

int WStringEx::Remove(wchar_t character)
{
    EndAtZero();
    return int(std::erase(m_text, character));
}

int WStringEx::Insert(int index, const wchar_t* text)
{
    EndAtZero();
    m_text.insert(std::clamp(index, 0, int(m_text.size())), std::wstring(text ? text : L""));
    return GetLength();
}

void WStringEx::Append(wchar_t character)
{
    EndAtZero();
    m_text += character;
}

void WStringEx::Append(const WStringEx& other)
{
    const std::wstring added = other.m_text.c_str();
    EndAtZero();
    m_text += added;
}

wchar_t* WStringEx::GetBuffer(int count)
{
    if (count > int(m_text.size()) + 1)
        m_text.resize(count - 1);
    return m_text.data();
}

void WStringEx::Format(const wchar_t* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    FormatV(format, arguments);
    va_end(arguments);
}

void WStringEx::FormatV(const wchar_t* format, va_list arguments)
{
    // The wide functions don't tell how much room they need. The arguments may hold this very text.
    std::wstring result;
    for (size_t room = 256; room <= kLongestFormatted; room *= 4) {
        result.resize(room);
        va_list copy;
        va_copy(copy, arguments);
        const int written = std::vswprintf(result.data(), result.size(), format, copy);
        va_end(copy);
        if (written >= 0) {
            result.resize(written);
            m_text = std::move(result);
            return;
        }
    }
}
