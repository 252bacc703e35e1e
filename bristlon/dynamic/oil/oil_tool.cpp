#include "bristlon/dynamic/oil/oil_tool.h"

#include "bristlon/dynamic/canvas_color.h"
#include "bristlon/engine/state.h"

#include <algorithm>
#include <cmath>

using namespace bristlon;

namespace
{

OilPoint oil_point(const BrushTrackingState& state)
{
    const PointGeometry pen = point_geometry(state);
    return {pen.x, pen.y, pen.pressure, pen.tilt, pen.bearing};
}

// On the smooth curve through four points, newest first: from the third (0) to the second (1).
OilPoint catmull_rom_point(const std::array<OilPoint, 4>& q, float t)
{
    return 0.5f * (2 * q[2] + t * (q[1] - q[3]) + t * t * (2 * q[3] - 5 * q[2] + 4 * q[1] - q[0]) +
                   t * t * t * (q[0] + 3 * q[2] - 3 * q[1] - q[3]));
}

void push_point(std::array<OilPoint, 4>& path, const OilPoint& point)
{
    std::shift_right(path.begin(), path.end(), 1);
    path[0] = point;
}

// A tilted brush reaches farther at the ends of a stroke.
float tilt_reach(float tilt)
{
    constexpr float upright = 0.3142f;
    return tilt <= upright ? 1 : std::min(2.0f, tilt * 1.6852f + 0.4706f);
}

// The pen may be anywhere: the step to `to` cut into whole pixels, as far as that makes sense.
int whole_pixels(const OilPoint& way)
{
    constexpr float farthest = 100000;
    const float length = way.Length();
    return length < farthest ? int(length) : 0;
}

} // namespace

void CDigitalOilTool::Rebuild()
{
    m_values.ReadVariant();
    m_rib.ForgetKeptLoad();
    m_rib.SetSize(variant().radius);
}

void CDigitalOilTool::BeginStroke(PictureRecord* layer, PictureRecord* document, channel_item* channel)
{
    CBrush::BeginStroke(layer, document, channel);
    constexpr float small = 5;
    m_rib_number = 0;
    m_started = m_path_started = false;
    m_diameter = 2 * variant().radius;
    m_values.StartStroke();
    m_rib.BuildProfile(m_values, m_diameter);
    AdvanceNoise(0);
    m_trail.Begin(document);
    if (variant().radius > small)
        m_trail.LeavePainted(true);
}

void CDigitalOilTool::StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first,
                               bool sample_only, bool option_key)
{
    TNxRect dirty = TNxRect::kInvalid;
    if (first)
        m_tip.Begin();
    if (m_tip.IsInUse())
        m_tip.Follow(*current->point, first);
    PreparePoints(previous, current, option_key);
    if (first)
        FirstDab(previous, current);
    else
        StrokeSegment(previous, current, sample_only, dirty);
    Update(dirty, false);
}

void CDigitalOilTool::PreparePoints(const BrushTrackingState*, const BrushTrackingState* current, bool)
{
    m_values.FollowPen(*current);
    constexpr float fastest_change = 0.03f;
    const float wanted = m_values.size * 2 * variant().radius;
    m_diameter = m_started && m_diameter > 0
                     ? std::clamp(wanted, m_diameter * (1 - fastest_change), m_diameter * (1 + fastest_change))
                     : wanted;
}

void CDigitalOilTool::FirstDab(const BrushTrackingState*, const BrushTrackingState* current)
{
    m_start_point = m_last_point = oil_point(*current);
}

void CDigitalOilTool::StrokeSegment(const BrushTrackingState*, const BrushTrackingState* current, bool, TNxRect& dirty)
{
    m_last_point = oil_point(*current);
    if (m_started)
        FollowPath(m_last_point, dirty);
    else
        PaintFirstWay(m_last_point, dirty);
}

// However far apart the points of a quick stroke lie, it begins where the pen touched down.
void CDigitalOilTool::PaintFirstWay(const OilPoint& point, TNxRect& dirty)
{
    const OilPoint way = point - m_start_point;
    const int parts = std::max(whole_pixels(way) / step, 1);
    for (int i = 1; i <= parts; ++i) {
        const OilPoint at = i == parts ? point : m_start_point + float(i) / float(parts) * way;
        if (m_started)
            FollowPath(at, dirty);
        else
            m_started = PaintStart(m_start_point, at, dirty);
    }
}

void CDigitalOilTool::EndStroke(TNxRect& dirty)
{
    constexpr int points_behind = 3; // of the smooth path, which comes after the pen
    dirty = TNxRect::kInvalid;
    for (int i = 0; m_started && i < points_behind; ++i)
        FollowPath(m_last_point, dirty);
    m_trail.LeavePainted(false);
    if (m_rib_number < 1)
        PaintDab(m_last_point, dirty);
    else
        PaintEnd(m_last_point, dirty);
    m_rib.KeepLoad();
    constexpr uint32_t next_field = 2500000;
    m_rib.noise_offset = std::max(int32_t(uint32_t(m_rib.noise_offset) + next_field), 0);
    m_trail.Forget();
}

void CDigitalOilTool::SetSeed(int32_t seed)
{
    m_rib.noise_offset = std::max(seed, 0);
    m_rib.reversed = false;
}

OilPoint CDigitalOilTool::Orientation(const OilPoint& direction) const
{
    return m_values.has_angle ? OilPoint{std::cos(m_values.angle), -std::sin(m_values.angle)} : direction;
}

OilRibLine CDigitalOilTool::RibAt(const OilPoint& centre) const
{
    const OilPoint aside = {radius() * m_orientation.y, -radius() * m_orientation.x};
    return {centre + aside, centre - aside};
}

void CDigitalOilTool::LoadPaint(const OilPoint& start)
{
    m_rib.Fill(*this, m_values, takes_clone_color() ? &start : nullptr);
}

void CDigitalOilTool::PickUp(const OilRibLine& line, int smoothings)
{
    m_rib.PickUp(*this, m_values, line);
    for (int i = 0; i < smoothings; ++i)
        m_rib.Smooth();
}

int CDigitalOilTool::SmoothingsOfWholeBrush() const
{
    return int(std::ceil(std::clamp(m_diameter / 5, 0.0f, 2000.0f)));
}

void CDigitalOilTool::SweepTo(const OilRibLine& line, OilPart part, TNxRect& dirty)
{
    m_trail.SweepTo(*this, m_rib, m_values, part, m_rib_number, line, m_direction, dirty);
}

// Every place along the stroke has noise of its own.
void CDigitalOilTool::AdvanceNoise(float rate)
{
    const float way = rate == 0 ? radius() * 100 : distance(m_current_point, m_previous_point) * rate + rate;
    constexpr float longest = 1e9f;
    const uint32_t offset = uint32_t(m_rib.noise_offset) + uint32_t(std::lrint(std::clamp(way, 0.0f, longest)));
    m_rib.noise_offset = std::max(int32_t(offset), 0);
}

// Gives the path its first points, and with them a direction.
void CDigitalOilTool::WarmUp(const OilPoint& point)
{
    constexpr float shortest = 0.901f, close = 1.42f;
    if (!m_path_started)
        m_path.fill(point);
    m_path_started = true;
    OilPoint way = point - m_current_point;
    if (way.Length() > shortest) {
        m_previous_point = m_current_point;
        m_previous_direction = m_direction;
        push_point(m_path, point);
        if (distance(m_path[2], m_path[1]) < close && distance(m_path[1], m_path[0]) < close) {
            m_path[1] = 0.5f * (m_path[2] + m_path[0]);
            way = m_path[0] - m_path[2];
        }
        m_current_point = m_path[1];
        m_direction = way.Length() > 0 ? 1 / way.Length() * way : way;
    }
    m_orientation = Orientation(m_direction);
}

// The first rib. False while the pen is still too close to where it touched down.
bool CDigitalOilTool::PaintStart(const OilPoint& start, const OilPoint& point, TNxRect& dirty)
{
    const OilPoint from = start == point ? start + OilPoint{step, step} : start;
    const OilPoint way = point - from;
    const int length = whole_pixels(way);
    if (length < step)
        return false;
    LoadPaint(start);
    for (int i = step; i >= 0; --i)
        WarmUp(point - float(i) / float(length) * way);
    m_trail.MoveTo(RibAt(m_previous_point).Moved(-m_diameter * tilt_reach(start.tilt) * m_direction));
    const OilRibLine line = RibAt(point);
    ++m_rib_number;
    PickUp(line, SmoothingsOfWholeBrush());
    SweepTo(line, OilPart::Start, dirty);
    AdvanceNoise(50);
    return true;
}

void CDigitalOilTool::FollowPath(const OilPoint& point, TNxRect& dirty)
{
    const int parts = whole_pixels(m_path[0] - m_path[1]);
    if (parts < 2) {
        m_path[0] = 0.5f * (m_path[1] + point);
        return;
    }
    push_point(m_path, point);
    m_path[1] = 0.5f * (m_path[0] + m_path[2]);
    const float gap = float(std::max(step, int(std::lrint(m_diameter)) >> 4));
    for (int i = 0; i < parts; ++i) {
        const OilPoint at = catmull_rom_point(m_path, float(i) / float(parts));
        const OilPoint way = at - m_current_point;
        const float length = way.Length(), straightness = (m_direction + m_previous_direction).Length();
        constexpr float straight = 1.9999f, nearly_straight = 1.999f, diagonal = 1.42f;
        if (!(length > gap || (straightness < straight && length > diagonal) ||
              (straightness < nearly_straight && length > 0)))
            continue;
        m_previous_point = m_current_point;
        m_previous_direction = m_direction;
        m_direction = 1 / length * way;
        m_orientation = Orientation(m_direction);
        m_current_point = at;
        ++m_rib_number;
        PaintSegment(at, dirty);
    }
}

void CDigitalOilTool::PaintSegment(const OilPoint& point, TNxRect& dirty)
{
    if (turns_back(m_direction, m_previous_direction)) {
        TurnBack(point, dirty);
    } else {
        const OilRibLine line = RibAt(point);
        PickUp(line, 1);
        SweepTo(line, OilPart::Middle, dirty);
    }
    AdvanceNoise(50);
}

// Folds the end of the old way over, and starts the new one behind the point.
void CDigitalOilTool::TurnBack(const OilPoint& point, TNxRect& dirty)
{
    m_trail.LeavePainted(false);
    m_trail.Forget();
    const OilRibLine old = m_trail.line();
    m_trail.MoveTo(old.Moved(radius() * m_previous_direction));
    PickUp(old, 1);
    SweepTo(old, OilPart::Turn, dirty);

    m_rib.reversed = !m_rib.reversed;
    const OilRibLine line = RibAt(point);
    m_trail.MoveTo(line.Moved(-radius() * m_direction));
    PickUp(line, 1);
    m_trail.Forget();
    SweepTo(line, OilPart::Turn, dirty);
    m_trail.LeavePainted(true);
}

// The pen never moved away: one touch of the brush.
void CDigitalOilTool::PaintDab(const OilPoint& point, TNxRect& dirty)
{
    LoadPaint(m_start_point);
    const bool has_no_past = m_current_point == OilPoint{} || m_current_point == point;
    const OilPoint from = has_no_past ? point + OilPoint{step, step} : m_current_point;
    const OilPoint way = point - from;
    if (const int length = whole_pixels(way); length >= step)
        for (int i = step; i >= 0; --i)
            WarmUp(point - float(i) / float(length) * way);
    m_orientation = Orientation(m_direction);
    const OilPoint half = radius() / 2 * m_orientation;
    const OilRibLine line = RibAt(point);
    m_trail.MoveTo(line.Moved(-1 * half));
    SweepTo(line.Moved(half), OilPart::Dab, dirty);
    AdvanceNoise(100);
}

void CDigitalOilTool::PaintEnd(const OilPoint& point, TNxRect& dirty)
{
    const OilRibLine line = RibAt(point).Moved(m_diameter * tilt_reach(point.tilt) * m_direction);
    if (turns_back(m_direction, m_previous_direction)) {
        m_trail.MoveTo({m_trail.line().right, m_trail.line().left});
        m_rib.reversed = !m_rib.reversed;
    }
    PickUp(line, SmoothingsOfWholeBrush());
    SweepTo(line, OilPart::End, dirty);
    AdvanceNoise(100);
}
