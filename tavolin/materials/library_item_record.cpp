#include "tavolin/materials/library_item_record.h"

#include "nxcore/strings/characters.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/documents.h"

#include <algorithm>

using Location = AttrLibrary::Location;

namespace
{

// The field for names has room for 31 letters of Europe, but not of Asia. Longer ones stand once more in a field of
// their own, which older programs leave empty.
constexpr size_t field_room = 64, longest_in_field = field_room - 1, longest_name = 124;
constexpr int tile_side = AttrLibrary::tile_side;

} // namespace

std::string cut_item_name(const std::string& name)
{
    return std::string(cut_to_bytes(name, longest_name));
}

std::vector<uint8_t> write_item_record(const LibraryItemRecord& item)
{
    const std::string whole = cut_item_name(item.name), name(cut_to_bytes(whole, longest_in_field));
    BigEndianWriter out;
    const auto add_location = [&out](Location location) {
        out.Add(location.page);
        out.Add(location.offset);
    };
    out.Add(item.flags);
    for (const int16_t number : {item.height, item.width, item.rows, item.columns})
        out.Add(number);
    out.Add(item.resolution);
    out.Add(item.first);
    out.Add(item.second);
    out.Add(item.opacity);
    out.Add(item.feather);
    out.Add(int32_t(0x10000));
    add_location(item.shape);
    add_location(item.preview);
    add_location(item.relief);
    out.Add(uint8_t(name.size()));
    const auto add_letters = [&out](const std::string& letters, size_t room) {
        for (size_t i = 0; i < room; ++i)
            out.Add(uint8_t(i < letters.size() ? letters[i] : 0));
    };
    add_letters(name, longest_in_field);
    out.Add(item.third);
    out.Add(item.fourth);
    add_letters(whole == name ? std::string() : whole, longest_name);
    for (const int32_t page : item.tiles)
        out.Add(page);
    for (const Location member : item.members)
        add_location(member);
    return out.bytes();
}

std::optional<LibraryItemRecord> read_item_record(const AttrLibrary& library, Location location)
{
    const std::optional<AttrLibrary::Record> record = library.ReadRecord(location);
    if (!record || record->type != LibraryItemRecord::item_type)
        return {};
    BigEndianReader in(record->payload);
    const auto get_location = [&in] {
        const auto page = in.Get<int32_t>();
        return Location{page, in.Get<int32_t>()};
    };
    LibraryItemRecord item;
    item.flags = in.Get<uint32_t>();
    for (int16_t* const number : {&item.height, &item.width, &item.rows, &item.columns})
        *number = in.Get<int16_t>();
    item.resolution = in.Get<int32_t>();
    item.first = in.Get<int16_t>();
    item.second = in.Get<int16_t>();
    item.opacity = in.Get<uint32_t>();
    item.feather = in.Get<int32_t>();
    in.Get<int32_t>();
    item.shape = get_location();
    item.preview = get_location();
    item.relief = get_location();
    const auto get_letters = [&in](size_t room) {
        std::string letters(room, 0);
        std::ranges::generate(letters, [&in] { return char(in.Get<uint8_t>()); });
        return letters;
    };
    const size_t length = std::min<size_t>(in.Get<uint8_t>(), longest_in_field);
    item.name = code_page_or_utf8(get_letters(longest_in_field).substr(0, length));
    item.third = in.Get<int16_t>();
    item.fourth = in.Get<int16_t>();
    const std::string whole = get_letters(longest_name).c_str();
    if (whole.size() > longest_in_field && cut_to_bytes(whole, longest_in_field) == item.name)
        item.name = whole;

    const auto tiles_for = [](int pixels) { return (pixels + tile_side - 1) / tile_side; };
    if (item.IsGroup()) {
        for (int i = 0; i < item.rows && !in.ended_early(); ++i)
            item.members.push_back(get_location());
    } else {
        if (item.height < 1 || item.width < 1 || item.height > max_picture_side || item.width > max_picture_side ||
            item.rows != tiles_for(item.height) || item.columns != tiles_for(item.width))
            return {};
        for (int i = 0; i < item.rows * item.columns && !in.ended_early(); ++i)
            item.tiles.push_back(in.Get<int32_t>());
    }
    return in.ended_early() ? std::nullopt : std::optional(item);
}

std::vector<uint8_t> write_item_relief(const ItemRelief& relief)
{
    BigEndianWriter out;
    out.Add(int32_t(relief.method));
    for (const int32_t page : relief.tiles)
        out.Add(page);
    return out.bytes();
}

std::optional<ItemRelief> read_item_relief(const AttrLibrary& library, const LibraryItemRecord& item)
{
    const std::optional<AttrLibrary::Record> record = library.ReadRecord(item.relief);
    if (!record || record->type != LibraryItemRecord::relief_type)
        return {};
    BigEndianReader in(record->payload);
    ItemRelief relief = {int16_t(in.Get<int32_t>()), std::vector<int32_t>(item.tiles.size())};
    std::ranges::generate(relief.tiles, [&in] { return in.Get<int32_t>(); });
    return in.ended_early() ? std::nullopt : std::optional(std::move(relief));
}

// --- Giving up

void free_item_parts(AttrLibrary& library, const LibraryItemRecord& item, int level)
{
    if (level > most_item_levels)
        return;
    for (const int32_t page : item.tiles)
        library.FreePage(page);
    if (const std::optional<ItemRelief> relief = read_item_relief(library, item)) {
        for (const int32_t page : relief->tiles)
            if (page >= 0)
                library.FreePage(page);
        library.FreeRecord(item.relief);
    }
    for (const Location part : {item.shape, item.preview})
        library.FreeRecord(part);
    for (const Location member : item.members) {
        if (const std::optional<LibraryItemRecord> found = read_item_record(library, member)) {
            library.FreeRecord(member);
            free_item_parts(library, *found, level + 1);
        }
    }
}

bool delete_item_record(AttrLibrary& library, Location location)
{
    const std::optional<LibraryItemRecord> item = read_item_record(library, location);
    if (!library.FreeRecord(location))
        return false;
    if (item)
        free_item_parts(library, *item);
    library.AddToItemCount(-1);
    return true;
}
