#pragma once

#include <cstdint>
#include <string>
#include <utility>

class TNxString;

// The string that all libraries exchange: paths, names, messages, keys.
//
// Narrow text is UTF-8; where it is read, a byte that belongs to no valid sequence is a Mac Roman character. Lengths
// and indices count characters. A search that finds nothing answers kNotFound.
class TNxStringUTF8
{
public:
    static constexpr uint32_t kNotFound = 0xFFFFFFFF;

    TNxStringUTF8() = default;
    TNxStringUTF8(const std::wstring& text) : m_text(text) {}
    TNxStringUTF8(std::wstring&& text) : m_text(std::move(text)) {}
    TNxStringUTF8(const wchar_t* text) : m_text(text ? text : L"") {}
    TNxStringUTF8(const char* text);
    TNxStringUTF8(const std::string& text);
    TNxStringUTF8(const TNxString& text);
    TNxStringUTF8(const unsigned char* pascal);
    explicit TNxStringUTF8(char character);

    // Null pointers leave the text as it is.
    void Empty() { m_text.clear(); }
    void FromCPtr(const char* text);
    void FromUTF8(const char* text);
    void FromPPtr(const unsigned char* pascal);
    void FromFSSpec(const unsigned char* pascalName);
    void FromTNxString(const TNxString& text);

    const wchar_t* GetWide() const { return m_text.c_str(); }
    operator const std::wstring&() const { return m_text; }
    operator std::string() const;

    // Valid until either is called again.
    const char* StrGet() const { return GetUTF8(); }
    const char* GetUTF8() const;

    // `size` must exceed the length of the converted text; else the buffer gets an empty text.
    void ToCPtr(char* buffer, uint32_t size) const { ToUTF8(buffer, size); }
    void ToUTF8(char* buffer, uint32_t size) const;

    // Buffers of 256 bytes; the length byte is the converted length modulo 256.
    void ToPPtr(unsigned char* buffer) const;
    void ToFSSpec(unsigned char* buffer) const;
    void ToTNxString(TNxString& out) const;

    uint32_t Length() const { return uint32_t(m_text.size()); }
    wchar_t GetChar(uint32_t index) const { return index < m_text.size() ? m_text[index] : 0; }
    bool IsCharAt(uint32_t index, const TNxStringUTF8& character) const;
    bool IsCharAt(uint32_t index, char character) const;

    uint32_t Find(const TNxStringUTF8& text, uint32_t start = 0) const;
    uint32_t SearchStr(const TNxStringUTF8& text, uint32_t start = 0) const { return Find(text, start); }
    uint32_t FindPosFromRight(const TNxStringUTF8& text, uint32_t start = kNotFound) const;
    uint32_t FindCharPos(char character, uint32_t start = 0) const;
    uint32_t FindCharPosFromRight(char character, uint32_t start = kNotFound) const;
    uint32_t FindFirstOf(const char* set) const;
    uint32_t FindFirstNot(char character) const;

    friend bool operator==(const TNxStringUTF8& a, const TNxStringUTF8& b) { return a.m_text == b.m_text; }
    bool IsEqualNotCaseSensitive(const TNxStringUTF8& other) const; // folds A to Z only
    friend bool operator<(const TNxStringUTF8& a, const TNxStringUTF8& b) { return a.m_text < b.m_text; }

    TNxStringUTF8& operator+=(const TNxStringUTF8& text);
    TNxStringUTF8& operator+=(wchar_t character); // 0 appends nothing
    TNxStringUTF8& operator+=(uint16_t character) { return *this += wchar_t(character); }
    TNxStringUTF8& operator+=(char character);
    void InsertStr(const TNxStringUTF8& text, uint32_t index); // behind the end: appends

    // An index behind the end throws std::out_of_range.
    bool EraseStr(uint32_t index, uint32_t count);
    TNxStringUTF8 SubString(uint32_t start, uint32_t count) const;

    void SetLength(uint32_t length); // only shortens
    void Replace(wchar_t from, wchar_t to, uint32_t start);
    void Replace(const TNxStringUTF8& what, const TNxStringUTF8& with, uint32_t start);
    void ToUpper();
    void ToLower();

    int32_t ToInt32() const; // 0 when there is no number or it does not fit
    TNxStringUTF8& FromInt(int64_t value);
    TNxStringUTF8& FromBinary(const unsigned char* bytes, uint32_t count); // two hexadecimal digits a byte

    // Both answer the whole text when it has no separator; the path keeps its last one.
    TNxStringUTF8 GetFileNameFromPathName() const;
    TNxStringUTF8 GetPathFromPathName() const;
    void EnsureDirEndsWithSeparator(); // when the text names an existing folder
    bool IsDirectory() const;
    void RemoveExtension(); // cuts at the last dot, wherever it is: for file names, not paths
    bool IsFolderNameCompliant() const;

private:
    std::wstring m_text;
    mutable std::string m_narrow;
};

TNxStringUTF8 operator+(const TNxStringUTF8& a, const TNxStringUTF8& b);

// Results end at the first zero character. mb_to_w reads like the class, utf8_to_w turns stray bytes into U+FFFD.
std::string w_to_mb(const std::wstring& text);
std::string w_to_utf8(const std::wstring& text);
std::wstring mb_to_w(const std::string& text);   // not for paths: file_name_to_wide
std::wstring utf8_to_w(const std::string& text); // likewise
