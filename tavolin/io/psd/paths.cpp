#include "tavolin/io/psd/paths.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/document/frisket.h"
#include "tavolin/io/psd/channel_data.h"
#include "tavolin/shapes/frisket_curves.h"

#include <algorithm>

namespace
{

constexpr size_t record_size = 26;
constexpr double whole_side = 0x1000000; // of the picture, in the file's coordinates
constexpr uint32_t curve_flags = 0x10000, corner_flag = 0x100000;
constexpr uint32_t longest_name = 63;

enum Selector : uint16_t {
    closed_outline = 0,
    closed_knot = 1,
    closed_corner = 2,
    open_outline = 3,
    open_knot = 4,
    open_corner = 5,
    first_other = 6 // how to fill, and the like
};

// --- Reading

class PathReader
{
public:
    PathReader(const PsdPath& path, int height, int width, ListLink& friskets)
        : m_records(path.records),
          m_rest(path.records.size() / record_size),
          m_name(path.name),
          m_height(height),
          m_width(width),
          m_friskets(friskets)
    {
        m_name.SetLength(longest_name);
    }

    void Read()
    {
        while (m_rest > 0) {
            const auto kind = m_records.Get<uint16_t>();
            const auto knots = m_records.Get<uint16_t>();
            SkipRest(4);
            m_rest--;
            if (kind == closed_outline || kind == open_outline)
                ReadOutline(kind, knots);
            else if (kind < first_other)
                throw PsdProblem();
        }
    }

private:
    void SkipRest(size_t read)
    {
        for (; read < record_size; read++)
            m_records.Get<uint8_t>();
    }

    TNxPoint ReadPoint()
    {
        const auto fixed = [](int32_t part, int side) { return to_fixed(part / whole_side * side); };
        const auto v = m_records.Get<int32_t>(), h = m_records.Get<int32_t>();
        return {fixed(h, m_width), fixed(v, m_height)};
    }

    void ReadOutline(uint16_t kind, size_t knots)
    {
        if (knots > m_rest)
            throw PsdProblem();
        OwnedFrisket made(new frisket);
        made->name = m_name;
        made->flags = kind == closed_outline ? frisket_flag::bezier_closed : 0;
        made->control_points.resize(knots);
        for (size_t i = 0; i < knots; i++, m_rest--) {
            const auto knot = m_records.Get<uint16_t>();
            if (knot == closed_outline || knot == open_outline)
                throw PsdProblem();
            FrisketControlPoint& point = made->control_points[i];
            const bool is_corner = knot == closed_corner || (knot == open_corner && i + 1 < knots);
            point.flags = is_corner ? curve_flags | corner_flag : curve_flags;
            made->control_points[(i + knots - 1) % knots].c2 = ReadPoint();
            point.anchor = ReadPoint();
            point.c1 = ReadPoint();
        }
        if (knots > 0)
            Add(std::move(made));
    }

    void Add(OwnedFrisket made)
    {
        points_from_control_points(*made);
        made->flags |= frisket_flag::picked;
        frisket_compute_bounds(*made);
        frisket_set_winding(*made, false);
        if (made->flags & frisket_flag::bezier_closed)
            FindHoles(*made);
        list_append(&m_friskets, made.release());
    }

    // Of an outline that is not in the list yet.
    void FindHoles(frisket& added)
    {
        const auto cut_out = [](frisket& hole) {
            hole.flags |= frisket_flag::inverted;
            frisket_set_winding(hole, false);
        };
        for (ListLink* link = m_friskets.prev; link != &m_friskets; link = link->prev)
            if (frisket_begins_in(added, *static_cast<frisket*>(link)))
                return cut_out(added);
        for (frisket& earlier : list_members<frisket>(m_friskets))
            if (frisket_begins_in(earlier, added))
                cut_out(earlier);
    }

    BigEndianReader m_records;
    size_t m_rest;
    TNxStringUTF8 m_name;
    const int m_height, m_width;
    ListLink& m_friskets;
};

// --- Writing

class PathWriter
{
public:
    PathWriter(int height, int width) : m_height(height), m_width(width) {}

    void AddOutline(const frisket& path)
    {
        const auto& curves = path.control_points;
        const bool is_closed = curves.empty() || path.flags & frisket_flag::bezier_closed;
        const size_t knots = std::min<size_t>(curves.empty() ? path.points.size() : curves.size(), UINT16_MAX);
        m_out.Add(uint16_t(is_closed ? closed_outline : open_outline));
        m_out.Add(uint16_t(knots));
        for (size_t i = 4; i < record_size; i++)
            m_out.Add(uint8_t(0));
        for (size_t i = 0; i < knots; i++) {
            if (curves.empty()) {
                AddKnot(closed_corner, path.points[i], path.points[i], path.points[i]);
                continue;
            }
            const FrisketControlPoint& point = curves[i];
            const bool is_corner = point.flags & corner_flag;
            AddKnot(is_closed   ? is_corner ? closed_corner : closed_knot
                    : is_corner ? open_corner
                                : open_knot,
                    curves[(i + curves.size() - 1) % curves.size()].c2, point.anchor, point.c1);
        }
        for (const frisket& hole : list_members<const frisket>(path.children))
            AddOutline(hole);
    }

    const std::vector<uint8_t>& records() const { return m_out.bytes(); }

private:
    void AddKnot(Selector kind, TNxPoint before, TNxPoint anchor, TNxPoint after)
    {
        m_out.Add(uint16_t(kind));
        for (const TNxPoint point : {before, anchor, after}) {
            AddPart(point.y, m_height);
            AddPart(point.x, m_width);
        }
    }

    void AddPart(Fixed place, int side)
    {
        m_out.Add(int32_t(std::clamp(place / 65536.0 / side * whole_side, -2147483648.0, 2147483647.0)));
    }

    BigEndianWriter m_out;
    const int m_height, m_width;
};

} // namespace

void read_psd_path(const PsdPath& path, int height, int width, ListLink& friskets)
{
    PathReader(path, height, width, friskets).Read();
}

std::vector<PsdPath> make_psd_paths(const ListLink& friskets, int height, int width)
{
    std::vector<PsdPath> paths;
    for (const frisket& path : list_members<const frisket>(friskets)) {
        if (path.group) {
            std::ranges::move(make_psd_paths(path.children, height, width), std::back_inserter(paths));
            continue;
        }
        PathWriter writer(height, width);
        writer.AddOutline(path);
        paths.push_back({path.name, writer.records()});
    }
    return paths;
}

std::vector<uint8_t> psd_selection_mark(std::span<const PsdPath> paths)
{
    uint32_t checksum = 0;
    for (const PsdPath& path : paths)
        add_to_checksum(checksum, path.records);
    BigEndianWriter out;
    out.Add(uint32_t('TvSe'));
    out.Add(checksum);
    return out.bytes();
}
