#pragma once

#include "tavolin/io/formats/file_bytes.h"

#include <cstdint>
#include <string>
#include <vector>

// What TIFF pictures have in front of their pixels, as this program writes it.

enum tiff_field_type : uint16_t { type_short = 3, type_long = 4, type_rational = 5, type_undefined = 7 };

class little_endian_bytes
{
public:
    void Short(uint32_t value) { append_little_endian(text_, value, 2); }
    void Long(uint32_t value) { append_little_endian(text_, value, 4); }
    void Entry(uint16_t tag, tiff_field_type type, uint32_t count, uint32_t value)
    {
        Short(tag);
        Short(type);
        Long(count);
        Long(value);
    }
    void Bytes(const std::vector<uint8_t>& bytes) { text_.append(bytes.begin(), bytes.end()); }
    const std::string& text() const { return text_; }

private:
    std::string text_;
};
