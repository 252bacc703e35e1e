#include "tavolin/scripts/hex_data.h"

#include "tavolin/scripts/script_text.h"

#include <algorithm>
#include <string>

bool script_read_hex_data(ScriptTextCursor& text, size_t size, std::vector<uint8_t>& bytes)
{
    while (bytes.size() < size) {
        if (!text.NextLineExpecting("hex_data"))
            return false;
        while (bytes.size() < size && !text.AtEnd()) {
            uint8_t byte = 0;
            if (!text.ScanHexByte(byte))
                return text.Fail(ScriptTextError::NotHexadecimal);
            bytes.push_back(byte);
            text.SkipBlanks();
        }
        if (!text.ExpectEnd())
            return false;
    }
    return true;
}

void script_print_hex_data(std::span<const uint8_t> bytes, size_t bytes_a_line)
{
    constexpr char digits[] = "0123456789ABCDEF";
    while (!bytes.empty()) {
        std::string line = "  hex_data  ";
        for (const uint8_t byte : bytes.first(std::min(bytes_a_line, bytes.size())))
            line += {digits[byte >> 4], digits[byte & 15]};
        script_print_line(line);
        bytes = bytes.subspan(std::min(bytes_a_line, bytes.size()));
    }
}
