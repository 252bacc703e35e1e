#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The table that translates single bytes between the character set of resource data (first half: from it, second
// half: to it) and the system's. Without a table all text stays as it is.

// Loads the table from a block: two transposed halves of 256 bytes, then two counted lists of replacement texts.
// A block that is too short is refused and leaves the table as it was.
void InitAsciiTranslationTable(const unsigned char* block, uint32_t size);

// One character code from 0 to 255.
int16_t TranslateCharacter(int16_t code, bool secondHalf);

// Bytes may vanish or become several.
std::string translate_bytes(std::string_view text, bool secondHalf);
