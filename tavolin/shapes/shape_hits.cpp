#include "tavolin/shapes/shape_hits.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/shapes/click_reach.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/shapes/shape_stroke.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace
{

constexpr Fixed quarter_pixel = 0x4000;
constexpr int segment_distance = 2; // pixels of the screen

// How often a closed line goes round the point; its sign tells the direction.
class Winding
{
public:
    explicit Winding(TNxPoint point) : m_point(point) {}

    void Add(TNxPoint a, TNxPoint b)
    {
        if ((a.y <= m_point.y) == (b.y <= m_point.y))
            return;
        const double x = a.x + (double(b.x) - a.x) * (double(m_point.y) - a.y) / (double(b.y) - a.y);
        if (x > m_point.x)
            m_turns += a.y < b.y ? 1 : -1;
    }
    void Add(const std::vector<TNxPoint>& line)
    {
        for (size_t i = 1; i < line.size(); ++i)
            Add(line[i - 1], line[i]);
    }
    int Turns() const { return m_turns; }

private:
    const TNxPoint m_point;
    int m_turns = 0;
};

struct LineHit {
    double distance = std::numeric_limits<double>::max();
    Fixed t = 0;
    TNxPoint place = {};
};

// The nearest point of a flattened segment.
LineHit nearest_place(TNxPoint point, const std::vector<CurveVertex>& line)
{
    LineHit nearest;
    for (size_t i = 1; i < line.size(); ++i) {
        const TNxPoint a = line[i - 1].point, b = line[i].point;
        const double x = double(b.x) - a.x, y = double(b.y) - a.y, length = x * x + y * y;
        const double along = length > 0 ? ((double(point.x) - a.x) * x + (double(point.y) - a.y) * y) / length : 0;
        const double part = std::clamp(along, 0.0, 1.0);
        const double near_x = a.x + part * x, near_y = a.y + part * y;
        const double distance = std::hypot(near_x - point.x, near_y - point.y);
        if (distance < nearest.distance)
            nearest = {distance,
                       line[i - 1].t + Fixed(part * (line[i].t - line[i - 1].t) + 0.5),
                       {int32_t(std::lround(near_x)), int32_t(std::lround(near_y))}};
    }
    return nearest;
}

bool within(TNxPoint point, const TNxRect& area, Fixed margin)
{
    return point.x >= int64_t(area.left) - margin && point.x <= int64_t(area.right) + margin &&
           point.y >= int64_t(area.top) - margin && point.y <= int64_t(area.bottom) + margin;
}

enum class Order { FromBottom, FromTop };

// The first shape for which `find` answers something.
template <class Found, class Find>
std::optional<Found> first_in(canvas& document, Order order, const Find& find)
{
    std::vector<shape*> shapes;
    for_each_shape_in(document, [&](shape& object) {
        if (can_be_hit(object))
            shapes.push_back(&object);
    });
    if (order == Order::FromTop)
        std::ranges::reverse(shapes);
    for (shape* const object : shapes)
        if (std::optional<Found> found = find(*object))
            return found;
    return {};
}

template <class IsThere>
std::optional<PointHit> shape_find_anchor(shape& layer, const IsThere& is_there)
{
    std::optional<PointHit> found;
    for_each_outline(layer, [&](shape& outline) {
        for (int i = 0; !found && i < int(outline.points.size()); ++i)
            if (is_there(outline.points[size_t(i)].anchor))
                found = PointHit{&layer, &outline, i, PointPart::Anchor};
    });
    return found;
}

std::optional<PointHit> shape_find_anchor_at(const canvas& document, shape& layer, TNxPoint point)
{
    return shape_find_anchor(layer, [&](TNxPoint anchor) { return point_near_point(document, point, anchor); });
}

std::optional<PointHit> shown_control_of(const canvas& document, shape& layer, TNxPoint point)
{
    std::optional<PointHit> found;
    for_each_outline(layer, [&](shape& outline) {
        for (int i = 0; !found && i < segment_count(outline); ++i) {
            const ShapePoint& from = outline.points[size_t(i)];
            if (!(from.flags & point_flag::segment_selected))
                continue;
            if (point_near_point(document, point, from.c1))
                found = PointHit{&layer, &outline, i, PointPart::FirstControl};
            else if (point_near_point(document, point, from.c2))
                found = PointHit{&layer, &outline, i, PointPart::SecondControl};
        }
    });
    return found;
}

shape* filled_shape_in(cruiser_group& holder, TNxPoint point)
{
    for (ListLink* link = holder.members.prev; link != &holder.members; link = link->prev) {
        auto& member = static_cast<cruiser&>(*link);
        if (is_container(member)) {
            if (shape* const found = filled_shape_in(static_cast<cruiser_group&>(member), point))
                return found;
        } else if (member.type == CruiserType::Shape) {
            auto& object = static_cast<shape&>(member);
            if (can_be_hit(object) && object.IsFilled() && point_in_shape_fill(point, object))
                return &object;
        }
    }
    return nullptr;
}

} // namespace

bool point_in_shape_fill(TNxPoint point, const shape& object)
{
    int turns = 0;
    bool odd = false;
    for_each_outline(object, [&](const shape& outline) {
        if (outline.points.empty())
            return;
        Winding own(point);
        own.Add(outline_polyline(outline, quarter_pixel));
        if (outline.IsOpen())
            own.Add(outline.points.back().anchor, outline.points.front().anchor);
        turns += own.Turns();
        odd ^= own.Turns() % 2 != 0;
    });
    return object.flags & shape_flag::even_odd ? odd : turns != 0;
}

bool point_on_shape_stroke(TNxPoint point, const shape& object)
{
    if (!object.IsStroked())
        return false;
    Winding winding(point);
    for (const OutlinePolygon& polygon : shape_stroke_polygons(object, 1, ArcPrecision::HitTest))
        winding.Add(polygon);
    return winding.Turns() != 0;
}

bool shape_outline_hit(TNxPoint point, const shape& object)
{
    const canvas* const document = document_of(object);
    const ShapePreferences& preferences = shape_preferences();
    if (!document || !document->view || (object.IsHidden() && !preferences.pick_hidden))
        return false;
    const double distance = point_shape_distance(point, object, preferences.pick_distance);
    return distance * document->view_state.zoom / 65536 < preferences.pick_distance;
}

Fixed point_shape_distance(TNxPoint point, const shape& object, Fixed tolerance)
{
    double least = std::numeric_limits<double>::max();
    for (int i = 0; i < segment_count(object); ++i)
        least = std::min(
            least,
            nearest_place(point, flatten_segment(outline_segment(object, i), std::min(tolerance, 0x10000))).distance);
    return Fixed(std::min(least + 0.5, 2147483647.0));
}

bool point_near_point(const canvas& document, TNxPoint p, TNxPoint q, int screen_pixels)
{
    const int64_t distance = click_reach(document, screen_pixels);
    return std::abs(int64_t(p.x) - q.x) < distance && std::abs(int64_t(p.y) - q.y) < distance;
}

std::optional<PointHit> picture_find_anchor_at(canvas& document, TNxPoint point)
{
    if (is_script_playing()) { // in whatever view: others may seem to lie there, too
        const auto is_there = [point](TNxPoint anchor) { return anchor == point; };
        if (const std::optional<PointHit> exact = first_in<PointHit>(
                document, Order::FromBottom, [&](shape& object) { return shape_find_anchor(object, is_there); }))
            return exact;
    }
    return first_in<PointHit>(document, Order::FromBottom,
                              [&](shape& object) { return shape_find_anchor_at(document, object, point); });
}

std::optional<PointHit> find_point_hit(canvas& document, TNxPoint point)
{
    return first_in<PointHit>(document, Order::FromTop, [&](shape& object) {
        const std::optional<PointHit> anchor = shape_find_anchor_at(document, object, point);
        return anchor ? anchor : shown_control_of(document, object, point);
    });
}

std::optional<SegmentHit> find_segment_hit(canvas& document, TNxPoint point)
{
    const Fixed distance = click_reach(document, segment_distance);
    return first_in<SegmentHit>(document, Order::FromBottom, [&](shape& layer) {
        std::optional<SegmentHit> found;
        if (!within(point, layer.extent, std::max(distance, 0x10000)))
            return found;
        for_each_outline(layer, [&](shape& outline) {
            for (int i = 0; !found && i < segment_count(outline); ++i) {
                const std::vector<CurveVertex> line = flatten_segment(outline_segment(outline, i), distance / 4);
                const LineHit hit = nearest_place(point, line);
                if (hit.distance <= distance) // the place that is recorded has to give the same
                    found = SegmentHit{&layer, &outline, i, nearest_place(hit.place, line).t, hit.place};
            }
        });
        return found;
    });
}

shape* find_filled_shape_at(canvas& document, TNxPoint point)
{
    return filled_shape_in(document, point);
}

bool can_be_hit(const shape& object)
{
    return !(object.flags & (cruiser_flag::hidden | cruiser_flag::locked));
}
