#include "tavolin/views/tools/path_snap.h"

#include "platform/toolbox/events.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/shapes/shape_preferences.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Tools
{

namespace
{

constexpr uint32_t memory = 300; // ticks
constexpr Fixed flatness = 0x10000;

struct NearestPlace {
    double distance = std::numeric_limits<double>::max();
    TNxPoint place;
    int segment = -1;
};

void look_along(const shape& outline, int segment, TNxPoint point, NearestPlace& nearest)
{
    const std::vector<CurveVertex> line = flatten_segment(outline_segment(outline, segment), flatness);
    for (size_t i = 1; i < line.size(); ++i) {
        const TNxPoint a = line[i - 1].point, b = line[i].point;
        const double x = double(b.x) - a.x, y = double(b.y) - a.y, length = x * x + y * y;
        const double along = length > 0 ? ((double(point.x) - a.x) * x + (double(point.y) - a.y) * y) / length : 0;
        const double part = std::clamp(along, 0.0, 1.0), h = a.x + part * x, v = a.y + part * y;
        const double distance = std::hypot(h - point.x, v - point.y);
        if (distance < nearest.distance)
            nearest = {distance, {int32_t(std::lround(h)), int32_t(std::lround(v))}, segment};
    }
}

} // namespace

void PathSnap::Begin(const canvas& document)
{
    Leave();
    if (const auto* const current = dynamic_cast<const shape*>(document.current_layer)) {
        m_recent = current;
        m_recent_time = TickCount();
    } else if (TickCount() - m_recent_time > memory)
        m_recent = nullptr;
}

void PathSnap::Leave()
{
    m_shape = nullptr;
    m_segment = -1;
}

bool PathSnap::Next(canvas& document, TNxPoint& point)
{
    return (m_shape || Find(document, point)) && MoveOntoOutline(point);
}

// The one that was followed last goes before all others, then the uppermost.
bool PathSnap::Find(canvas& document, TNxPoint point)
{
    const shape* found = nullptr;
    for_each_shape_in(document, [&](shape& object) {
        if (can_be_hit(object) && shape_outline_hit(point, object) && (!found || found != m_recent))
            found = &object;
    });
    m_shape = found;
    if (found) {
        m_recent = found;
        m_recent_time = TickCount();
    }
    return found;
}

bool PathSnap::MoveOntoOutline(TNxPoint& point)
{
    m_recent_time = TickCount();
    NearestPlace nearest;
    const int count = segment_count(*m_shape);
    for (int i = 0; i < count; ++i) {
        const int apart = std::abs(i - m_segment);
        if (m_segment < 0 || apart <= 1 || (!m_shape->IsOpen() && apart == count - 1))
            look_along(*m_shape, i, point, nearest);
    }
    if (nearest.distance + 0.5 >= shape_preferences().pick_distance) {
        m_segment = -1;
        return false;
    }
    point = nearest.place;
    m_segment = nearest.segment;
    return true;
}

} // namespace Tools
