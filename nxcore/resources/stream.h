#pragma once

#include "nxcore/strings/byte_string.h"
#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <vector>

class TNxResource;

// Typed reading and writing: as text here, as big-endian values in TNxByteSwapStream. No operation throws; the state
// tells how the last one went.
class TNxiostream
{
public:
    enum State : uint32_t { kGood = 0, kEnd = 1, kFailed = 2 };
    using Manipulator = TNxiostream& (*)(TNxiostream&);

    // How deep tokens stand; see token.h.
    struct TokenIndent {
        bool enabled = true;
        int32_t depth = 0;
    };

    virtual ~TNxiostream() = default;

    virtual int64_t Tell() const = 0;
    // Origin 0 counts from the start, 1 from the position, 2 backward from the end.
    virtual void Seek(int64_t offset, int32_t origin) = 0;
    virtual void Read(void* buffer, uint32_t count) = 0; // what remains, at the end
    virtual void UnreadByte(char byte) = 0;
    virtual void Write(const void* buffer, uint32_t count) = 0;

    TNxiostream& operator>>(Manipulator manipulator) { return manipulator(*this); }
    TNxiostream& operator<<(Manipulator manipulator) { return manipulator(*this); }

    // Words end at a delimiter, numbers behind their last digit. What is no number fails.
    virtual TNxiostream& operator>>(TNxString& text); // a word, or text between double quotes
    virtual TNxiostream& operator>>(double& value);
    virtual TNxiostream& operator>>(float& value);
    virtual TNxiostream& operator>>(int16_t& value);
    virtual TNxiostream& operator>>(int32_t& value);
    virtual TNxiostream& operator>>(char& value);
    TNxiostream& operator>>(bool& value);
    TNxiostream& operator>>(TNxStringUTF8& text);
    void ReadWord(char* buffer, uint32_t size); // one that does not fit fails

    virtual TNxiostream& operator<<(const TNxString& text); // between double quotes
    virtual TNxiostream& operator<<(double value);
    virtual TNxiostream& operator<<(float value);
    virtual TNxiostream& operator<<(int16_t value);
    virtual TNxiostream& operator<<(int32_t value);
    TNxiostream& operator<<(char byte);
    TNxiostream& operator<<(const char* text); // as it is
    TNxiostream& operator<<(const TNxStringUTF8& text);

    uint32_t state = kGood;
    uint32_t lastCount = 0; // bytes that the last Read moved
    uint32_t fractionDigits = 8;
    const char* delimiters = " \n\r\t";
    TokenIndent tokenIndent;

protected:
    bool ReadByte(char& byte);
    bool IsDelimiter(char byte) const;
    bool SkipDelimiters(char& first);

private:
    std::string NumberText(const char* characters);
};

// A carriage return and a line feed.
TNxiostream& endl(TNxiostream& stream);

// Over a block of memory.
class TNxstrstream : public TNxiostream
{
public:
    // Reads and writes the buffer in place. A length of 0 means a zero-terminated text.
    TNxstrstream(void* buffer, int32_t length);
    // Over a block of its own that grows.
    TNxstrstream();

    int64_t Tell() const override { return m_position; }
    void Seek(int64_t offset, int32_t origin) override;
    void Read(void* buffer, uint32_t count) override;
    void UnreadByte(char byte) override;
    void Write(const void* buffer, uint32_t count) override;

private:
    std::vector<char> m_block;
    char* m_buffer = nullptr;
    uint32_t m_length = 0;
    uint32_t m_position = 0;
    const bool m_grows;
};

// Big-endian values and counted texts in the character set of resource data.
class TNxByteSwapStream : public TNxstrstream
{
public:
    using TNxstrstream::TNxstrstream;
    using TNxiostream::operator>>;
    using TNxiostream::operator<<;

    // The length takes one byte for texts with room for at most 255 bytes, four for others.
    TNxiostream& operator>>(TNxString& text) override;
    TNxiostream& operator>>(double& value) override;
    TNxiostream& operator>>(float& value) override;
    TNxiostream& operator>>(int16_t& value) override;
    TNxiostream& operator>>(int32_t& value) override;
    TNxiostream& operator>>(char& value) override;

    TNxiostream& operator<<(const TNxString& text) override;
    TNxiostream& operator<<(double value) override;
    TNxiostream& operator<<(float value) override;
    TNxiostream& operator<<(int16_t value) override;
    TNxiostream& operator<<(int32_t value) override;
};

class TNxResourceStream final : public TNxByteSwapStream
{
public:
    explicit TNxResourceStream(TNxResource& resource);
};
