#include "tavolin/shapes/frisket_block.h"

#include "tavolin/shapes/frisket.h"

#include <algorithm>
#include <memory>
#include <string>

// A header with the places of the top-level records, then the records. Places count bytes from the start of the block.

namespace
{

constexpr uint32_t magic = uint32_t('Q') << 24 | uint32_t('W') << 16 | uint32_t('K') << 8 | 'T';
constexpr size_t header_words = 2;
constexpr size_t fixed_words = 3;    // points, their place, flags
constexpr size_t extended_words = 4; // group level, opacity, feather, curves; old blocks have none of these
constexpr size_t curve_words = 7;
constexpr size_t longest_name = 255;
constexpr int deepest_child = 100;
constexpr uint32_t leaving_segment = 0xF0000; // of a control point's flags

constexpr uint32_t flag_group = 1u << 28;
constexpr uint32_t flag_open = 1u << 29;
constexpr uint32_t flag_name = 1u << 30;

// Where the flags of a frisket stand in a record's.
struct flag_place {
    uint16_t flag;
    int bit;
};
constexpr flag_place flag_places[] = {
    {0x200, 21},
    {frisket_flag::hidden, 22},
    {frisket_flag::winding, 23},
    {frisket_flag::doomed, 24},
    {frisket_flag::active, 25},
    {frisket_flag::control_points, 26},
    {frisket_flag::bezier_closed, 27},
    {frisket_flag::inverted, 31},
};

struct dispose_frisket {
    void operator()(frisket* path) const { frisket_dispose(path); }
};

// --- Writing

void add_point(std::vector<uint32_t>& block, const TNxPoint& point)
{
    block.push_back(uint32_t(point.x));
    block.push_back(uint32_t(point.y));
}

void add_name(std::vector<uint32_t>& block, std::string name)
{
    name.insert(name.begin(), char(name.size()));
    name.resize((name.size() + 3) & ~size_t(3));
    for (size_t i = 0; i < name.size(); i += 4)
        block.push_back(uint32_t(uint8_t(name[i])) << 24 | uint32_t(uint8_t(name[i + 1])) << 16 |
                        uint32_t(uint8_t(name[i + 2])) << 8 | uint8_t(name[i + 3]));
}

void add_record(std::vector<uint32_t>& block, const frisket& path)
{
    const size_t record = block.size();
    const int children = list_count(&path.children);
    const std::string name = std::string(path.name).substr(0, longest_name);
    uint32_t flags = uint32_t(children) & 0xFFFF;
    for (const flag_place& place : flag_places)
        flags |= path.flags & place.flag ? 1u << place.bit : 0;
    flags |= (path.group ? flag_group : 0) | (path.open ? flag_open : 0) | (name.empty() ? 0 : flag_name);

    block.push_back(path.group ? 0 : uint32_t(path.points.size()));
    block.push_back(0);
    block.push_back(flags);
    block.resize(block.size() + size_t(children));
    block.push_back(uint32_t(path.group_level));
    block.push_back(path.opacity);
    block.push_back(uint32_t(path.feather_radius));
    block.push_back(uint32_t(path.control_points.size()));
    if (!name.empty())
        add_name(block, name);
    for (const frisket_control_point& point : path.control_points) {
        block.push_back(point.flags);
        add_point(block, point.anchor);
        add_point(block, point.c1);
        add_point(block, point.c2);
    }
    block[record + 1] = uint32_t(block.size() * 4);
    if (!path.group)
        for (const TNxPoint& point : path.points)
            add_point(block, point);
    size_t child_place = record + fixed_words;
    for (const frisket& child : list_members<frisket>(path.children)) {
        block[child_place++] = uint32_t(block.size() * 4);
        add_record(block, child);
    }
}

// --- Reading

class block_reader
{
public:
    explicit block_reader(std::span<const uint32_t> block) : block_(block), records_left_(block.size() / fixed_words) {}

    frisket* Read(uint32_t place, bool select, int depth = 0)
    {
        const size_t record = place / 4;
        if (depth > deepest_child || place % 4 != 0 || !Fits(record, fixed_words) || records_left_-- == 0)
            return nullptr;
        std::unique_ptr<frisket, dispose_frisket> path(new frisket);
        const uint32_t points = block_[record], flags = block_[record + 2];
        const size_t point_place = block_[record + 1] / 4;
        const size_t children = flags & 0xFFFF;
        for (const flag_place& entry : flag_places)
            path->flags |= flags >> entry.bit & 1 ? entry.flag : 0;
        path->group = flags & flag_group;
        path->open = flags & flag_open;
        if (!Fits(record + fixed_words, children) || !Fits(point_place, size_t(points) * 2))
            return nullptr;
        for (size_t i = 0; i < points; i++)
            path->points.push_back(PointAt(point_place + 2 * i));
        const size_t extension = record + fixed_words + children;
        if (point_place >= extension + extended_words && !ReadExtension(extension, flags & flag_name, *path))
            return nullptr;
        if (path->points.size() < 2 && !path->control_points.empty())
            DrawCurves(*path);
        for (size_t i = 0; i < children; i++) {
            frisket* child = Read(block_[record + fixed_words + i], select, depth + 1);
            if (!child)
                return nullptr;
            list_append(&path->children, child);
        }
        if (select) {
            path->flags &= uint16_t(~(frisket_flag::doomed | frisket_flag::control_points));
            path->flags |= frisket_flag::active | frisket_flag::picked;
        }
        FindBounds(*path);
        return path.release();
    }

private:
    bool Fits(size_t place, size_t words) const { return place <= block_.size() && words <= block_.size() - place; }

    TNxPoint PointAt(size_t place) const { return {int32_t(block_[place]), int32_t(block_[place + 1])}; }

    bool ReadExtension(size_t place, bool has_name, frisket& path) const
    {
        path.group_level = int16_t(block_[place]);
        path.opacity = uint16_t(block_[place + 1]);
        path.feather_radius = int32_t(block_[place + 2]);
        const size_t curves = block_[place + 3] & 0xFFFF;
        place += extended_words;
        if (has_name) {
            if (!Fits(place, 1))
                return false;
            const size_t length = block_[place] >> 24;
            const size_t words = (length + 4) / 4;
            if (!Fits(place, words))
                return false;
            std::string name;
            for (size_t i = 1; i <= length; i++)
                name.push_back(char(block_[place + i / 4] >> (24 - 8 * (i % 4))));
            path.name = TNxStringUTF8(name);
            place += words;
        }
        if (!Fits(place, curves * curve_words))
            return false;
        for (size_t i = 0; i < curves; i++, place += curve_words)
            path.control_points.push_back({block_[place], PointAt(place + 1), PointAt(place + 3), PointAt(place + 5)});
        return true;
    }

    static void FindBounds(frisket& path)
    {
        if (path.points.empty())
            return;
        const auto [left, right] = std::ranges::minmax(path.points, {}, &TNxPoint::x);
        const auto [top, bottom] = std::ranges::minmax(path.points, {}, &TNxPoint::y);
        path.bounds = {left.x, top.y, right.x, bottom.y};
    }

    // Blocks may come with curves alone.
    static void DrawCurves(frisket& path)
    {
        constexpr int steps = 16;
        const auto& curves = path.control_points;
        path.points = {curves.front().anchor};
        for (size_t i = 0; i < curves.size(); i++) {
            const frisket_control_point& from = curves[i];
            const TNxPoint to = curves[(i + 1) % curves.size()].anchor;
            if (!(from.flags & leaving_segment))
                continue;
            for (int step = 1; step <= steps; step++) {
                const double t = double(step) / steps, u = 1 - t;
                const auto at = [&](int32_t a, int32_t b, int32_t c, int32_t d) {
                    return int32_t(u * u * u * a + 3 * u * u * t * b + 3 * u * t * t * c + t * t * t * d);
                };
                path.points.push_back(
                    {at(from.anchor.x, from.c1.x, from.c2.x, to.x), at(from.anchor.y, from.c1.y, from.c2.y, to.y)});
            }
        }
    }

    std::span<const uint32_t> block_;
    size_t records_left_; // more than fit into the block only come from records that hold each other
};

} // namespace

std::vector<uint32_t> build_frisket_block(const ListLink& friskets, uint16_t filter)
{
    std::vector<const frisket*> chosen;
    for (const frisket& path : list_members<frisket>(friskets))
        if (filter == 0 || path.flags & filter)
            chosen.push_back(&path);
    std::vector<uint32_t> block = {magic, uint32_t(chosen.size())};
    block.resize(header_words + chosen.size());
    for (size_t i = 0; i < chosen.size(); i++) {
        block[header_words + i] = uint32_t(block.size() * 4);
        add_record(block, *chosen[i]);
    }
    return block;
}

bool read_frisket_block(ListLink& friskets, std::span<const uint32_t> block, bool select)
{
    if (block.size() < header_words || block[0] != magic || (block[1] & 0xFFFF) > block.size() - header_words)
        return false;
    std::vector<std::unique_ptr<frisket, dispose_frisket>> read;
    block_reader reader(block);
    for (size_t i = 0; i < (block[1] & 0xFFFF); i++) {
        read.emplace_back(reader.Read(block[header_words + i], select));
        if (!read.back())
            return false;
    }
    for (auto& path : read)
        list_append(&friskets, path.release());
    return true;
}
