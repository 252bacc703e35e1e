#pragma once

#include <cstdarg>
#include <string>

// The text of the messaging service: a zero-terminated wide string whose indexes are clamped, so that cutting a text
// that came from elsewhere never fails. Positions that are not found are -1.
class WStringEx
{
public:
    WStringEx() = default;
    WStringEx(const wchar_t* text); // null is the empty text
    WStringEx(const wchar_t* text, int count);
    WStringEx(const std::wstring& text) : m_text(text) {}
    virtual ~WStringEx() = default;
    WStringEx(const WStringEx&) = default;
    WStringEx& operator=(const WStringEx&) = default;

    operator const wchar_t*() const { return m_text.c_str(); }
    int GetLength() const; // up to the first zero
    bool IsEmpty() const { return GetLength() == 0; }
    wchar_t GetAt(int index) const { return m_text.at(index); }
    int Compare(const wchar_t* other) const; // by characters: negative, 0 or positive
    friend bool operator==(const WStringEx& a, const WStringEx& b) { return a.Compare(b) == 0; }

    int Find(wchar_t character, int start = 0) const;
    int Find(const wchar_t* text, int start = 0) const;
    int ReverseFind(wchar_t character) const;

    WStringEx Left(int count) const;
    WStringEx Right(int count) const;
    WStringEx Mid(int start, int count) const;

    void Empty() { m_text.clear(); }
    void Truncate(int index); // -1 changes nothing
    void MakeUpper();
    void MakeLower();
    void TrimLeft(); // tabs, line feeds and spaces; a carriage return stays
    void TrimRight();
    void Trim();
    int Replace(const wchar_t* old_text, const wchar_t* new_text); // how often; what was put in isn't searched again
    int Remove(wchar_t character);
    int Insert(int index, const wchar_t* text); // the new length
    void Append(wchar_t character);
    void Append(const WStringEx& other);

    // Room for `count` characters with the terminator, to be written by the caller.
    wchar_t* GetBuffer(int count);

    void Format(const wchar_t* format, ...); // wide arguments are "%ls"
    void FormatV(const wchar_t* format, va_list arguments);

private:
    void EndAtZero() { m_text.resize(GetLength()); }

    std::wstring m_text;
};
