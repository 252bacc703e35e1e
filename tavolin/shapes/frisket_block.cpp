#include "tavolin/shapes/frisket_block.h"

#include "tavolin/document/frisket.h"
#include "tavolin/shapes/frisket_curves.h"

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
constexpr size_t most_entries = 0xFFFF; // children or curves
constexpr int deepest_child = 100;

constexpr uint32_t flag_group = 1u << 28;
constexpr uint32_t flag_open = 1u << 29;
constexpr uint32_t flag_name = 1u << 30;

// Where the flags of a frisket stand in a record's.
struct FlagPlace {
    uint16_t flag;
    int bit;
};
constexpr FlagPlace flag_places[] = {
    {0x200, 21},
    {frisket_flag::hidden, 22},
    {frisket_flag::winding, 23},
    {frisket_flag::doomed, 24},
    {frisket_flag::active, 25},
    {frisket_flag::control_points, 26},
    {frisket_flag::bezier_closed, 27},
    {frisket_flag::inverted, 31},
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

bool holds_anything(const frisket& path)
{
    return path.group ? !list_is_empty(&path.children) : !path.points.empty() || !path.control_points.empty();
}

std::vector<const frisket*> worth_writing(const ListLink& list, uint16_t filter)
{
    std::vector<const frisket*> chosen;
    for (const frisket& path : list_members<frisket>(list))
        if ((filter == 0 || path.flags & filter) && holds_anything(path))
            chosen.push_back(&path);
    chosen.resize(std::min(chosen.size(), most_entries));
    return chosen;
}

// The polygon of a curve that has none yet.
std::vector<TNxPoint> polygon_of(const frisket& path)
{
    if (!(path.flags & frisket_flag::control_points) || path.control_points.empty())
        return path.points;
    frisket curve;
    curve.control_points = path.control_points;
    points_from_control_points(curve);
    return curve.points;
}

void add_record(std::vector<uint32_t>& block, const frisket& path, bool curves_only)
{
    const size_t record = block.size();
    const std::vector<const frisket*> children = worth_writing(path.children, 0);
    const bool has_curves = !path.control_points.empty() && path.control_points.size() <= most_entries;
    const bool has_points = !path.group && !(curves_only && has_curves);
    const std::vector<TNxPoint> points = has_points ? polygon_of(path) : std::vector<TNxPoint>();
    const std::string name = std::string(path.name).substr(0, longest_name);
    uint32_t flags = uint32_t(children.size()) & 0xFFFF;
    for (const FlagPlace& place : flag_places)
        flags |= path.flags & place.flag ? 1u << place.bit : 0;
    flags |= (path.group ? flag_group : 0) | (path.open ? flag_open : 0) | (name.empty() ? 0 : flag_name);

    block.push_back(uint32_t(points.size()));
    block.push_back(0);
    block.push_back(flags);
    block.resize(block.size() + children.size());
    block.push_back(uint32_t(path.group_level));
    block.push_back(path.opacity);
    block.push_back(uint32_t(path.feather_radius));
    block.push_back(has_curves ? uint32_t(path.control_points.size()) : 0);
    if (!name.empty())
        add_name(block, name);
    for (const FrisketControlPoint& point :
         std::span(path.control_points).first(has_curves ? path.control_points.size() : 0)) {
        block.push_back(point.flags);
        add_point(block, point.anchor);
        add_point(block, point.c1);
        add_point(block, point.c2);
    }
    block[record + 1] = uint32_t(block.size() * 4);
    for (const TNxPoint& point : points)
        add_point(block, point);
    size_t child_place = record + fixed_words;
    for (const frisket* child : children) {
        block[child_place++] = uint32_t(block.size() * 4);
        add_record(block, *child, curves_only);
    }
}

// --- Reading

class BlockReader
{
public:
    BlockReader(std::span<const uint32_t> block, bool select, const TNxStringUTF8& name)
        : m_block(block), m_select(select), m_name(name), m_words_left(block.size())
    {
    }

    OwnedFrisket Read(uint32_t place, int depth = 0)
    {
        const size_t record = place / 4;
        if (depth > deepest_child || place % 4 != 0 || !Take(record, fixed_words))
            return nullptr;
        OwnedFrisket path(new frisket);
        const uint32_t flags = m_block[record + 2];
        for (const FlagPlace& entry : flag_places)
            path->flags |= flags >> entry.bit & 1 ? entry.flag : 0;
        path->group = flags & flag_group;
        path->open = flags & flag_open;

        const size_t children = flags & 0xFFFF;
        const size_t points = m_block[record], point_place = m_block[record + 1] / 4;
        if (!Take(record + fixed_words, children) || !Take(point_place, points * 2))
            return nullptr;
        for (size_t i = 0; i < points; i++)
            path->points.push_back(PointAt(point_place + 2 * i));
        const size_t extension = record + fixed_words + children;
        if (point_place < extension + extended_words)
            path->name = m_name;
        else if (!ReadExtension(extension, flags & flag_name, *path))
            return nullptr;
        for (size_t i = 0; i < children; i++) {
            OwnedFrisket child = Read(m_block[record + fixed_words + i], depth + 1);
            if (!child)
                return nullptr;
            list_append(&path->children, child.release());
        }
        Finish(*path);
        return path;
    }

private:
    // All records together are no longer than the block, unless some hold each other or share their points.
    bool Take(size_t place, size_t words)
    {
        if (place > m_block.size() || words > m_block.size() - place || words > m_words_left)
            return false;
        m_words_left -= words;
        return true;
    }

    TNxPoint PointAt(size_t place) const { return {int32_t(m_block[place]), int32_t(m_block[place + 1])}; }

    bool ReadExtension(size_t place, bool has_name, frisket& path)
    {
        if (!Take(place, extended_words))
            return false;
        path.group_level = int16_t(m_block[place]);
        path.opacity = uint16_t(m_block[place + 1]);
        path.feather_radius = int32_t(m_block[place + 2]);
        const size_t curves = m_block[place + 3] & 0xFFFF;
        place += extended_words;
        if (has_name) {
            if (place >= m_block.size())
                return false;
            const size_t length = m_block[place] >> 24;
            const size_t words = (length + 4) / 4;
            if (!Take(place, words))
                return false;
            std::string name;
            for (size_t i = 1; i <= length; i++)
                name.push_back(char(m_block[place + i / 4] >> (24 - 8 * (i % 4))));
            path.name = TNxStringUTF8(name);
            place += words;
        }
        if (!Take(place, curves * curve_words))
            return false;
        for (size_t i = 0; i < curves; i++, place += curve_words)
            path.control_points.push_back({m_block[place], PointAt(place + 1), PointAt(place + 3), PointAt(place + 5)});
        return true;
    }

    void Finish(frisket& path) const
    {
        if (path.points.size() < 2 && !path.control_points.empty())
            points_from_control_points(path);
        if (m_select) {
            path.flags &= uint16_t(~(frisket_flag::doomed | frisket_flag::control_points));
            path.flags |= frisket_flag::active | frisket_flag::picked;
        }
        frisket_compute_bounds(path);
    }

    const std::span<const uint32_t> m_block;
    const bool m_select;
    const TNxStringUTF8 m_name; // for paths of old blocks, which have none
    size_t m_words_left;
};

} // namespace

std::vector<uint32_t> build_frisket_block(const ListLink& friskets, uint16_t filter, bool curves_only)
{
    const std::vector<const frisket*> chosen = worth_writing(friskets, filter);
    std::vector<uint32_t> block = {magic, uint32_t(chosen.size())};
    block.resize(header_words + chosen.size());
    for (size_t i = 0; i < chosen.size(); i++) {
        block[header_words + i] = uint32_t(block.size() * 4);
        add_record(block, *chosen[i], curves_only);
    }
    return block;
}

bool read_frisket_block(ListLink& friskets, std::span<const uint32_t> block, bool select, const TNxStringUTF8& name)
{
    if (block.size() < header_words || block[0] != magic || (block[1] & 0xFFFF) > block.size() - header_words)
        return false;
    std::vector<OwnedFrisket> read;
    BlockReader reader(block, select, name);
    for (size_t i = 0; i < (block[1] & 0xFFFF); i++) {
        read.push_back(reader.Read(block[header_words + i]));
        if (!read.back())
            return false;
    }
    for (OwnedFrisket& path : read)
        list_append(&friskets, path.release());
    return true;
}
