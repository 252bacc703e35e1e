#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What TIFF pictures have in front of their pixels, as this program writes it.

enum tiff_field_type : uint16_t { type_short = 3, type_long = 4, type_rational = 5, type_undefined = 7 };

class little_endian_bytes
{
public:
    void Short(uint32_t value) { Add(value, 2); }
    void Long(uint32_t value) { Add(value, 4); }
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
    void Add(uint32_t value, int count)
    {
        for (int i = 0; i < count; i++)
            text_ += char(value >> 8 * i);
    }

    std::string text_;
};
