#pragma once

#include "tavolin/io/formats/file_bytes.h"

#include <cstdint>
#include <string>
#include <vector>

// What TIFF pictures have in front of their pixels, as this program writes it.

enum TiffFieldType : uint16_t { type_short = 3, type_long = 4, type_rational = 5, type_undefined = 7 };

class LittleEndianBytes
{
public:
    void Short(uint32_t value) { append_little_endian(m_text, value, 2); }
    void Long(uint32_t value) { append_little_endian(m_text, value, 4); }
    void Entry(uint16_t tag, TiffFieldType type, uint32_t count, uint32_t value)
    {
        Short(tag);
        Short(type);
        Long(count);
        Long(value);
    }
    void Bytes(const std::vector<uint8_t>& bytes) { m_text.append(bytes.begin(), bytes.end()); }
    const std::string& text() const { return m_text; }

private:
    std::string m_text;
};
