#include "tavolin/text/baseline_curve.h"

#include "tavolin/base/toolbox/record_fields.h"

#include <algorithm>
#include <numbers>

namespace
{

constexpr double full_turn = 2 * std::numbers::pi;
constexpr double flatness = 0.5;
constexpr int deepest_piece = 12;
constexpr double farthest = 1e6; // coordinates of stored curves

PlanePoint direction_of(PlanePoint vector, PlanePoint otherwise)
{
    const double length = vector.Length();
    return length < 1e-15 ? otherwise : vector * (1 / length);
}

// Both ends of a control point's arm, and where the arm across an anchor goes on.
PlanePoint opposite_control(PlanePoint anchor, PlanePoint moved, PlanePoint other, bool mirrored)
{
    const PlanePoint arm = anchor - moved;
    if (mirrored || arm.Length() <= 1e-10)
        return mirrored ? anchor + arm : other;
    return anchor + arm * ((other - anchor).Length() / arm.Length());
}

// Divides a piece at a parameter: it keeps the rest.
CurveNode cut_off_start(PlanePoint start, CurveNode& piece, double u)
{
    const auto part = [u](PlanePoint a, PlanePoint b) { return a * (1 - u) + b * u; };
    const PlanePoint first = part(start, piece.c1), inner = part(piece.c1, piece.c2), last = part(piece.c2, piece.end);
    CurveNode before;
    before.c1 = first;
    before.c2 = part(first, inner);
    before.kind = CurveNodeKind::Smooth;
    piece.c1 = part(inner, last);
    piece.c2 = last;
    before.end = part(before.c2, piece.c1);
    return before;
}

double length_up_to(PlanePoint start, const CurveNode& piece, double u)
{
    constexpr int chords = 64;
    double length = 0;
    PlanePoint before = start;
    for (int i = 1; i <= chords; ++i) {
        CurveNode rest = piece;
        const PlanePoint here = cut_off_start(start, rest, u * i / chords).end;
        length += (here - before).Length();
        before = here;
    }
    return length;
}

// Where a part of a piece's length ends: parameters run faster where its control points are far.
double parameter_at(PlanePoint start, const CurveNode& piece, double part_of_length)
{
    const double wanted = part_of_length * length_up_to(start, piece, 1);
    double least = 0, most = 1;
    for (int i = 0; i < 20; ++i) {
        const double middle = (least + most) / 2;
        (length_up_to(start, piece, middle) < wanted ? least : most) = middle;
    }
    return (least + most) / 2;
}

} // namespace

// Along the curve a place may lie before its start or behind its end, where it goes on straight.
PlanePoint DTCurveTransformation::CurvePointAt(PlanePoint point, PlanePoint reference) const
{
    if (!IsCurved())
        return point + m_origin;
    const bool turning = m_mode == CurveMode::Turning;
    const PlanePoint on_line = turning ? reference : point;
    const double along = m_lengths.back() * m_centering + on_line.x;

    const size_t last = m_vertices.size() - 1;
    size_t from = along >= m_lengths.back() ? last : 0, to = from;
    double weight = 0; // of `to`
    if (along >= 0 && along < m_lengths.back()) {
        const auto behind = std::ranges::upper_bound(m_lengths, along);
        from = behind == m_lengths.begin() ? 0 : size_t(behind - m_lengths.begin()) - 1;
        to = from + 1;
        const double length = m_lengths[to] - m_lengths[from];
        weight = length > 0 ? (along - m_lengths[from]) / length : 0;
    }
    const auto seen_from = [&](size_t vertex) {
        return m_vertices[vertex] + m_tangents[vertex] * (along - m_lengths[vertex]);
    };
    const PlanePoint place = seen_from(from) * (1 - weight) + seen_from(to) * weight;
    const PlanePoint tangent = m_tangents[from] * (1 - weight) + m_tangents[to] * weight;
    if (!turning)
        return place + m_across * on_line.y;
    const PlanePoint down = {-tangent.y, tangent.x};
    const PlanePoint offset = point - reference;
    return place + down * (on_line.y + offset.y) + tangent * offset.x;
}

void DTCurveTransformation::SetGlyphOrientationAngle(double degrees)
{
    const double angle = degrees / 360 * full_turn;
    m_across = {std::sin(angle), std::cos(angle)};
}

void DTCurveTransformation::SetCurveDefault()
{
    m_origin = {};
    m_angle = 0;
    m_nodes = {{{70, -70}, {130, -70}, {200, 0}}};
    m_selected = -1;
    RebuildPolyline();
}

void DTCurveTransformation::TranslateCurve(PlanePoint by)
{
    m_origin = m_origin + by;
    for (CurveNode& node : m_nodes) {
        node.c1 = node.c1 + by;
        node.c2 = node.c2 + by;
        node.end = node.end + by;
    }
    for (PlanePoint& vertex : m_vertices)
        vertex = vertex + by;
}

void DTCurveTransformation::ScaleCurve(double x, double y)
{
    const auto scaled = [&](PlanePoint point) {
        const PlanePoint arm = point - m_origin;
        return m_origin + PlanePoint{arm.x * x, arm.y * y};
    };
    for (CurveNode& node : m_nodes) {
        node.c1 = scaled(node.c1);
        node.c2 = scaled(node.c2);
        node.end = scaled(node.end);
    }
    RebuildPolyline();
}

bool DTCurveTransformation::RotateCurve(double radians)
{
    if (radians == 0 || !std::isfinite(radians))
        return false;
    m_angle = std::fmod(m_angle + radians, full_turn);
    if (m_angle < 0)
        m_angle += full_turn;
    const auto turned = [&](PlanePoint point) { return m_origin + (point - m_origin).Turned(radians); };
    for (CurveNode& node : m_nodes) {
        node.c1 = turned(node.c1);
        node.c2 = turned(node.c2);
        node.end = turned(node.end);
    }
    RebuildPolyline();
    return true;
}

std::vector<PlanePoint> DTCurveTransformation::SelectedControls() const
{
    std::vector<PlanePoint> controls;
    for (const bool leaving : {false, true})
        if (const auto point = HandlePoint(ControlKey(leaving)))
            controls.push_back(*point);
    return controls;
}

std::optional<PlanePoint> DTCurveTransformation::HandlePoint(int key) const
{
    const int count = int(m_nodes.size());
    if (key < 0)
        return std::nullopt;
    if (key <= count)
        return StartOf(size_t(key));
    if (key == ControlKey(false) && m_selected > 0)
        return m_nodes[size_t(m_selected) - 1].c2;
    if (key == ControlKey(true) && m_selected >= 0 && m_selected < count)
        return m_nodes[size_t(m_selected)].c1;
    return std::nullopt;
}

// Those of control points lie above the others.
int DTCurveTransformation::FindHandleAt(PlanePoint point, double tolerance) const
{
    const double reach = std::max(tolerance, 1.0);
    for (int key = ControlKey(true); key >= 0; --key)
        if (const auto handle = HandlePoint(key))
            if (std::abs(handle->x - point.x) <= reach && std::abs(handle->y - point.y) <= reach)
                return key;
    return -1;
}

void DTCurveTransformation::MoveHandleTo(int key, PlanePoint point, HandleMove how)
{
    if (!HandlePoint(key))
        return;
    if (key <= int(m_nodes.size()))
        MoveAnchor(key, point);
    else
        MoveControl(key == ControlKey(true), point, how);
    RebuildPolyline();
}

// Its control points go with it.
void DTCurveTransformation::MoveAnchor(int key, PlanePoint to)
{
    const PlanePoint by = to - StartOf(size_t(key));
    if (key > 0) {
        CurveNode& arriving = m_nodes[size_t(key) - 1];
        arriving.end = to;
        arriving.c2 = arriving.c2 + by;
    } else
        m_origin = to;
    if (size_t(key) < m_nodes.size()) {
        CurveNode& leaving = m_nodes[size_t(key)];
        leaving.c1 = leaving.c1 + by;
    }
}

void DTCurveTransformation::MoveControl(bool leaving, PlanePoint to, HandleMove how)
{
    const size_t anchor = size_t(m_selected);
    if (anchor == 0 || anchor == m_nodes.size()) {
        (leaving ? m_nodes[anchor].c1 : m_nodes[anchor - 1].c2) = to;
        return;
    }
    CurveNode& before = m_nodes[anchor - 1];
    PlanePoint& moved = leaving ? m_nodes[anchor].c1 : before.c2;
    PlanePoint& other = leaving ? before.c2 : m_nodes[anchor].c1;
    if (how.toggles)
        before.kind = before.kind == CurveNodeKind::Smooth ? CurveNodeKind::Corner : CurveNodeKind::Smooth;
    moved = to;
    if (before.kind == CurveNodeKind::Smooth)
        other = opposite_control(before.end, to, other, how.mirrored);
}

int DTCurveTransformation::InsertCurvePoint(PlanePoint point, double tolerance)
{
    if (FindHandleAt(point, tolerance) >= 0 || m_nodes.size() >= most_nodes)
        return -1;
    double nearest = 4;
    size_t hit = m_vertices.size();
    double hit_length = 0;
    for (size_t i = 0; i + 1 < m_vertices.size(); ++i) {
        const PlanePoint line = direction_of(m_vertices[i + 1] - m_vertices[i], m_tangents[i]);
        const PlanePoint offset = point - m_vertices[i];
        const double length = m_lengths[i + 1] - m_lengths[i], along = dot(offset, line);
        const bool is_beyond = (i == 0 && along < 0) || (i + 2 == m_vertices.size() && along > length);
        const double foot = std::clamp(along, 0.0, length), distance = (offset - line * foot).Length();
        if (!is_beyond && distance < nearest) {
            nearest = distance;
            hit = i;
            hit_length = m_lengths[i] + foot;
        }
    }

    if (hit == m_vertices.size()) { // nothing near: on to the point
        CurveNode added;
        added.end = point;
        added.kind = CurveNodeKind::Smooth;
        if (m_nodes.empty()) {
            added.c1 = m_origin + (point - m_origin) * (1.0 / 3);
            added.c2 = m_origin + (point - m_origin) * (2.0 / 3);
        } else {
            added.c1 = m_nodes.back().end * 2 - m_nodes.back().c2;
            added.c2 = middle_of(added.c1, point);
        }
        m_nodes.push_back(added);
        RebuildPolyline();
        return int(m_nodes.size());
    }

    const auto piece = std::ranges::upper_bound(m_nodes, hit, {}, &CurveNode::last_vertex);
    const size_t index = size_t(piece - m_nodes.begin());
    const double begin = m_lengths[index == 0 ? 0 : m_nodes[index - 1].last_vertex];
    const double length = m_lengths[piece->last_vertex] - begin;
    const double u = parameter_at(StartOf(index), *piece, length > 0 ? (hit_length - begin) / length : 0.5);
    m_nodes.insert(piece, cut_off_start(StartOf(index), *piece, u));
    RebuildPolyline();
    return int(index) + 1;
}

bool DTCurveTransformation::DeleteCurvePoint(int key)
{
    const int count = int(m_nodes.size());
    if (count == 0 || key < 0 || key > count)
        return false;
    m_selected = -1;
    if (key == 0) {
        m_origin = m_nodes.front().end;
        m_nodes.erase(m_nodes.begin());
    } else if (key < count) {
        m_nodes[size_t(key)].c1 = m_nodes[size_t(key) - 1].c1;
        m_nodes.erase(m_nodes.begin() + key - 1);
    } else {
        m_nodes.pop_back();
        if (!m_nodes.empty())
            m_nodes.back().kind = CurveNodeKind::Smooth;
    }
    RebuildPolyline();
    return true;
}

void DTCurveTransformation::WriteCurveRecord(BigEndianWriter& record) const
{
    record.Add(uint32_t(m_nodes.size()));
    record.Add(float(m_angle));
    record.Add(m_centering);
    for (const CurveNode& node : m_nodes) {
        for (const PlanePoint point : {node.c1, node.c2, node.end}) {
            const PlanePoint stored = (point - m_origin).Turned(-m_angle);
            record.Add(float(stored.x));
            record.Add(float(stored.y));
        }
        record.Add(int32_t(node.kind));
    }
}

bool DTCurveTransformation::ReadCurveRecord(BigEndianReader& record)
{
    const uint32_t count = record.Get<uint32_t>();
    const float angle = record.GetFloat(), centering = record.GetFloat();
    bool usable = count <= most_nodes && std::isfinite(angle) && std::isfinite(centering);
    const auto read_point = [&] {
        const float x = record.GetFloat(), y = record.GetFloat();
        usable &= std::abs(x) <= farthest && std::abs(y) <= farthest; // not true of what is no number
        return PlanePoint{x, y};
    };
    std::vector<CurveNode> nodes;
    for (uint32_t i = 0; usable && i < count; ++i) {
        CurveNode& node = nodes.emplace_back();
        node.c1 = read_point();
        node.c2 = read_point();
        node.end = read_point();
        node.kind = CurveNodeKind(record.Get<int32_t>());
        usable &= !record.ended_early();
    }
    if (!usable || record.ended_early())
        return false;

    const PlanePoint place = m_origin;
    m_nodes = std::move(nodes);
    m_centering = centering;
    m_selected = -1;
    m_origin = {};
    m_angle = 0;
    RebuildPolyline();
    RotateCurve(angle);
    TranslateCurve(place);
    return true;
}

void DTCurveTransformation::RebuildPolyline()
{
    m_vertices = {m_origin};
    m_tangents = {{1, 0}};
    m_lengths = {first_length};
    for (size_t i = 0; i < m_nodes.size(); ++i) {
        CurveNode& node = m_nodes[i];
        SubdivideBezier(StartOf(i), node.c1, node.c2, node.end, 0);
        node.last_vertex = m_vertices.size() - 1;
    }
    // Where lines meet, letters stand halfway between both.
    for (size_t i = 1; i + 1 < m_vertices.size(); ++i)
        m_tangents[i] = direction_of(m_vertices[i + 1] - m_vertices[i - 1], {1, 0});
}

void DTCurveTransformation::SubdivideBezier(PlanePoint start, PlanePoint c1, PlanePoint c2, PlanePoint end, int depth)
{
    const PlanePoint chord = end - start;
    const double length = chord.Length();
    const bool flat =
        std::abs(cross(c1 - start, chord)) < length * flatness && std::abs(cross(end - c2, chord)) < length * flatness;
    const bool tiny = length < flatness && (c1 - start).Length() < flatness && (end - c2).Length() < flatness;
    if (flat || tiny || depth == deepest_piece) {
        AddVertex(end);
        return;
    }
    const PlanePoint inner = middle_of(c1, c2);
    const PlanePoint l1 = middle_of(start, c1), l2 = middle_of(l1, inner);
    const PlanePoint r2 = middle_of(c2, end), r1 = middle_of(inner, r2);
    const PlanePoint half = middle_of(l2, r1);
    SubdivideBezier(start, l1, l2, half, depth + 1);
    SubdivideBezier(half, r1, r2, end, depth + 1);
}

void DTCurveTransformation::AddVertex(PlanePoint point)
{
    const PlanePoint line = point - m_vertices.back();
    const PlanePoint direction = direction_of(line, m_tangents.back());
    m_tangents.back() = direction;
    m_tangents.push_back(direction);
    m_lengths.push_back(m_lengths.back() + line.Length());
    m_vertices.push_back(point);
}
