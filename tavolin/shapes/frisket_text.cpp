#include "tavolin/shapes/frisket_text.h"

#include "tavolin/scripts/script_text.h"

#include <algorithm>
#include <cstdio>

namespace
{

constexpr int deepest_child = 100;
constexpr int32_t most_points = 10'000'000, most_children = 0x7FFF;
constexpr uint16_t opaque = 0xFFFF;

template <class... Values>
void print(const char* format, Values... values)
{
    char line[256];
    const int length = std::snprintf(line, sizeof line, format, values...);
    script_print_line({line, size_t(std::min(length, int(sizeof line) - 1))});
}

double pixels(Fixed value)
{
    return value / 65536.0;
}

// In the order in which they stand in a line.
struct FlagWord {
    const char* word;
    bool (*read)(const frisket& path);
    void (*set)(frisket& path);
};
template <uint16_t flag>
constexpr FlagWord word_of(const char* word)
{
    return {word, [](const frisket& path) { return (path.flags & flag) != 0; },
            [](frisket& path) { path.flags |= flag; }};
}
constexpr FlagWord flag_words[] = {
    word_of<frisket_flag::inverted>("inverted"),
    {"open", [](const frisket& path) { return path.open; }, [](frisket& path) { path.open = true; }},
    {"group", [](const frisket& path) { return path.group; }, [](frisket& path) { path.group = true; }},
    word_of<frisket_flag::bezier_closed>("bezier_closed"),
    word_of<frisket_flag::control_points>("control_points"),
    word_of<frisket_flag::winding>("winding"),
};

// Curves are kept as such; readers draw their polygon anew.
bool has_polygon_only(const frisket& path)
{
    return !path.group && !path.points.empty() && path.control_points.empty();
}

std::string header_line(const frisket& path)
{
    const bool has_points = has_polygon_only(path);
    const size_t count = has_points ? path.points.size() : path.control_points.size();
    std::string line = std::string("frisket ") + (has_points ? "points " : "cpoints ") + std::to_string(count) +
                       " holes " + std::to_string(list_count(&path.children));
    if (path.group_level)
        line += " grouplevel " + std::to_string(path.group_level);
    if (path.opacity != opaque)
        line += " opacity " + std::to_string(path.opacity);
    if (path.feather_radius)
        line += " feather_radius " + std::to_string(path.feather_radius);
    if (const std::string name(path.name); !name.empty())
        line += " name " + script_quoted(name);
    for (const FlagWord& flag : flag_words)
        if (flag.read(path))
            line += std::string(" ") + flag.word;
    return line;
}

struct Header {
    bool has_points = false;
    int32_t count = 0;
    int16_t children = 0;
};

// An optional word with its number.
bool read_optional(ScriptTextCursor& text, const char* word, int32_t most, int32_t& value)
{
    return !text.MatchKeyword(word) || text.ReadLong("", value, 0, most);
}

bool read_header(ScriptTextCursor& text, frisket& path, Header& header)
{
    header.has_points = text.MatchKeyword("points");
    if (!header.has_points && !text.ExpectKeyword("cpoints"))
        return false;
    int32_t group_level = 0, opacity = opaque, feather = 0;
    if (!text.ReadLong("", header.count, 0, most_points) ||
        !text.ReadShort("holes", header.children, 0, int16_t(most_children)) ||
        !read_optional(text, "grouplevel", 100, group_level) || !read_optional(text, "opacity", 65536, opacity) ||
        !read_optional(text, "feather_radius", INT32_MAX, feather))
        return false;
    std::string name;
    if (text.MatchKeyword("name") && !text.ReadName(name))
        return false;
    path.group_level = int16_t(group_level);
    path.opacity = uint16_t(std::min<int32_t>(opacity, opaque));
    path.feather_radius = feather;
    path.name = name.c_str();
    for (const FlagWord& flag : flag_words)
        if (text.MatchKeyword(flag.word))
            flag.set(path);
    return text.ExpectEnd();
}

bool read_point(ScriptTextCursor& text, const char* x, const char* y, TNxPoint& point)
{
    return text.ReadFixed(x, point.x) && text.ReadFixed(y, point.y);
}

bool read_points(ScriptTextCursor& text, frisket& path, const Header& header)
{
    if (!text.NextLineExpecting("frisket_start_points") || !text.ExpectEnd())
        return false;
    for (int32_t i = 0; i < header.count; ++i) {
        if (!text.NextLineExpecting(header.has_points ? "fpnt" : "cpt"))
            return false;
        if (header.has_points) {
            TNxPoint point;
            if (!read_point(text, "x", "y", point) || !text.ExpectEnd())
                return false;
            path.points.push_back(point);
            continue;
        }
        FrisketControlPoint point;
        int32_t flags = 0;
        if (!text.ReadLong("fl", flags) || !read_point(text, "x", "y", point.anchor) ||
            !read_point(text, "c1x", "c1y", point.c1) || !read_point(text, "c2x", "c2y", point.c2) || !text.ExpectEnd())
            return false;
        point.flags = uint32_t(flags);
        path.control_points.push_back(point);
    }
    return text.NextLineExpecting("frisket_end_points");
}

OwnedFrisket read_frisket(ScriptTextCursor& text, int depth)
{
    OwnedFrisket path(new frisket);
    Header header;
    if (depth > deepest_child || !read_header(text, *path, header) || !read_points(text, *path, header))
        return nullptr;
    int32_t number = 0;
    for (int i = 0; i < header.children; ++i) {
        if (!text.NextLineExpecting("frisket_hole") || !text.ReadLong("", number) || !text.ExpectEnd() ||
            !text.NextLineExpecting("frisket"))
            return nullptr;
        OwnedFrisket child = read_frisket(text, depth + 1);
        if (!child || !text.NextLineExpecting("frisket_end_hole") || !text.ReadLong("", number))
            return nullptr;
        list_append(&path->children, child.release());
    }
    if (!text.NextLineExpecting("end_frisket"))
        return nullptr;
    frisket_compute_bounds(*path);
    return path;
}

} // namespace

void write_frisket_text(const frisket& path)
{
    script_print_line(header_line(path));
    script_print_line("frisket_start_points");
    if (has_polygon_only(path))
        for (const TNxPoint& point : path.points)
            print("  fpnt x %7.2f y %7.2f", pixels(point.x), pixels(point.y));
    else
        for (const FrisketControlPoint& point : path.control_points)
            print("cpt fl %ld x %8.3f y %8.3f c1x %8.3f c1y %8.3f c2x %8.3f c2y %8.3f", long(point.flags),
                  pixels(point.anchor.x), pixels(point.anchor.y), pixels(point.c1.x), pixels(point.c1.y),
                  pixels(point.c2.x), pixels(point.c2.y));
    script_print_line("frisket_end_points");
    int number = 0;
    for (const frisket& child : list_members<frisket>(path.children)) {
        print("frisket_hole %d", number);
        write_frisket_text(child);
        print("frisket_end_hole %d", number++);
    }
    script_print_line("end_frisket");
}

OwnedFrisket read_frisket_text(ScriptTextCursor& text)
{
    return read_frisket(text, 0);
}
