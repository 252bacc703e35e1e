#include "tavolin/colour/mixer_strokes.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr float least_input_step = 0.901f, jitter = 1.42f, segment_length = 2.1f;

// On the curve from `from` to `to`; the others tell how it comes and goes.
FloatPoint on_curve(FloatPoint before, FloatPoint from, FloatPoint to, FloatPoint behind, float t)
{
    const FloatPoint slope = to - before;
    const FloatPoint bend = before * 2 - from * 5 + to * 4 - behind;
    const FloatPoint twist = from * 3 - before - to * 3 + behind;
    return (from * 2 + slope * t + bend * (t * t) + twist * (t * t * t)) * 0.5f;
}

} // namespace

PadSection CColorMixToolBase::SectionAt(FloatPoint place, FloatPoint towards) const
{
    const FloatPoint half = FloatPoint{towards.y, -towards.x} * (m_size / 2);
    return {place + half, place - half};
}

// A way without length has no direction: the old one stays.
void CColorMixToolBase::TurnAlong(FloatPoint way)
{
    if (const float long_way = way.Length(); long_way > 0)
        m_direction = way * (1 / long_way);
}

void CColorMixToolBase::StepBack()
{
    m_previous = m_last;
    m_previous_direction = m_direction;
}

void CColorMixToolBase::Remember(FloatPoint point)
{
    std::shift_right(m_history.begin(), m_history.end(), 1);
    m_history[0] = point;
}

void CColorMixToolBase::AddInputPoint(FloatPoint point)
{
    if (!std::exchange(m_has_history, true))
        m_history.fill(point);
    if ((point - m_last.place).Length() > least_input_step) {
        StepBack();
        Remember(point);
        FloatPoint from = m_last.place;
        if ((m_history[2] - m_history[1]).Length() < jitter && (m_history[1] - m_history[0]).Length() < jitter) {
            m_history[1] = middle_of(m_history[2], m_history[0]);
            from = m_history[2];
        }
        m_last.place = m_history[1];
        TurnAlong(m_history[0] - from);
    }
    m_start_direction = m_direction;
}

// The brush comes from where it was last, so that it already has a direction.
void CColorMixToolBase::Approach(const PenPoint& point)
{
    constexpr int most_steps = 5;
    FloatPoint way = point.place - m_last.place;
    int steps = int(way.Length());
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
    m_segments = 0;
    return BeginStroke(pad, point);
}

bool CColorMixToolBase::StrokeMove(Pad pad, const PenPoint& point)
{
    const int steps = int((m_history[0] - m_history[1]).Length() + 0.0001f);
    if (steps < 2) {
        m_history[0] = middle_of(point.place, m_history[1]);
        return false;
    }
    Remember(point.place);
    m_history[1] = middle_of(m_history[0], m_history[2]);
    bool changed = false;
    for (int i = 0; i < steps; ++i) {
        const FloatPoint place =
            on_curve(m_history[3], m_history[2], m_history[1], m_history[0], float(i) / float(steps));
        if ((place - m_last.place).Length() <= segment_length)
            continue;
        StepBack();
        TurnAlong(place - m_last.place);
        m_start_direction = m_direction;
        m_last = {place, point.pressure};
        ++m_segments;
        changed |= LaySegment(pad, m_last);
    }
    return changed;
}

bool CColorMixToolBase::StrokeUp(Pad pad, const PenPoint& point)
{
    if (point.place != m_last.place) {
        StepBack();
        TurnAlong(point.place - m_last.place);
    }
    m_last = point;
    return FinishStroke(pad, point);
}
