#include "tavolin/shapes/shape_record.h"

#include "nxcore/strings/characters.h"
#include "riplib/combine_methods.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/shape.h"

#include <algorithm>
#include <istream>
#include <optional>
#include <ostream>
#include <string>

namespace
{

constexpr int16_t attribute_version = 2;
constexpr size_t name_room = 38;
constexpr size_t longest_name = 32;
constexpr size_t point_size = 40;
constexpr size_t longest_link = 255;
constexpr int deepest_child = 100;

// Of a point's flags: which kind of segment leaves it. The last point of an open path has none.
constexpr uint32_t segment_kind_bits = 0xF0000;
constexpr uint32_t cubic_segment = 0x10000;

constexpr uint32_t method_bits = 0x3F;

void add_text(BigEndianWriter& out, const std::string& text, size_t room)
{
    out.Add(uint8_t(text.size()));
    for (size_t i = 0; i + 1 < room; i++)
        out.Add(uint8_t(i < text.size() ? text[i] : 0));
}

template <class Bytes>
bool read_bytes(std::istream& stream, Bytes& bytes)
{
    return bool(stream.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size())));
}

void write_bytes(std::ostream& stream, const std::vector<uint8_t>& bytes)
{
    stream.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
}

// The last point is stored twice: once more as the first one, where a closed path ends.
void add_points(BigEndianWriter& out, const shape& object)
{
    const size_t count = object.points.size();
    for (size_t i = 0; i <= count; i++) {
        const ShapePoint point = count ? object.points[i % count] : ShapePoint{};
        const bool has_segment = count && !(object.IsOpen() && i % count + 1 == count);
        out.Add((point.flags & ~segment_kind_bits) | (has_segment ? cubic_segment : 0));
        for (const TNxPoint& place : {point.anchor, point.c1, point.c2}) {
            out.Add(place.x);
            out.Add(place.y);
        }
        for (const uint32_t word : point.further)
            out.Add(word);
    }
}

bool read_points(std::istream& stream, shape& object, int count)
{
    // As far as the stream goes; a count alone justifies no memory.
    std::vector<uint8_t> bytes(size_t(count + 1) * point_size);
    if (!read_bytes(stream, bytes))
        return false;
    BigEndianReader in(bytes);
    object.points.resize(size_t(count));
    for (ShapePoint& point : object.points) {
        point.flags = in.Get<uint32_t>() & ~segment_kind_bits;
        for (TNxPoint* const place : {&point.anchor, &point.c1, &point.c2}) {
            place->x = in.Get<int32_t>();
            place->y = in.Get<int32_t>();
        }
        for (uint32_t& word : point.further)
            word = in.Get<uint32_t>();
    }
    return true;
}

bool read_link(std::istream& stream, shape& object)
{
    std::vector<uint8_t> length(2);
    if (!read_bytes(stream, length))
        return false;
    const size_t size = BigEndianReader(length).Get<uint16_t>();
    if (size > longest_link + 1)
        return false;
    std::string text(size + size % 2, '\0');
    if (!read_bytes(stream, text))
        return false;
    const size_t characters = size == 0 ? 0 : std::min<size_t>(uint8_t(text[0]), size - 1);
    object.link_url = TNxStringUTF8(text.substr(size == 0 ? 0 : 1, characters));
    return true;
}

uint32_t without_unknown_methods(uint32_t flags)
{
    for (const int shift : {shape_flag::fill_method_shift, shape_flag::stroke_method_shift})
        if ((flags >> shift & method_bits) >= uint32_t(method_count))
            flags &= ~(method_bits << shift);
    return flags;
}

struct StoredCounts {
    int32_t children = 0;
    int16_t points = 0;
};

// Nothing when the block is none that this program writes.
std::optional<StoredCounts> read_attributes(std::istream& stream, shape& object)
{
    std::vector<uint8_t> block(shape_attribute_size);
    if (!read_bytes(stream, block))
        return {};
    StoredCounts counts;
    BigEndianReader in(block);
    if (in.Get<int16_t>() != shape_attribute_size || in.Get<int16_t>() != attribute_version)
        return {};
    counts.children = in.Get<int32_t>();
    if (in.Get<int16_t>() != int16_t(CruiserType::Shape))
        return {};
    object.depth = in.Get<int16_t>();
    in.Get<uint8_t>();
    object.selected = in.Get<uint8_t>() != 0;
    object.bounds.top = in.Get<int16_t>();
    object.bounds.left = in.Get<int16_t>();
    object.bounds.bottom = in.Get<int16_t>();
    object.bounds.right = in.Get<int16_t>();
    object.origin_v = object.bounds.top;
    object.origin_h = object.bounds.left;
    object.flags = without_unknown_methods(in.Get<uint32_t>());
    const size_t length = std::min<size_t>(in.Get<uint8_t>(), longest_name);
    std::string name;
    for (size_t i = 0; i + 1 < name_room; i++)
        name.push_back(char(in.Get<uint8_t>()));
    object.name = TNxStringUTF8(name.substr(0, length));
    object.render_mode = in.Get<uint16_t>();
    object.cap_and_join = in.Get<uint8_t>();
    object.spare = in.Get<uint8_t>();
    object.fill_color = in.Get<uint32_t>();
    object.stroke_color = in.Get<uint32_t>();
    object.stroke_width = in.Get<Fixed>();
    object.miter_limit = in.Get<Fixed>();
    object.flatness = in.Get<int16_t>();
    counts.points = in.Get<int16_t>();
    object.extent.left = in.Get<Fixed>();
    object.extent.top = in.Get<Fixed>();
    object.extent.right = in.Get<Fixed>();
    object.extent.bottom = in.Get<Fixed>();
    object.fill_opacity = in.Get<uint16_t>();
    object.stroke_opacity = in.Get<uint16_t>();
    if (counts.points < 0 || size_t(counts.points) > shape::most_points)
        return {};
    return counts;
}

// Without the shapes inside; answers how many the block tells of.
std::optional<int32_t> read_without_children(std::istream& stream, shape& object)
{
    const std::optional<StoredCounts> counts = read_attributes(stream, object);
    if (!counts || !read_points(stream, object, counts->points) || !read_link(stream, object))
        return {};
    return counts->children;
}

void write_without_children(const shape& object, std::ostream& stream)
{
    write_bytes(stream, write_shape_attributes(object));
    BigEndianWriter out;
    add_points(out, object);
    const std::string link(cut_to_bytes(object.link_url.GetUTF8(), longest_link));
    out.Add(uint16_t(link.empty() ? 0 : link.size() + 1));
    if (!link.empty())
        add_text(out, link, (link.size() + 2) & ~size_t(1));
    write_bytes(stream, out.bytes());
}

bool read_record(std::istream& stream, shape& object, int depth)
{
    if (depth > deepest_child)
        return false;
    const std::optional<int32_t> children = read_without_children(stream, object);
    for (int32_t i = 0; children && i < *children; i++) {
        auto* child = new shape;
        list_append(&object.children, child);
        if (!read_record(stream, *child, depth + 1))
            return false;
    }
    return children.has_value();
}

bool read_stream(std::istream& stream, ListLink& shapes, int depth)
{
    std::vector<uint8_t> count(2);
    if (depth > deepest_child || !read_bytes(stream, count))
        return false;
    for (int left = BigEndianReader(count).Get<uint16_t>(); left > 0; left--) {
        auto* read = new shape;
        if (!read_without_children(stream, *read) || !read_stream(stream, read->children, depth + 1)) {
            read->Release();
            return false;
        }
        list_append(&shapes, read);
    }
    return true;
}

} // namespace

std::vector<uint8_t> write_shape_attributes(const shape& object)
{
    BigEndianWriter out;
    out.Add(int16_t(shape_attribute_size));
    out.Add(attribute_version);
    out.Add(int32_t(list_count(&object.children)));
    out.Add(int16_t(object.type));
    out.Add(object.depth);
    out.Add(uint8_t(0));
    out.Add(uint8_t(object.selected));
    out.Add(object.bounds.top);
    out.Add(object.bounds.left);
    out.Add(object.bounds.bottom);
    out.Add(object.bounds.right);
    out.Add(object.flags);
    add_text(out, std::string(cut_to_bytes(object.name.GetUTF8(), longest_name)), name_room);
    out.Add(object.render_mode);
    out.Add(object.cap_and_join);
    out.Add(object.spare);
    out.Add(object.fill_color);
    out.Add(object.stroke_color);
    out.Add(object.stroke_width);
    out.Add(object.miter_limit);
    out.Add(object.flatness);
    out.Add(int16_t(object.points.size()));
    out.Add(object.extent.left);
    out.Add(object.extent.top);
    out.Add(object.extent.right);
    out.Add(object.extent.bottom);
    out.Add(object.fill_opacity);
    out.Add(object.stroke_opacity);
    return out.bytes();
}

void write_shape_record(const shape& object, std::ostream& stream)
{
    write_without_children(object, stream);
    for (const shape& child : list_members<shape>(object.children))
        write_shape_record(child, stream);
}

bool read_shape_record(std::istream& stream, shape& object)
{
    return read_record(stream, object, 0);
}

void write_shape_stream(const ListLink& shapes, std::ostream& stream)
{
    BigEndianWriter count;
    count.Add(uint16_t(list_count(&shapes)));
    write_bytes(stream, count.bytes());
    for (const shape& object : list_members<shape>(shapes)) {
        write_without_children(object, stream);
        write_shape_stream(object.children, stream);
    }
}

bool read_shape_stream(std::istream& stream, ListLink& shapes)
{
    return read_stream(stream, shapes, 0);
}
