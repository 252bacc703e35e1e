#include "tavolin/effects/vintrel/vintrel_token.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/record_fields.h"

#include <algorithm>

namespace
{

constexpr int16_t names = 13; // string list

struct Entry {
    uint8_t palette;
    int16_t text; // of its name
    VintrelType type;
    int16_t value = 0;
};

// Inks and complements of a colour are not offered where hue and the like say the same.
std::vector<Entry> make_entries()
{
    std::vector<Entry> entries;
    int16_t text = 1;
    const auto add_run = [&](uint8_t palette, int first, int last) {
        for (int type = first; type <= last; ++type)
            entries.push_back({palette, text++, VintrelType(type)});
    };
    for (const VintrelType source : {VintrelType::FirstChannel, VintrelType::SecondChannel}) {
        add_run(0, int(source), int(source) + 3);
        add_run(0, int(source) + 7, int(source) + 13);
    }
    for (const VintrelType source : {VintrelType::MainColour, VintrelType::AdditionalColour}) {
        add_run(0, int(source), int(source) + 3);
        add_run(0, int(source) + 7, int(source) + 9);
    }
    text = 38;
    add_run(1, int(VintrelType::Assign), int(VintrelType::AssignQuotient));
    add_run(1, int(VintrelType::Semicolon), int(VintrelType::Close));
    for (const VintrelType type : {VintrelType::Across, VintrelType::Down, VintrelType::RandomPixels,
                                   VintrelType::RandomColumns, VintrelType::RandomRows})
        add_run(2, int(type), int(type));
    add_run(2, int(VintrelType::Min), int(VintrelType::ArcTangent));
    add_run(2, int(VintrelType::Clamp), int(VintrelType::Resample));
    add_run(2, int(VintrelType::Absolute), int(VintrelType::Absolute));
    text = 89;
    add_run(2, int(VintrelType::Grain), int(VintrelType::Direction));
    text = 104;
    add_run(2, int(VintrelType::Fraction), int(VintrelType::Fraction));

    constexpr struct {
        int16_t text, value;
    } numbers[] = {{74, 0},    {75, 4096}, {92, 8192}, {93, 12288}, {94, 16384}, {76, 2048},
                   {77, 1365}, {78, 2731}, {79, 1024}, {80, 3072},  {81, 410},   {82, 819},
                   {83, 1229}, {84, 1638}, {85, 2458}, {86, 2867},  {87, 3277},  {88, 3686}};
    for (const auto& number : numbers)
        entries.push_back({3, number.text, VintrelType::Number, number.value});
    constexpr int16_t first_variable = 95, last_variable = 103;
    for (int16_t variable = first_variable; variable <= last_variable; ++variable)
        entries.push_back({4, variable, VintrelType::Variable});
    return entries;
}

const std::vector<Entry>& entries()
{
    static const std::vector<Entry> all = make_entries();
    return all;
}

constexpr size_t name_room = 32, link_bytes = 8, record_size = link_bytes + 6 + name_room;

// At the end of a letter.
std::string cut_name(std::string name)
{
    size_t length = std::min(name.size(), name_room - 1);
    while (length < name.size() && length > 0 && (name[length] & 0xC0) == 0x80)
        --length;
    name.resize(length);
    return name;
}

} // namespace

VintrelTokens vintrel_palette(int palette)
{
    VintrelTokens tokens;
    for (const Entry& entry : entries())
        if (entry.palette == palette)
            tokens.push_back(
                {entry.type, entry.value, entry.palette, false, cut_name(indexed_text(names, entry.text))});
    return tokens;
}

int16_t vintrel_text_of(const VintrelToken& token)
{
    const auto is_it = [&](const Entry& entry) {
        return entry.type == token.type && entry.value == token.value &&
               (token.type != VintrelType::Variable || cut_name(indexed_text(names, entry.text)) == token.name);
    };
    const auto found = std::ranges::find_if(entries(), is_it);
    return found == entries().end() ? int16_t(0) : found->text;
}

std::vector<uint8_t> store_vintrel_tokens(std::span<const VintrelToken> tokens)
{
    BigEndianWriter record;
    record.Add(int16_t(tokens.size()));
    for (const VintrelToken& token : tokens) {
        const std::string name = cut_name(token.name);
        record.AddZeros(link_bytes);
        record.Add(uint8_t(token.selected));
        record.Add(token.palette);
        record.Add(int16_t(token.type));
        record.Add(token.value);
        record.Add(uint8_t(name.size()));
        record.AddBytes({reinterpret_cast<const uint8_t*>(name.data()), name.size()});
        record.AddZeros(name_room - 1 - name.size());
    }
    return record.bytes();
}

std::optional<VintrelTokens> read_vintrel_tokens(std::span<const uint8_t> stored)
{
    const int count = stored.size() < 2 ? -1 : BigEndianReader(stored).Get<int16_t>();
    if (count < 0 || stored.size() < 2 + size_t(count) * record_size)
        return {};
    VintrelTokens tokens;
    for (int i = 0; i < count; ++i) {
        const std::span<const uint8_t> record = stored.subspan(2 + size_t(i) * record_size, record_size);
        BigEndianReader fields(record.subspan(link_bytes));
        fields.Get<uint8_t>();
        VintrelToken& token = tokens.emplace_back();
        token.palette = fields.Get<uint8_t>();
        token.type = VintrelType(fields.Get<int16_t>());
        token.value = fields.Get<int16_t>();
        const size_t length = fields.Get<uint8_t>();
        if (length >= name_room || token.palette >= vintrel_palette_count)
            return {};
        token.name.assign(reinterpret_cast<const char*>(&record[record_size - name_room + 1]), length);
    }
    return tokens;
}
