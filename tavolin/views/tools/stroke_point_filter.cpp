#include "tavolin/views/tools/stroke_point_filter.h"

#include "tavolin/engine/engine_state.h"
#include "tavolin/painting/stroke.h"

#include <algorithm>
#include <cmath>

namespace Tools
{

namespace
{

constexpr double straight_turn = 0.031847; // radians

// Whether b may be left out between a and c.
bool collinear(const BrushSavePnt& a, const BrushSavePnt& b, const BrushSavePnt& c)
{
    const double to_b_h = double(b.x) - a.x, to_b_v = double(b.y) - a.y;
    const double to_c_h = double(c.x) - b.x, to_c_v = double(c.y) - b.y;
    const double turn = std::atan2(to_b_h * to_c_v - to_b_v * to_c_h, to_b_h * to_c_h + to_b_v * to_c_v);
    const BrushVariant& brush = current_variant();
    const double reach = std::clamp(double(brush.radius), 25.0, 100.0) * 65536;
    return std::abs(turn) <= straight_turn && to_c_h * to_c_h + to_c_v * to_c_v <= reach * reach * brush.boost;
}

bool similar(const BrushSavePnt& a, const BrushSavePnt& b)
{
    return std::ranges::all_of(
        std::initializer_list<Fixed BrushSavePnt::*>{&BrushSavePnt::pressure, &BrushSavePnt::tilt,
                                                     &BrushSavePnt::bearing, &BrushSavePnt::wheel,
                                                     &BrushSavePnt::rotation},
        [&](Fixed BrushSavePnt::*value) { return b.*value >= 0.98 * (a.*value) && b.*value <= 1.02 * (a.*value); });
}

} // namespace

void StrokePointFilter::Send(const BrushSavePnt& point)
{
    stroke_continue_to(point);
    m_sent = point;
}

void StrokePointFilter::Begin(const BrushSavePnt& point)
{
    Flush();
    stroke_begin_at(point);
    m_sent = point;
}

void StrokePointFilter::Next(const BrushSavePnt& point)
{
    if (m_holding) {
        if (!collinear(m_sent, m_run_start, point) || !collinear(m_sent, m_held, point) || !similar(m_sent, point)) {
            Send(m_held);
            m_run_start = point;
        }
        m_held = point;
    } else if (similar(m_sent, point)) {
        m_run_start = m_held = point;
        m_holding = true;
    } else
        Send(point);
}

void StrokePointFilter::Flush()
{
    if (std::exchange(m_holding, false))
        Send(m_held);
}

} // namespace Tools
