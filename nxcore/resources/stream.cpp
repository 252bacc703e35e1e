#include "nxcore/resources/stream.h"

#include "nxcore/resources/resource.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>

namespace
{

constexpr size_t kLongestText = 256;
constexpr uint32_t kLongestCountedText = 4096;

bool is_digit(char character)
{
    return character >= '0' && character <= '9';
}

template <class T>
auto turned(T value)
{
    if constexpr (sizeof(T) == 2)
        return __builtin_bswap16(std::bit_cast<uint16_t>(value));
    else if constexpr (sizeof(T) == 4)
        return __builtin_bswap32(std::bit_cast<uint32_t>(value));
    else
        return __builtin_bswap64(std::bit_cast<uint64_t>(value));
}

template <class T>
void read_turned(TNxiostream& stream, T& value)
{
    T stored{};
    stream.Read(&stored, sizeof stored);
    if (stream.state == TNxiostream::kGood)
        value = std::bit_cast<T>(turned(stored));
}

template <class T>
void write_turned(TNxiostream& stream, T value)
{
    const auto stored = turned(value);
    stream.Write(&stored, sizeof stored);
}

} // namespace

bool TNxiostream::ReadByte(char& byte)
{
    Read(&byte, 1);
    return lastCount == 1;
}

bool TNxiostream::IsDelimiter(char byte) const
{
    return byte != 0 && std::strchr(delimiters, byte);
}

bool TNxiostream::SkipDelimiters(char& first)
{
    bool found = ReadByte(first);
    while (found && IsDelimiter(first))
        found = ReadByte(first);
    return found;
}

// The run of such characters that comes next. The one that ends it is left to be read.
std::string TNxiostream::NumberText(const char* characters)
{
    std::string text;
    char byte = 0;
    for (bool more = SkipDelimiters(byte); more; more = ReadByte(byte)) {
        const bool isSign = byte == '+' || byte == '-';
        const bool signFits = text.empty() || text.back() == 'e' || text.back() == 'E';
        if (byte == 0 || !std::strchr(characters, byte) || (isSign && !signFits)) {
            if (!IsDelimiter(byte))
                UnreadByte(byte);
            break;
        }
        text += byte;
    }
    return text;
}

TNxiostream& TNxiostream::operator>>(TNxString& text)
{
    std::string word;
    char byte = 0;
    bool more = SkipDelimiters(byte);
    const bool quoted = more && byte == '"';
    if (quoted)
        more = ReadByte(byte);
    for (; more && (quoted ? byte != '"' : !IsDelimiter(byte)); more = ReadByte(byte)) {
        if (byte == '\\' && !ReadByte(byte))
            break;
        if (word.size() < kLongestText)
            word += byte;
    }
    text.FromCPtr(word.c_str());
    return *this;
}

TNxiostream& TNxiostream::operator>>(TNxStringUTF8& text)
{
    TNxString1023 narrow;
    *this >> narrow;
    text.FromTNxString(narrow);
    return *this;
}

void TNxiostream::ReadWord(char* buffer, uint32_t size)
{
    std::string word;
    char byte = 0;
    for (bool more = SkipDelimiters(byte); more && byte != 0 && !IsDelimiter(byte); more = ReadByte(byte))
        word += byte;
    if (IsDelimiter(byte))
        UnreadByte(byte);
    const bool fits = word.size() < size;
    if (size)
        std::memcpy(buffer, fits ? word.c_str() : "", fits ? word.size() + 1 : 1);
    if (!fits)
        state |= kFailed;
}

TNxiostream& TNxiostream::operator>>(int32_t& value)
{
    const std::string text = NumberText("+-0123456789");
    if (std::none_of(text.begin(), text.end(), is_digit))
        state |= kFailed;
    const long number = std::strtol(text.c_str(), nullptr, 10);
    value = int32_t(std::clamp<long>(number, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
    return *this;
}

TNxiostream& TNxiostream::operator>>(int16_t& value)
{
    int32_t number = 0;
    *this >> number;
    value = int16_t(number);
    return *this;
}

// Exponents beyond -5 to 4 give 0.
TNxiostream& TNxiostream::operator>>(double& value)
{
    const std::string text = NumberText("+-0123456789.eE");
    const size_t exponent = std::min(text.find_first_of("eE"), text.size());
    const long power = exponent < text.size() ? std::strtol(text.c_str() + exponent + 1, nullptr, 10) : 0;
    if (std::none_of(text.begin(), text.end(), is_digit) || (exponent < text.size() && !is_digit(text.back())))
        state |= kFailed;
    value = power < -5 || power > 4 ? 0 : std::strtod(text.substr(0, exponent).c_str(), nullptr) * std::pow(10, power);
    return *this;
}

TNxiostream& TNxiostream::operator>>(float& value)
{
    double number = 0;
    *this >> number;
    value = float(number);
    return *this;
}

TNxiostream& TNxiostream::operator>>(char& value)
{
    SkipDelimiters(value);
    return *this;
}

TNxiostream& TNxiostream::operator>>(bool& value)
{
    char byte = 0;
    SkipDelimiters(byte);
    value = byte != 0;
    return *this;
}

TNxiostream& TNxiostream::operator<<(const TNxString& text)
{
    std::string quoted = "\"";
    for (const char byte : text.View()) {
        if (byte == '"' || byte == '\\')
            quoted += '\\';
        quoted += byte;
    }
    return *this << (quoted + '"').c_str();
}

// Digits behind the point are cut, not rounded.
TNxiostream& TNxiostream::operator<<(double value)
{
    const double magnitude = std::min(std::abs(value), 2147483647.0);
    std::string text = value < 0 ? "-" : "";
    text += std::to_string(int64_t(magnitude));
    double rest = magnitude - std::floor(magnitude);
    if (rest > 0 && magnitude < 2147483647.0) {
        text += '.';
        for (uint32_t digit = 0; digit < fractionDigits && rest > 1e-32; digit++) {
            rest *= 10;
            text += char('0' + int(rest));
            rest -= int(rest);
        }
    }
    return *this << text.c_str();
}

TNxiostream& TNxiostream::operator<<(float value)
{
    return *this << std::round(double(value) * 1e9) / 1e9;
}

TNxiostream& TNxiostream::operator<<(int32_t value)
{
    return *this << std::to_string(value).c_str();
}

TNxiostream& TNxiostream::operator<<(int16_t value)
{
    return *this << std::to_string(value).c_str();
}

TNxiostream& TNxiostream::operator<<(char byte)
{
    Write(&byte, 1);
    return *this;
}

TNxiostream& TNxiostream::operator<<(const char* text)
{
    Write(text, uint32_t(std::strlen(text)));
    return *this;
}

TNxiostream& TNxiostream::operator<<(const TNxStringUTF8& text)
{
    return TNxiostream::operator<<(TNxDynamicString(text.GetUTF8()));
}

TNxiostream& endl(TNxiostream& stream)
{
    return stream << "\r\n";
}

TNxstrstream::TNxstrstream(void* buffer, int32_t length) : m_buffer(static_cast<char*>(buffer)), m_grows(false)
{
    if (length < 0 || (!buffer && length > 0))
        state = kFailed;
    else if (buffer)
        m_length = length ? uint32_t(length) : uint32_t(std::strlen(m_buffer));
}

TNxstrstream::TNxstrstream() : m_grows(true) {}

void TNxstrstream::Seek(int64_t offset, int32_t origin)
{
    const int64_t target = origin == 0 ? offset : origin == 1 ? m_position + offset : int64_t(m_length) - offset;
    if (target < 0 || target > m_length) {
        state = kFailed;
        return;
    }
    m_position = uint32_t(target);
    state = m_position == m_length ? kEnd : kGood;
}

void TNxstrstream::Read(void* buffer, uint32_t count)
{
    lastCount = std::min(count, m_length - m_position);
    if (lastCount)
        std::memcpy(buffer, m_buffer + m_position, lastCount);
    m_position += lastCount;
    state = lastCount < count ? kEnd : kGood;
}

void TNxstrstream::UnreadByte(char byte)
{
    if (m_position == 0) {
        state |= kFailed;
        return;
    }
    m_buffer[--m_position] = byte;
}

void TNxstrstream::Write(const void* buffer, uint32_t count)
{
    if (count > m_length - m_position && m_grows) {
        m_block.resize(size_t(m_position) + count);
        m_buffer = m_block.data();
        m_length = uint32_t(m_block.size());
    }
    state = count > m_length - m_position ? kFailed : kGood;
    if (state == kFailed || count == 0)
        return;
    std::memcpy(m_buffer + m_position, buffer, count);
    m_position += count;
}

TNxiostream& TNxByteSwapStream::operator>>(TNxString& text)
{
    constexpr uint32_t kLongestOfOneByte = 255;
    uint32_t length = 0;
    if (text.Capacity() <= kLongestOfOneByte && !text.IsDynamic()) {
        uint8_t byte = 0;
        Read(&byte, 1);
        length = byte;
    } else {
        read_turned(*this, length);
    }
    if (length > kLongestCountedText) {
        state = kFailed;
        length = 0;
    }
    std::string bytes(length, '\0');
    if (state == kGood && length)
        Read(bytes.data(), length);
    text.FromCPtr(state == kGood ? bytes.c_str() : "");
    text.FromResourceText();
    return *this;
}

TNxiostream& TNxByteSwapStream::operator>>(double& value)
{
    read_turned(*this, value);
    return *this;
}

TNxiostream& TNxByteSwapStream::operator>>(float& value)
{
    read_turned(*this, value);
    return *this;
}

TNxiostream& TNxByteSwapStream::operator>>(int16_t& value)
{
    read_turned(*this, value);
    return *this;
}

TNxiostream& TNxByteSwapStream::operator>>(int32_t& value)
{
    read_turned(*this, value);
    return *this;
}

TNxiostream& TNxByteSwapStream::operator>>(char& value)
{
    Read(&value, 1);
    return *this;
}

TNxiostream& TNxByteSwapStream::operator<<(const TNxString& text)
{
    TNxDynamicString stored;
    text.ToResourceText(stored);
    if (text.Capacity() <= 255 && !text.IsDynamic())
        *this << char(stored.ByteLength());
    else
        *this << int32_t(stored.ByteLength());
    if (state == kGood && stored.ByteLength())
        Write(stored.StrGet(), stored.ByteLength());
    return *this;
}

TNxiostream& TNxByteSwapStream::operator<<(double value)
{
    write_turned(*this, value);
    return *this;
}

TNxiostream& TNxByteSwapStream::operator<<(float value)
{
    write_turned(*this, value);
    return *this;
}

TNxiostream& TNxByteSwapStream::operator<<(int16_t value)
{
    write_turned(*this, value);
    return *this;
}

TNxiostream& TNxByteSwapStream::operator<<(int32_t value)
{
    write_turned(*this, value);
    return *this;
}

TNxResourceStream::TNxResourceStream(TNxResource& resource)
    : TNxByteSwapStream(resource.data.empty() ? nullptr : resource.data.data(), int32_t(resource.data.size()))
{
}
