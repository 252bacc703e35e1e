#include "tavolin/palettes/arrangement_records.h"

#include <algorithm>

namespace
{

constexpr size_t head_size = 17, entry_size = 246;
constexpr size_t member_count = 47, member_size = 5;
enum EntryField : size_t {
    kPalette = 0,
    kShown = 1,
    kRemembered = 2,
    kRank = 3,
    kEdge = 4, // 0: it floats
    kTop = 5,  // of the stack, when this is its first palette; else an empty rectangle
    kLeft = 6,
    kBottom = 7,
    kRight = 8,
    kMembers = 9, // the others of the stack; 0 ends them, so they count from 1
    kHasSections = 240, // of Brush Controls, in the place of a last member that no stack has
    kSections = 241,    // two words
    kFolded = 244,
    kHeight = 245,
};
constexpr int16_t edge_flags[] = {1, 2, 4, 8}; // in the order of PaletteEdge
constexpr int longest = 16000;

using Entry = std::span<const int16_t>;

// Empty: the record has none for this palette.
template <class Word>
std::span<Word> find_entry(std::span<Word> record, PaletteId palette)
{
    for (size_t start = head_size; start + entry_size <= record.size(); start += entry_size)
        if (record[start + kPalette] == int16_t(palette))
            return record.subspan(start, entry_size);
    return {};
}

void write_stack(std::vector<int16_t>& record, const PaletteStack& stack, int16_t edge,
                 const std::function<bool(PaletteId)>& is_shown)
{
    for (size_t i = 0; i < stack.palettes.size(); ++i) {
        const PlacedPalette& palette = stack.palettes[i];
        record.resize(record.size() + entry_size);
        const std::span<int16_t> entry = std::span(record).last(entry_size);
        entry[kPalette] = int16_t(palette.id);
        entry[kShown] = entry[kRemembered] = is_shown(palette.id);
        entry[kRank] = int16_t(std::min(palette.rank, longest));
        entry[kEdge] = edge;
        entry[kFolded] = palette.folded;
        entry[kHeight] = int16_t(palette.height);
        if (i > 0)
            continue;
        entry[kTop] = int16_t(stack.corner.y);
        entry[kLeft] = int16_t(stack.corner.x);
        entry[kBottom] = int16_t(stack.corner.y + 1);
        entry[kRight] = int16_t(stack.corner.x + stack.width);
        for (size_t k = 1; k < std::min(stack.palettes.size(), member_count); ++k)
            entry[kMembers + (k - 1) * member_size] = int16_t(int(stack.palettes[k].id) + 1);
    }
}

PlacedPalette palette_of(Entry entry)
{
    return {PaletteId(entry[kPalette]), std::clamp<int>(entry[kHeight], 0, longest), entry[kFolded] != 0,
            std::max<int>(entry[kRank], 0)};
}

PaletteStack stack_of(Entry first, const std::vector<Entry>& entries)
{
    PaletteStack stack;
    stack.corner = {first[kLeft], first[kTop]};
    stack.width = std::clamp(first[kRight] - first[kLeft], 0, longest);
    stack.palettes.push_back(palette_of(first));
    for (size_t k = 0; k < member_count; ++k) {
        const int16_t member = first[kMembers + k * member_size];
        if (member <= 0)
            break;
        const auto same = [&](Entry entry) { return entry[kPalette] == member - 1; };
        if (const auto found = std::ranges::find_if(entries, same); found != entries.end())
            stack.palettes.push_back(palette_of(*found));
    }
    return stack;
}

} // namespace

std::vector<int16_t> arrangement_record(const PaletteArrangement& arrangement,
                                        const std::function<bool(PaletteId)>& is_shown)
{
    std::vector<int16_t> record(head_size);
    for (size_t edge = 0; edge < arrangement.docked.size(); ++edge)
        for (const PaletteStack& stack : arrangement.docked[edge])
            write_stack(record, stack, edge_flags[edge], is_shown);
    for (const PaletteStack& stack : arrangement.floating)
        write_stack(record, stack, 0, is_shown);
    record[0] = record[1] = int16_t((record.size() - head_size) / entry_size);
    return record;
}

StoredArrangement read_arrangement_record(std::span<const int16_t> record)
{
    StoredArrangement stored;
    if (record.size() < head_size)
        return stored;
    const size_t there = (record.size() - head_size) / entry_size;
    std::vector<Entry> entries;
    for (size_t i = 0; i < std::min(there, size_t(std::max<int16_t>(record[0], 0))); ++i) {
        entries.push_back(record.subspan(head_size + i * entry_size, entry_size));
        stored.palettes.push_back({PaletteId(entries.back()[kPalette]), entries.back()[kShown] != 0});
    }
    for (const Entry entry : entries) {
        if (entry[kBottom] <= entry[kTop])
            continue;
        if (!stored.arrangement)
            stored.arrangement.emplace();
        PaletteStack stack = stack_of(entry, entries);
        std::erase_if(stack.palettes, [&](const PlacedPalette& one) { return stored.arrangement->Find(one.id); });
        const auto* const edge = std::ranges::find(edge_flags, entry[kEdge]);
        if (!stack.palettes.empty())
            (edge == std::end(edge_flags) ? stored.arrangement->floating
                                          : stored.arrangement->docked[size_t(edge - edge_flags)])
                .push_back(std::move(stack));
    }
    return stored;
}

void store_brush_sections(std::span<int16_t> record, int32_t sections)
{
    const std::span<int16_t> entry = find_entry(record, PaletteId::BrushControls);
    if (entry.empty())
        return;
    entry[kHasSections] = true;
    entry[kSections] = int16_t(sections >> 16);
    entry[kSections + 1] = int16_t(sections);
}

std::optional<int32_t> stored_brush_sections(std::span<const int16_t> record)
{
    const Entry entry = find_entry(record, PaletteId::BrushControls);
    if (entry.empty() || !entry[kHasSections])
        return {};
    return int32_t(uint32_t(uint16_t(entry[kSections])) << 16 | uint16_t(entry[kSections + 1]));
}
