#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// Steps through narrow text character by character: valid UTF-8 sequences, and single bytes where there is none.

// Bytes of the character at an offset inside the text.
size_t character_size(std::string_view text, size_t offset);

// Its code point, cut to 16 bits; the value of a single byte.
uint16_t character_code(std::string_view text, size_t offset);

std::string character_text(uint16_t code);

size_t character_count(std::string_view text);

// The byte offset of a character; the length of the text when it has no such character.
size_t character_offset(std::string_view text, size_t index);

// The longest run of whole characters from the start that fits `limit` bytes.
std::string_view cut_to_bytes(std::string_view text, size_t limit);
