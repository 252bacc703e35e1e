#include "nxcore/strings/ascii_translation.h"

#include <array>
#include <map>
#include <memory>

namespace
{

constexpr uint8_t kDropped = 0;
constexpr uint8_t kReplaced = 27; // by a text of its own

struct Half {
    std::array<uint8_t, 256> codes;
    std::map<uint8_t, std::string> replacements;
};

struct Table {
    Half halves[2];
};

std::unique_ptr<const Table>& current_table()
{
    static std::unique_ptr<const Table> table;
    return table;
}

// Halves are stored column by column: code c lies at row c % 16, column c / 16.
void read_codes(const unsigned char* block, std::array<uint8_t, 256>& codes)
{
    for (size_t code = 0; code < codes.size(); code++)
        codes[code] = block[16 * (code % 16) + code / 16];
}

// Entries are a key byte, a text and a zero byte, which the last may lack. The first entry of a key counts.
void read_replacements(std::string_view list, std::map<uint8_t, std::string>& replacements)
{
    while (!list.empty()) {
        const size_t end = std::min(list.find('\0', 1), list.size());
        replacements.emplace(uint8_t(list[0]), list.substr(1, end - 1));
        list.remove_prefix(std::min(end + 1, list.size()));
    }
}

} // namespace

void InitAsciiTranslationTable(const unsigned char* block, uint32_t size)
{
    auto table = std::make_unique<Table>();
    std::string_view rest(reinterpret_cast<const char*>(block), size);
    if (rest.size() < 512)
        return;
    for (Half& half : table->halves) {
        read_codes(reinterpret_cast<const unsigned char*>(rest.data()), half.codes);
        rest.remove_prefix(half.codes.size());
    }
    for (Half& half : table->halves) {
        if (rest.empty() || rest.size() - 1 < uint8_t(rest[0]))
            return;
        const size_t length = uint8_t(rest[0]);
        read_replacements(rest.substr(1, length), half.replacements);
        rest.remove_prefix(1 + length);
    }
    current_table() = std::move(table);
}

int16_t TranslateCharacter(int16_t code, bool secondHalf)
{
    const auto& table = current_table();
    return table && code >= 0 && code < 256 ? table->halves[secondHalf].codes[size_t(code)] : code;
}

std::string translate_bytes(std::string_view text, bool secondHalf)
{
    const auto& table = current_table();
    if (!table)
        return std::string(text);
    const Half& half = table->halves[secondHalf];
    std::string result;
    for (const char byte : text) {
        const uint8_t translated = half.codes[uint8_t(byte)];
        if (translated == kReplaced) {
            const auto found = half.replacements.find(uint8_t(byte));
            if (found != half.replacements.end())
                result += found->second;
        } else if (translated != kDropped) {
            result += char(translated);
        }
    }
    return result;
}
