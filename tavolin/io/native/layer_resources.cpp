#include "platform/toolbox/text.h"
#include "riplib/combine_methods.h"
#include "riplib/picture_database.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/rects.h"
#include "tavolin/io/native/record_reader.h"
#include "tavolin/io/native/record_writer.h"
#include "tavolin/io/native/resources.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/selection/stored_selection.h"
#include "tavolin/shapes/frisket_block.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace
{

constexpr size_t channel_size = 104;
constexpr size_t parameter_size = 544;

// A length byte and characters in the old 8-bit set, cut to fit.
void put_old_text(std::span<uint8_t> room, const std::wstring& text)
{
    const size_t length = std::min(text.size(), std::min<size_t>(room.size() - 1, 255));
    room[0] = uint8_t(length);
    for (size_t i = 0; i < length; i++)
        room[i + 1] = mac_roman_byte(char32_t(text[i])).value_or('?');
}

TNxStringUTF8 get_old_text(std::span<const uint8_t> room)
{
    std::wstring text;
    for (size_t i = 1; i < std::min<size_t>(room.size(), size_t(room[0]) + 1); i++)
        text.push_back(wchar_t(mac_roman_character(room[i])));
    return text;
}

// Where each value lies in the parameters of a layer.
enum ParameterPlace {
    place_link = 0,
    place_current = 8,
    place_open = 9,
    place_reference = 10,
    place_composite_method = 12,
    place_retain_mask = 14,
    place_interpolation = 18,
    place_level = 28,
    place_opacity = 30,
    place_name = 32,
    place_transform = 288,
    place_flags = 336,
    place_depth_method = 346
};
constexpr size_t name_room = 256;

static_assert(sizeof(layer_transform) == 48);

} // namespace

void write_text_resource(RiffRecordWriter& writer, OSType type, int16_t id, const std::string& name,
                         const TNxStringUTF8& text)
{
    const std::string bytes = w_to_utf8(text);
    std::vector<uint8_t> data(bytes.begin(), bytes.end());
    data.push_back(0);
    writer.WriteResource(type, id, name, data);
}

bool read_text_resource(RiffRecordReader& reader, OSType type, int16_t id, TNxStringUTF8& text)
{
    const std::vector<uint8_t> data = reader.ReadResource(type, id);
    if (!data.empty())
        text = utf8_to_w(std::string(data.begin(), std::find(data.begin(), data.end(), 0)));
    return !data.empty();
}

void write_note_resources(RiffRecordWriter& writer, const TNxStringUTF8& note)
{
    if (note.Length() == 0)
        return;
    std::vector<uint8_t> old_form(256);
    put_old_text(old_form, note);
    writer.WriteResource(resource_type("NOTE"), 0, "Note Text", old_form);
    write_text_resource(writer, resource_type("NTEU"), 0, "Note Text", note);
}

TNxStringUTF8 read_note_resources(RiffRecordReader& reader)
{
    TNxStringUTF8 note;
    if (read_text_resource(reader, resource_type("NTEU"), 0, note))
        return note;
    const std::vector<uint8_t> old_form = reader.ReadResource(resource_type("NOTE"));
    return old_form.empty() ? note : get_old_text(old_form);
}

// --- Channels

void write_channel_resources(RiffRecordWriter& writer, const picture& owner)
{
    int16_t id = 1;
    for (const mask_channel& channel : list_members<mask_channel>(owner.mask_channels)) {
        std::vector<uint8_t> block(channel_size);
        block[0] = channel.view_masked;
        block[1] = channel.shown;
        put_native(block, 2, channel.opacity);
        put_native(block, 4, channel.color);
        put_old_text(std::span(block).subspan(40), channel.name);
        writer.WriteResource(resource_type("MASK"), id, "", block);
        write_text_resource(writer, resource_type("UniN"), id, "", channel.name);
        id++;
    }
}

void read_channel_resources(RiffRecordReader& reader, picture& owner)
{
    int16_t id = 1;
    for (mask_channel& channel : list_members<mask_channel>(owner.mask_channels)) {
        const std::vector<uint8_t> block = reader.ReadResource(resource_type("MASK"), id);
        if (block.size() >= channel_size) {
            channel.view_masked = block[0] != 0;
            channel.shown = block[1] != 0;
            channel.opacity = get_native<uint16_t>(block, 2);
            channel.color = get_native<uint32_t>(block, 4);
            channel.name = get_old_text(std::span(block).subspan(40));
            if (!channel.view_masked)
                channel.database->invert_mask_database(owner.height, owner.width);
        }
        read_text_resource(reader, resource_type("UniN"), id, channel.name);
        id++;
    }
}

// --- Annotations and paths

namespace
{

constexpr size_t annotation_size = 40;
constexpr size_t annotation_text = 8; // where its old form starts

// From places in a picture's databases to those in files. Where the databases of a layer begin changes when it is moved
// or read; its places in files count from where they begin as long as it was not.
Point way_to_stored_places(const picture& owner)
{
    constexpr int first_corner = -50;
    if (owner.is_canvas)
        return {};
    return {int16_t(owner.origin_v - first_corner), int16_t(owner.origin_h - first_corner)};
}

void write_annotations(RiffRecordWriter& writer, const picture& owner)
{
    const Point way = way_to_stored_places(owner);
    std::vector<uint8_t> records, texts;
    for (const annotation& note : list_members<annotation>(owner.annotations)) {
        std::vector<uint8_t> record(annotation_size);
        put_native(record, 0, moved_rect(note.area, way.h, way.v));
        const std::string text = w_to_utf8(note.text);
        std::copy_n(text.begin(), std::min(text.size(), annotation_size - annotation_text - 1),
                    record.begin() + annotation_text);
        records.insert(records.end(), record.begin(), record.end());
        texts.insert(texts.end(), text.begin(), text.end());
        texts.push_back(0);
    }
    if (records.empty())
        return;
    writer.WriteResource(resource_type("ANNO"), 0, "Annotations", records);
    writer.WriteResource(resource_type("ANOU"), 0, "Annotations", texts);
}

void read_annotations(RiffRecordReader& reader, picture& owner)
{
    const Point way = way_to_stored_places(owner);
    const std::vector<uint8_t> records = reader.ReadResource(resource_type("ANNO"));
    const std::vector<uint8_t> texts = reader.ReadResource(resource_type("ANOU"));
    auto text = texts.begin();
    for (size_t place = 0; place + annotation_size <= records.size(); place += annotation_size) {
        auto* note = new annotation;
        note->area = moved_rect(get_native<Rect>(records, place), -way.h, -way.v);
        const auto old_text = records.begin() + ptrdiff_t(place + annotation_text);
        note->text = mb_to_w(std::string(old_text, std::find(old_text, old_text + 32, 0)));
        const auto end = std::find(text, texts.end(), 0);
        if (text != end)
            note->text = utf8_to_w(std::string(text, end));
        text = end == texts.end() ? end : end + 1;
        list_append(&owner.annotations, note);
    }
}

} // namespace

void write_picture_resources(RiffRecordWriter& writer, const picture& owner)
{
    write_annotations(writer, owner);
    frisket_list paths;
    collect_stored_paths(owner, paths);
    if (!list_is_empty(&paths)) {
        const std::vector<uint32_t> block = build_frisket_block(paths, 0);
        writer.WriteResource(resource_type("QWKT"), 0, "Friskets",
                             {reinterpret_cast<const uint8_t*>(block.data()), block.size() * 4});
    }
    write_note_resources(writer, owner.link_url);
}

void read_picture_resources(RiffRecordReader& reader, picture& owner)
{
    read_annotations(reader, owner);
    const std::vector<uint8_t> friskets = reader.ReadResource(resource_type("QWKT"));
    std::vector<uint32_t> block(friskets.size() / 4);
    if (!block.empty())
        std::memcpy(block.data(), friskets.data(), block.size() * 4);
    read_frisket_block(owner.friskets, block, !owner.is_canvas);
    owner.link_url = read_note_resources(reader);
}

// --- Layers

void write_layer_parameters(RiffRecordWriter& writer, const cruiser& object, int level, bool is_current)
{
    std::vector<uint8_t> block(parameter_size);
    block[place_current] = is_current;
    block[place_open] = object.open;
    put_native(block, place_level, int16_t(level));
    put_native(block, place_flags, object.flags);
    put_old_text(std::span(block).subspan(place_name, name_room), object.name);
    if (const auto* image = dynamic_cast<const layer*>(&object)) {
        put_native(block, place_link, image->carried_value);
        put_native(block, place_composite_method, image->composite_method);
        put_native(block, place_opacity, image->opacity);
        put_native(block, place_depth_method, image->depth_method);
        if (is_reference_layer(*image)) {
            block[place_reference] = 1;
            block[place_retain_mask] = image->retain_mask;
            put_native(block, place_interpolation, image->interpolation);
            // Relative to the source's corner, which may stand elsewhere when the document is read.
            layer_transform transform = image->transform;
            const Rect& source = source_of_reference(*image)->bounds;
            transform.source_x -= source.left << 16;
            transform.source_y -= source.top << 16;
            put_native(block, place_transform, transform);
        }
    }
    writer.WriteResource(resource_type("IPAR"), 0, "", block);
    write_text_resource(writer, resource_type("UniN"), 0, "", object.name);
}

int read_layer_parameters(RiffRecordReader& reader, cruiser& object)
{
    const std::vector<uint8_t> block = reader.ReadResource(resource_type("IPAR"));
    if (block.size() < parameter_size)
        return 1;
    const auto among = [](int16_t value, int largest) { return value < 0 || value > largest ? int16_t(0) : value; };
    object.open = block[place_open] != 0;
    object.flags = get_native<uint32_t>(block, place_flags);
    object.name = get_old_text(std::span(block).subspan(place_name, name_room));
    read_text_resource(reader, resource_type("UniN"), 0, object.name);
    if (auto* image = dynamic_cast<layer*>(&object)) {
        image->carried_value = get_native<uint32_t>(block, place_link);
        image->composite_method = among(get_native<int16_t>(block, place_composite_method), method_count - 1);
        image->opacity = get_native<uint16_t>(block, place_opacity);
        image->depth_method = among(get_native<int16_t>(block, place_depth_method), 3);
        if (block[place_reference]) {
            image->reference_kind = ReferenceKind::Picture;
            image->retain_mask = block[place_retain_mask] != 0;
            image->interpolation = get_native<uint16_t>(block, place_interpolation);
            image->transform = get_native<layer_transform>(block, place_transform);
        }
    }
    return std::max<int>(get_native<int16_t>(block, place_level), 1);
}

void write_layer_extent(RiffRecordWriter& writer, const Rect& extent)
{
    BigEndianWriter sides;
    for (const int16_t side : {extent.top, extent.left, extent.bottom, extent.right})
        sides.Add(side);
    writer.WriteResource(resource_type("LBND"), 0, "", sides.bytes());
}

Rect read_layer_extent(RiffRecordReader& reader)
{
    const std::vector<uint8_t> block = reader.ReadResource(resource_type("LBND"));
    BigEndianReader sides(block);
    Rect extent;
    for (int16_t* const side : {&extent.top, &extent.left, &extent.bottom, &extent.right})
        *side = sides.Get<int16_t>();
    return extent;
}

// --- Liquid ink

namespace
{

constexpr size_t ink_size = 54;
constexpr size_t old_ink_size = 53; // its numbers were stored in the byte order of another machine

// Calls `field` with every value of the block and its place.
template <class Ink, class Field>
void for_ink_fields(Ink& ink, const Field& field)
{
    auto& reserve = ink.reserve;
    field(0, ink.surface.threshold);
    field(4, ink.surface.relief);
    for (size_t i = 0; i < 2; ++i) {
        field(8 + 4 * i, reserve.fractions[i]);
        field(32 + 2 * i, reserve.twelve_bits[i]);
        field(38 + i, reserve.bytes[i]);
        field(50 + i, reserve.more_bytes[i]);
    }
    for (size_t i = 0; i < 4; ++i)
        field(16 + 4 * i, reserve.words[i]);
    field(36, reserve.value);
    field(40, reserve.long_value);
    for (size_t i = 0; i < 3; ++i)
        field(44 + 2 * i, reserve.values[i]);
}

} // namespace

void write_ink_parameters(RiffRecordWriter& writer, const liquid_ink_layer& ink)
{
    std::vector<uint8_t> block(ink_size);
    for_ink_fields(ink, [&](size_t place, const auto& value) { put_native(block, place, value); });
    block[52] = ink.reserve.flag;
    writer.WriteResource(resource_type("LIPR"), 0, "", block);
}

void read_ink_parameters(RiffRecordReader& reader, liquid_ink_layer& ink)
{
    std::vector<uint8_t> block = reader.ReadResource(resource_type("LIPR"));
    if (block.size() < old_ink_size)
        return;
    if (block.size() == old_ink_size)
        swap_resource_bytes(ByteOrderChange::ToFile, resource_type("LIPR"), int32_t(block.size()), block.data());
    for_ink_fields(ink, [&](size_t place, auto& value) {
        value = get_native<std::remove_reference_t<decltype(value)>>(block, place);
    });
    ink.reserve.flag = block[52] != 0;
    const auto sound = [](float value, float least, float most) {
        return std::isfinite(value) ? std::clamp(value, least, most) : 0;
    };
    ink.surface.threshold = sound(ink.surface.threshold, -0.5f, 2);
    ink.surface.relief = sound(ink.surface.relief, 0, 10);
}
