#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

// Narrow text with the operations of classic toolbox code. The fixed kinds hold up to 15, 31, 63, 255 or 1023 bytes in
// place and cut what is longer; TNxDynamicString grows.
//
// Text is UTF-8. Indices and counts are in characters; a byte that is part of no valid sequence counts as a character
// of its own, so bytes of another character set pass through unharmed. A character's code is its code point, cut to
// 16 bits. A search that finds nothing answers -1.
class TNxString
{
public:
    virtual ~TNxString() = default;
    TNxString& operator=(const TNxString& other);

    const char* StrGet() const { return m_text; }
    std::string_view View() const { return {m_text, m_byte_length}; }
    uint32_t Length() const;
    uint32_t ByteLength() const { return m_byte_length; }
    uint32_t Capacity() const { return m_capacity; }
    virtual bool IsDynamic() const { return false; }

    // Null pointers change nothing. A Pascal string is a length byte and that many bytes; when written, its length is
    // the byte length modulo 256. No character set is converted.
    void FromCPtr(const char* text);
    void FromPPtr(const unsigned char* pascal);
    void ToCPtr(char* buffer) const;
    void ToPPtr(unsigned char* buffer) const;

    void FromInt32(int32_t value);
    void FromReal32(float value, uint8_t digits); // with the user's decimal separator
    int32_t ToInt32() const;                      // skips thousands commas; 0 without a number

    // The text of a four-character code, up to its first zero byte; when `raw` is false, a code that is no text
    // becomes a decimal number.
    void FromOSType(uint32_t code, bool raw);

    TNxString& operator+=(const TNxString& other);
    TNxString& operator+=(char byte);
    TNxString& operator+=(uint16_t character);
    TNxString& operator+=(uint32_t fourCharacters);

    void InsertStr(const TNxString& other, uint32_t index);
    bool EraseStr(int32_t start, int32_t count);
    void SetLength(uint32_t characters); // only shortens
    void SubString(uint32_t start, uint32_t count);
    void SetCharAt(uint16_t character, int32_t index);
    uint16_t GetCharAt(int32_t index) const; // 0 behind the end
    void ToUpper();

    int32_t SearchStr(const TNxString& text, int32_t start) const;
    int32_t FindCharPos(uint16_t character, int32_t start) const;
    int32_t FindCharPosFromRight(uint16_t character, int32_t start) const;

    // Equality is exact; the order ignores case.
    friend bool operator==(const TNxString& a, const TNxString& b) { return a.View() == b.View(); }
    bool operator<(const TNxString& other) const { return Compare(other) < 0; }
    bool operator>(const TNxString& other) const { return Compare(other) > 0; }
    bool operator<=(const TNxString& other) const { return Compare(other) <= 0; }
    bool operator>=(const TNxString& other) const { return Compare(other) >= 0; }
    bool IsEqualNotCaseSensitive(const TNxString& other) const;

    // See ascii_translation.h.
    void TranslateAscii(bool secondHalf);
    void ToResourceText(TNxString& out) const;
    void FromResourceText();

protected:
    TNxString(char* text, uint32_t capacity) : m_text(text), m_capacity(capacity) {}
    TNxString(const TNxString&) = delete;

    void SetText(std::string_view text);
    void SetText(const TNxString& source, uint32_t start, uint32_t count); // a count of 0 means the rest
    virtual bool MakeRoom(uint32_t /*bytes*/) { return true; }             // false: the text must stay as it is

    char* m_text; // always ends with a zero byte
    uint32_t m_byte_length = 0;
    uint32_t m_capacity;

private:
    int Compare(const TNxString& other) const;
    void ReplaceBytes(uint32_t offset, uint32_t count, std::string_view with);
};

template <uint32_t CAPACITY>
class TNxFixedString final : public TNxString
{
public:
    TNxFixedString() : TNxString(m_buffer, CAPACITY) {}
    TNxFixedString(const char* text) : TNxFixedString() { FromCPtr(text); }
    TNxFixedString(const char* text, uint32_t bytes) : TNxFixedString(std::string_view(text, text ? bytes : 0)) {}
    TNxFixedString(const std::string& text) : TNxFixedString(std::string_view(text)) {}
    TNxFixedString(const TNxString& other) : TNxFixedString(other.View()) {}
    TNxFixedString(const TNxFixedString& other) : TNxFixedString(other.View()) {}
    TNxFixedString(const TNxString& other, uint32_t start, uint32_t count) : TNxFixedString()
    {
        SetText(other, start, count);
    }
    using TNxString::operator=;
    TNxFixedString& operator=(const TNxFixedString& other)
    {
        TNxString::operator=(other);
        return *this;
    }

private:
    explicit TNxFixedString(std::string_view text) : TNxFixedString() { SetText(text); }

    char m_buffer[CAPACITY + 1] = {};
};

using TNxString15 = TNxFixedString<15>;
using TNxString31 = TNxFixedString<31>;
using TNxString63 = TNxFixedString<63>;
using TNxString255 = TNxFixedString<255>;
using TNxString1023 = TNxFixedString<1023>;

class TNxDynamicString final : public TNxString
{
public:
    TNxDynamicString();
    TNxDynamicString(const char* text);
    TNxDynamicString(const char* text, uint32_t bytes);
    TNxDynamicString(const std::string& text);
    TNxDynamicString(const std::wstring& text);
    TNxDynamicString(const TNxString& other);
    TNxDynamicString(const TNxDynamicString& other);
    TNxDynamicString(const TNxString& other, uint32_t start, uint32_t count);
    ~TNxDynamicString() override;

    using TNxString::operator=;
    TNxDynamicString& operator=(const TNxDynamicString& other);
    TNxDynamicString& operator=(const std::string& text);
    TNxDynamicString& operator=(const std::wstring& text);
    operator std::wstring() const;

    bool IsDynamic() const override { return true; }

protected:
    bool MakeRoom(uint32_t bytes) override;

private:
    char m_none = 0; // the text before there is a block
};

// The first text followed by the second, cut to 1023 bytes.
TNxString1023 operator+(const TNxString& a, const TNxString& b);
TNxString1023 operator+(const TNxString& a, const char* b);
TNxString1023 operator+(const TNxString& a, const std::string& b);

// The user's language is Japanese, Chinese or Korean.
bool NxIsJapanSystem();
