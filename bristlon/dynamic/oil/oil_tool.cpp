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
    values_.ReadVariant();
    rib_.ForgetKeptLoad();
    rib_.SetSize(variant().radius);
}

void CDigitalOilTool::BeginStroke(picture_record* layer, picture_record* document, channel_item* channel)
{
    CBrush::BeginStroke(layer, document, channel);
    constexpr float small = 5;
    rib_number_ = 0;
    started_ = path_started_ = false;
    diameter_ = 2 * variant().radius;
    values_.StartStroke();
    rib_.BuildProfile(values_, diameter_);
    AdvanceNoise(0);
    trail_.Begin(document);
    if (variant().radius > small)
        trail_.LeavePainted(true);
}

void CDigitalOilTool::StrokeTo(const BrushTrackingState* previous, const BrushTrackingState* current, bool first,
                               bool sample_only, bool option_key)
{
    TNxRect dirty = TNxRect::kInvalid;
    if (first)
        tip_.Begin();
    if (tip_.IsInUse())
        tip_.Follow(*current->point, first);
    PreparePoints(previous, current, option_key);
    if (first)
        FirstDab(previous, current);
    else
        StrokeSegment(previous, current, sample_only, dirty);
    Update(dirty, false);
}

void CDigitalOilTool::PreparePoints(const BrushTrackingState*, const BrushTrackingState* current, bool)
{
    values_.FollowPen(*current);
    constexpr float fastest_change = 0.03f;
    const float wanted = values_.size * 2 * variant().radius;
    diameter_ = started_ && diameter_ > 0
                    ? std::clamp(wanted, diameter_ * (1 - fastest_change), diameter_ * (1 + fastest_change))
                    : wanted;
}

void CDigitalOilTool::FirstDab(const BrushTrackingState*, const BrushTrackingState* current)
{
    start_point_ = last_point_ = oil_point(*current);
}

void CDigitalOilTool::StrokeSegment(const BrushTrackingState*, const BrushTrackingState* current, bool, TNxRect& dirty)
{
    last_point_ = oil_point(*current);
    if (started_)
        FollowPath(last_point_, dirty);
    else
        PaintFirstWay(last_point_, dirty);
}

// However far apart the points of a quick stroke lie, it begins where the pen touched down.
void CDigitalOilTool::PaintFirstWay(const OilPoint& point, TNxRect& dirty)
{
    const OilPoint way = point - start_point_;
    const int parts = std::max(whole_pixels(way) / step, 1);
    for (int i = 1; i <= parts; ++i) {
        const OilPoint at = i == parts ? point : start_point_ + float(i) / float(parts) * way;
        if (started_)
            FollowPath(at, dirty);
        else
            started_ = PaintStart(start_point_, at, dirty);
    }
}

void CDigitalOilTool::EndStroke(TNxRect& dirty)
{
    constexpr int points_behind = 3; // of the smooth path, which comes after the pen
    dirty = TNxRect::kInvalid;
    for (int i = 0; started_ && i < points_behind; ++i)
        FollowPath(last_point_, dirty);
    trail_.LeavePainted(false);
    if (rib_number_ < 1)
        PaintDab(last_point_, dirty);
    else
        PaintEnd(last_point_, dirty);
    rib_.KeepLoad();
    constexpr uint32_t next_field = 2500000;
    rib_.noise_offset = std::max(int32_t(uint32_t(rib_.noise_offset) + next_field), 0);
    trail_.Forget();
}

void CDigitalOilTool::SetSeed(int32_t seed)
{
    rib_.noise_offset = std::max(seed, 0);
    rib_.reversed = false;
}

OilPoint CDigitalOilTool::Orientation(const OilPoint& direction) const
{
    return values_.has_angle ? OilPoint{std::cos(values_.angle), -std::sin(values_.angle)} : direction;
}

OilRibLine CDigitalOilTool::RibAt(const OilPoint& centre) const
{
    const OilPoint aside = {radius() * orientation_.y, -radius() * orientation_.x};
    return {centre + aside, centre - aside};
}

void CDigitalOilTool::LoadPaint(const OilPoint& start)
{
    rib_.Fill(*this, values_, takes_clone_color() ? &start : nullptr);
}

void CDigitalOilTool::PickUp(const OilRibLine& line, int smoothings)
{
    rib_.PickUp(*this, values_, line);
    for (int i = 0; i < smoothings; ++i)
        rib_.Smooth();
}

int CDigitalOilTool::SmoothingsOfWholeBrush() const
{
    return int(std::ceil(std::clamp(diameter_ / 5, 0.0f, 2000.0f)));
}

void CDigitalOilTool::SweepTo(const OilRibLine& line, OilPart part, TNxRect& dirty)
{
    trail_.SweepTo(*this, rib_, values_, part, rib_number_, line, direction_, dirty);
}

// Every place along the stroke has noise of its own.
void CDigitalOilTool::AdvanceNoise(float rate)
{
    const float way = rate == 0 ? radius() * 100 : distance(current_point_, previous_point_) * rate + rate;
    constexpr float longest = 1e9f;
    const uint32_t offset = uint32_t(rib_.noise_offset) + uint32_t(std::lrint(std::clamp(way, 0.0f, longest)));
    rib_.noise_offset = std::max(int32_t(offset), 0);
}

// Gives the path its first points, and with them a direction.
void CDigitalOilTool::WarmUp(const OilPoint& point)
{
    constexpr float shortest = 0.901f, close = 1.42f;
    if (!path_started_)
        path_.fill(point);
    path_started_ = true;
    OilPoint way = point - current_point_;
    if (way.Length() > shortest) {
        previous_point_ = current_point_;
        previous_direction_ = direction_;
        push_point(path_, point);
        if (distance(path_[2], path_[1]) < close && distance(path_[1], path_[0]) < close) {
            path_[1] = 0.5f * (path_[2] + path_[0]);
            way = path_[0] - path_[2];
        }
        current_point_ = path_[1];
        direction_ = way.Length() > 0 ? 1 / way.Length() * way : way;
    }
    orientation_ = Orientation(direction_);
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
    trail_.MoveTo(RibAt(previous_point_).Moved(-diameter_ * tilt_reach(start.tilt) * direction_));
    const OilRibLine line = RibAt(point);
    ++rib_number_;
    PickUp(line, SmoothingsOfWholeBrush());
    SweepTo(line, OilPart::Start, dirty);
    AdvanceNoise(50);
    return true;
}

void CDigitalOilTool::FollowPath(const OilPoint& point, TNxRect& dirty)
{
    const int parts = whole_pixels(path_[0] - path_[1]);
    if (parts < 2) {
        path_[0] = 0.5f * (path_[1] + point);
        return;
    }
    push_point(path_, point);
    path_[1] = 0.5f * (path_[0] + path_[2]);
    const float gap = float(std::max(step, int(std::lrint(diameter_)) >> 4));
    for (int i = 0; i < parts; ++i) {
        const OilPoint at = catmull_rom_point(path_, float(i) / float(parts));
        const OilPoint way = at - current_point_;
        const float length = way.Length(), straightness = (direction_ + previous_direction_).Length();
        constexpr float straight = 1.9999f, nearly_straight = 1.999f, diagonal = 1.42f;
        if (!(length > gap || (straightness < straight && length > diagonal) ||
              (straightness < nearly_straight && length > 0)))
            continue;
        previous_point_ = current_point_;
        previous_direction_ = direction_;
        direction_ = 1 / length * way;
        orientation_ = Orientation(direction_);
        current_point_ = at;
        ++rib_number_;
        PaintSegment(at, dirty);
    }
}

void CDigitalOilTool::PaintSegment(const OilPoint& point, TNxRect& dirty)
{
    if (turns_back(direction_, previous_direction_)) {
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
    trail_.LeavePainted(false);
    trail_.Forget();
    const OilRibLine old = trail_.line();
    trail_.MoveTo(old.Moved(radius() * previous_direction_));
    PickUp(old, 1);
    SweepTo(old, OilPart::Turn, dirty);

    rib_.reversed = !rib_.reversed;
    const OilRibLine line = RibAt(point);
    trail_.MoveTo(line.Moved(-radius() * direction_));
    PickUp(line, 1);
    trail_.Forget();
    SweepTo(line, OilPart::Turn, dirty);
    trail_.LeavePainted(true);
}

// The pen never moved away: one touch of the brush.
void CDigitalOilTool::PaintDab(const OilPoint& point, TNxRect& dirty)
{
    LoadPaint(start_point_);
    const bool has_no_past = current_point_ == OilPoint{} || current_point_ == point;
    const OilPoint from = has_no_past ? point + OilPoint{step, step} : current_point_;
    const OilPoint way = point - from;
    if (const int length = whole_pixels(way); length >= step)
        for (int i = step; i >= 0; --i)
            WarmUp(point - float(i) / float(length) * way);
    orientation_ = Orientation(direction_);
    const OilPoint half = radius() / 2 * orientation_;
    const OilRibLine line = RibAt(point);
    trail_.MoveTo(line.Moved(-1 * half));
    SweepTo(line.Moved(half), OilPart::Dab, dirty);
    AdvanceNoise(100);
}

void CDigitalOilTool::PaintEnd(const OilPoint& point, TNxRect& dirty)
{
    const OilRibLine line = RibAt(point).Moved(diameter_ * tilt_reach(point.tilt) * direction_);
    if (turns_back(direction_, previous_direction_)) {
        trail_.MoveTo({trail_.line().right, trail_.line().left});
        rib_.reversed = !rib_.reversed;
    }
    PickUp(line, SmoothingsOfWholeBrush());
    SweepTo(line, OilPart::End, dirty);
    AdvanceNoise(100);
}
