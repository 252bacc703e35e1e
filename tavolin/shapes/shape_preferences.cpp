#include "tavolin/shapes/shape_preferences.h"

#include "riplib/combine_methods.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/base/toolbox/resource_records.h"
#include "tavolin/document/shape.h"

#include <algorithm>
#include <array>

namespace
{

constexpr OSType record_type = 'SHPF';
constexpr int16_t record_id = 1;

struct DrawingFlag {
    bool ShapePreferences::*setting;
    uint32_t bit;
};
constexpr DrawingFlag drawing_flags[] = {
    {&ShapePreferences::fill_open, 1},     {&ShapePreferences::stroke_open, 2},    {&ShapePreferences::fill_closed, 4},
    {&ShapePreferences::stroke_closed, 8}, {&ShapePreferences::large_handles, 16},
};

// Places in the record.
enum RecordField : size_t {
    kDrawing = 0,
    kShapeFlags = 4,
    kAnchorColour = 8,
    kSelectedAnchorColour = 12,
    kHandleColour = 16,
    kFillColour = 24,
    kStrokeColour = 28,
    kFillOpacity = 32,
    kStrokeOpacity = 36,
    kMiterLimit = 40,
    kStrokeWidth = 44,
    kFlatness = 48,
    kCap = 50,
    kJoin = 52,
    kPickDistance = 56,
    kPickHidden = 60,
};
using Record = std::array<uint8_t, 62>;

void put_preferences(Record& record, const ShapePreferences& from)
{
    uint32_t drawing = 0;
    for (const DrawingFlag& flag : drawing_flags)
        drawing |= from.*flag.setting ? flag.bit : 0;
    put_native(record, kDrawing, drawing);
    put_native(record, kAnchorColour, from.anchor_colour);
    put_native(record, kSelectedAnchorColour, from.selected_anchor_colour);
    put_native(record, kHandleColour, from.handle_colour);
    put_native(record, kPickDistance, from.pick_distance);
    put_native(record, kPickHidden, uint8_t(from.pick_hidden));
}

ShapePreferences preferences_in(const Record& record)
{
    const auto drawing = get_native<uint32_t>(record, kDrawing);
    ShapePreferences read;
    for (const DrawingFlag& flag : drawing_flags)
        read.*flag.setting = drawing & flag.bit;
    read.anchor_colour = get_native<uint32_t>(record, kAnchorColour);
    read.selected_anchor_colour = get_native<uint32_t>(record, kSelectedAnchorColour);
    read.handle_colour = get_native<uint32_t>(record, kHandleColour);
    read.pick_distance = std::max<Fixed>(get_native<Fixed>(record, kPickDistance), 0);
    read.pick_hidden = get_native<uint8_t>(record, kPickHidden);
    return read;
}

// Before anything was stored.
Record new_record()
{
    Record record = {};
    put_preferences(record, {});
    put_native(record, kShapeFlags, shape_flag::filled);
    put_native(record, kFillOpacity, 0xFFFFFFFFu);
    put_native(record, kStrokeOpacity, 0xFFFFFFFFu);
    put_native(record, kMiterLimit, Fixed(0x70000));
    put_native(record, kStrokeWidth, Fixed(0x30000));
    put_native(record, kFlatness, int16_t(1));
    return record;
}

void put_default_shape(Record& record, const shape& from)
{
    put_native(record, kShapeFlags, from.flags);
    put_native(record, kFillColour, from.fill_color);
    put_native(record, kStrokeColour, from.stroke_color);
    put_native(record, kFillOpacity, uint32_t(from.fill_opacity));
    put_native(record, kStrokeOpacity, uint32_t(from.stroke_opacity));
    put_native(record, kMiterLimit, from.miter_limit);
    put_native(record, kStrokeWidth, from.stroke_width);
    put_native(record, kFlatness, from.flatness);
    put_native(record, kCap, int16_t(from.cap_and_join & 0xF));
    put_native(record, kJoin, int16_t(from.cap_and_join >> 4));
}

void take_default_shape(const Record& record, shape& taking)
{
    taking.flags = get_native<uint32_t>(record, kShapeFlags);
    for (const int shift : {shape_flag::fill_method_shift, shape_flag::stroke_method_shift})
        if (int(taking.flags >> shift & 0x3F) >= method_count)
            taking.flags &= ~(0x3Fu << shift);
    if (!(taking.flags & (shape_flag::filled | shape_flag::stroked)))
        taking.flags |= shape_flag::filled;
    taking.fill_color = get_native<uint32_t>(record, kFillColour);
    taking.stroke_color = get_native<uint32_t>(record, kStrokeColour);
    taking.fill_opacity = uint16_t(get_native<uint32_t>(record, kFillOpacity));
    taking.stroke_opacity = uint16_t(get_native<uint32_t>(record, kStrokeOpacity));
    taking.miter_limit = get_native<Fixed>(record, kMiterLimit);
    taking.stroke_width = get_native<Fixed>(record, kStrokeWidth);
    taking.flatness = get_native<int16_t>(record, kFlatness);
    taking.cap_and_join =
        uint8_t((get_native<int16_t>(record, kCap) & 0xF) | (get_native<int16_t>(record, kJoin) & 0xF) << 4);
}

// Its caps and joins differ from those in the record.
void make_first_default(shape& taking)
{
    take_default_shape(new_record(), taking);
    taking.cap_and_join = uint8_t(int(ShapeCap::Round) | int(ShapeJoin::Round) << 4);
}

Record& stored_record()
{
    static Record record = new_record();
    return record;
}

ShapePreferences& current_preferences()
{
    static ShapePreferences preferences;
    return preferences;
}

void write_shape_preferences()
{
    int16_t id = record_id;
    if (main_resource_file() != -1)
        write_resource_bytes(renewed_res_file(main_resource_file()), stored_record(), record_type, id, {}, true);
}

void set_flag(uint32_t& flags, uint32_t flag, bool on)
{
    flags = on ? flags | flag : flags & ~flag;
}

shape* first_default_shape()
{
    auto* const made = new shape;
    made->depth = 1;
    made->render_mode = 100;
    make_first_default(*made);
    return made;
}

} // namespace

const ShapePreferences& shape_preferences()
{
    return current_preferences();
}

void set_shape_preferences(const ShapePreferences& preferences)
{
    current_preferences() = preferences;
    put_preferences(stored_record(), preferences);
    write_shape_preferences();
}

shape& default_shape()
{
    static shape* const prototype = first_default_shape(); // for the life of the program
    return *prototype;
}

void store_default_shape()
{
    put_default_shape(stored_record(), default_shape());
    write_shape_preferences();
}

bool load_shape_preferences()
{
    const auto read = read_resource_bytes(main_resource_file(), record_type, record_id);
    Record& record = stored_record();
    if (!read || read->size() != record.size()) {
        record = new_record();
        make_first_default(default_shape());
        write_shape_preferences();
    } else {
        std::ranges::copy(*read, record.begin());
        take_default_shape(record, default_shape());
    }
    current_preferences() = preferences_in(record);
    return true;
}

void take_path_attributes(shape& object)
{
    const ShapePreferences& preferences = shape_preferences();
    const bool filled = object.IsOpen() ? preferences.fill_open : preferences.fill_closed;
    const bool stroked = object.IsOpen() ? preferences.stroke_open : preferences.stroke_closed;
    set_flag(object.flags, shape_flag::filled, filled);
    set_flag(object.flags, shape_flag::stroked, stroked);
    if (filled)
        object.fill_color = default_shape().fill_color;
    if (stroked)
        object.stroke_color = default_shape().stroke_color;
}
