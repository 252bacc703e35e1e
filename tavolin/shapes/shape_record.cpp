#include "tavolin/shapes/shape_record.h"

#include "platform/toolbox/memory.h"
#include "tavolin/app/toolbox/record_fields.h"
#include "tavolin/document/shape.h"

#include <algorithm>
#include <istream>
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

void add_text(big_endian_writer& out, const std::string& text, size_t room)
{
    out.Add(uint8_t(text.size()));
    for (size_t i = 0; i + 1 < room; i++)
        out.Add(uint8_t(i < text.size() ? text[i] : 0));
}

// Its beginning, without half a character at the end.
std::string cut_text(const std::string& text, size_t longest)
{
    size_t length = std::min(text.size(), longest);
    while (length > 0 && length < text.size() && (text[length] & 0xC0) == 0x80)
        length--;
    return text.substr(0, length);
}

template <class Bytes>
bool read_bytes(std::istream& stream, Bytes& bytes)
{
    return bool(stream.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size())));
}

// From or to words with their high byte first.
void reverse_words(uint8_t* words, size_t size)
{
    for (size_t i = 0; i + 4 <= size; i += 4)
        std::reverse(words + i, words + i + 4);
}

bool read_points(std::istream& stream, shape& object)
{
    // As far as the stream goes; a count alone justifies no memory.
    const auto size = size_t(object.point_count + 1) * point_size;
    std::string bytes(size, '\0');
    if (!read_bytes(stream, bytes))
        return false;
    object.points = NewHandle(int64_t(size));
    if (!object.points)
        return false;
    std::copy(bytes.begin(), bytes.end(), *object.points);
    reverse_words(*object.points, size);
    return true;
}

bool read_link(std::istream& stream, shape& object)
{
    std::vector<uint8_t> length(2);
    if (!read_bytes(stream, length))
        return false;
    const size_t size = big_endian_reader(length).Get<uint16_t>();
    if (size > longest_link + 1)
        return false;
    std::string text(size + size % 2, '\0');
    if (!read_bytes(stream, text))
        return false;
    const size_t characters = size == 0 ? 0 : std::min<size_t>(uint8_t(text[0]), size - 1);
    object.link_url = TNxStringUTF8(text.substr(size == 0 ? 0 : 1, characters));
    return true;
}

bool read_record(std::istream& stream, shape& object, int depth)
{
    std::vector<uint8_t> block(shape_attribute_size);
    if (depth > deepest_child || !read_bytes(stream, block) || !read_shape_attributes(object, block) ||
        object.point_count < 0 || !read_points(stream, object) || !read_link(stream, object))
        return false;
    big_endian_reader fields(block);
    fields.Get<int32_t>();
    for (auto children = fields.Get<int32_t>(); children > 0; children--) {
        auto* child = new shape;
        list_append(&object.children, child);
        if (!read_record(stream, *child, depth + 1))
            return false;
    }
    return true;
}

} // namespace

std::vector<uint8_t> write_shape_attributes(const shape& object)
{
    big_endian_writer out;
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
    add_text(out, cut_text(object.name, longest_name), name_room);
    out.Add(object.render_mode);
    out.Add(object.cap_and_join);
    out.Add(object.spare);
    out.Add(object.fill_color);
    out.Add(object.stroke_color);
    out.Add(object.stroke_width);
    out.Add(object.miter_limit);
    out.Add(object.flatness);
    out.Add(object.point_count);
    out.Add(object.outline_left);
    out.Add(object.outline_top);
    out.Add(object.outline_right);
    out.Add(object.outline_bottom);
    out.Add(object.fill_opacity);
    out.Add(object.stroke_opacity);
    return out.bytes();
}

bool read_shape_attributes(shape& object, const std::vector<uint8_t>& block)
{
    big_endian_reader in(block);
    if (block.size() < shape_attribute_size || in.Get<int16_t>() != shape_attribute_size ||
        in.Get<int16_t>() != attribute_version)
        return false;
    in.Get<int32_t>(); // children
    in.Get<int16_t>(); // the type is known
    object.depth = in.Get<int16_t>();
    in.Get<uint8_t>();
    object.selected = in.Get<uint8_t>() != 0;
    object.bounds.top = in.Get<int16_t>();
    object.bounds.left = in.Get<int16_t>();
    object.bounds.bottom = in.Get<int16_t>();
    object.bounds.right = in.Get<int16_t>();
    object.origin_v = object.bounds.top;
    object.origin_h = object.bounds.left;
    object.flags = in.Get<uint32_t>();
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
    object.point_count = in.Get<int16_t>();
    object.outline_left = in.Get<Fixed>();
    object.outline_top = in.Get<Fixed>();
    object.outline_right = in.Get<Fixed>();
    object.outline_bottom = in.Get<Fixed>();
    object.fill_opacity = in.Get<uint16_t>();
    object.stroke_opacity = in.Get<uint16_t>();
    return true;
}

void write_shape_record(const shape& object, std::ostream& stream)
{
    const auto write = [&](const std::vector<uint8_t>& bytes) {
        stream.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    };
    write(write_shape_attributes(object));
    std::vector<uint8_t> points(size_t(object.point_count + 1) * point_size);
    if (object.points)
        std::copy_n(*object.points, std::min<int64_t>(GetHandleSize(object.points), int64_t(points.size())),
                    points.begin());
    reverse_words(points.data(), points.size());
    write(points);

    const std::string link = cut_text(object.link_url, longest_link);
    big_endian_writer out;
    out.Add(uint16_t(link.empty() ? 0 : link.size() + 1));
    if (!link.empty())
        add_text(out, link, (link.size() + 2) & ~size_t(1));
    write(out.bytes());
    for (const shape& child : list_members<shape>(object.children))
        write_shape_record(child, stream);
}

bool read_shape_record(std::istream& stream, shape& object)
{
    return read_record(stream, object, 0);
}
