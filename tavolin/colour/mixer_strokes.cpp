#include "tavolin/colour/mixer_strokes.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr float least_input_step = 0.901f, jitter = 1.42f, segment_length = 2.1f;

constexpr PadPoint middle(PadPoint a, PadPoint b)
{
    return (a + b) * 0.5f;
}

// On the curve from `from` to `to`; the others tell how it comes and goes.
PadPoint on_curve(PadPoint before, PadPoint from, PadPoint to, PadPoint behind, float t)
{
    const PadPoint slope = to - before;
    const PadPoint bend = before * 2 - from * 5 + to * 4 - behind;
    const PadPoint twist = from * 3 - before - to * 3 + behind;
    return (from * 2 + slope * t + bend * (t * t) + twist * (t * t * t)) * 0.5f;
}

} // namespace

BrushSection CColorMixToolBase::SectionAt(PadPoint place, PadPoint towards) const
{
    const PadPoint half = PadPoint{towards.y, -towards.x} * (size / 2);
    return {place + half, place - half};
}

// A way without length has no direction: the old one stays.
void CColorMixToolBase::TurnAlong(PadPoint way)
{
    if (const float long_way = length(way); long_way > 0)
        direction = way * (1 / long_way);
}

void CColorMixToolBase::StepBack()
{
    previous = last;
    previous_direction = direction;
}

void CColorMixToolBase::Remember(PadPoint point)
{
    std::shift_right(history.begin(), history.end(), 1);
    history[0] = point;
}

void CColorMixToolBase::AddInputPoint(PadPoint point)
{
    if (!std::exchange(has_history, true))
        history.fill(point);
    if (length(point - last.place) > least_input_step) {
        StepBack();
        Remember(point);
        PadPoint from = last.place;
        if (length(history[2] - history[1]) < jitter && length(history[1] - history[0]) < jitter) {
            history[1] = middle(history[2], history[0]);
            from = history[2];
        }
        last.place = history[1];
        TurnAlong(history[0] - from);
    }
    start_direction = direction;
}

// The brush comes from where it was last, so that it already has a direction.
void CColorMixToolBase::Approach(const PenPoint& point)
{
    constexpr int most_steps = 5;
    PadPoint way = point.place - last.place;
    int steps = int(length(way));
    if (steps > most_steps) {
        way = way * (float(most_steps) / float(steps));
        steps = most_steps;
    }
    for (int left = steps; left > 0; --left)
        AddInputPoint(point.place - way * (float(left) / float(steps)));
    AddInputPoint(point.place);
}

bool CColorMixToolBase::StrokeDown(Pad pad, const PenPoint& point)
{
    Approach(point);
    AddInputPoint(point.place);
    segments = 0;
    return BeginStroke(pad, point);
}

bool CColorMixToolBase::StrokeMove(Pad pad, const PenPoint& point)
{
    const int steps = int(length(history[0] - history[1]) + 0.0001f);
    if (steps < 2) {
        history[0] = middle(point.place, history[1]);
        return false;
    }
    Remember(point.place);
    history[1] = middle(history[0], history[2]);
    bool changed = false;
    for (int i = 0; i < steps; ++i) {
        const PadPoint place = on_curve(history[3], history[2], history[1], history[0], float(i) / float(steps));
        if (length(place - last.place) <= segment_length)
            continue;
        StepBack();
        TurnAlong(place - last.place);
        start_direction = direction;
        last = {place, point.pressure};
        ++segments;
        changed |= LaySegment(pad, last);
    }
    return changed;
}

bool CColorMixToolBase::StrokeUp(Pad pad, const PenPoint& point)
{
    if (point.place != last.place) {
        StepBack();
        TurnAlong(point.place - last.place);
    }
    last = point;
    return FinishStroke(pad, point);
}
