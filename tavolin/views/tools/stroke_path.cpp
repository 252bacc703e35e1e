#include "tavolin/views/tools/stroke_path.h"

#include "bristlon/host/brush_kinds.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/engine_state.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Tools
{

namespace
{

constexpr double pi = std::numbers::pi;
constexpr Fixed strongest_damping = 0xF800;

BrushSavePnt in_document(const canvas& document, BrushSavePnt point)
{
    const TNxPoint place = document.WindowFixedToPictureFixed({point.x, point.y});
    point.x = place.x;
    point.y = place.y;
    return point;
}

Fixed truncated(double value)
{
    return Fixed(value + 0.5);
}

// From b to c when t runs from 0 to 1; a and d give the directions there.
double curve(Fixed a, Fixed b, Fixed c, Fixed d, double t)
{
    const double cubic = -0.5 * a + 1.5 * b - 1.5 * c + 0.5 * d;
    const double square = a - 2.5 * b + 2.0 * c - 0.5 * d;
    const double linear = 0.5 * c - 0.5 * a;
    return ((cubic * t + square) * t + linear) * t + b;
}

Fixed curve_of_part(Fixed a, Fixed b, Fixed c, Fixed d, double t)
{
    return Fixed(std::clamp(std::lround(curve(a, b, c, d, t)), 0L, 0x10000L));
}

// Turns go the shorter way round.
Fixed turned(Fixed from, Fixed to, double t)
{
    int64_t way = int64_t(to) - from;
    if (way > 0x8000)
        way -= 0x10000;
    else if (way < -0x8000)
        way += 0x10000;
    const int64_t value = from + std::llround(double(way) * t);
    return Fixed(value < 0 || value > 0x10000 ? value & 0xFFFF : value);
}

// Hairs stay as far behind the stroke as it does behind the pen, and come nearer with each step. Sprays would leave a
// stain with so many steps.
bool hairs_lag_behind(const BrushVariant& brush)
{
    return has_loose_hairs(brush.dab_type) && !brush.continuous_time_deposition;
}

} // namespace

double snapped_axis(double angle)
{
    const auto near = [angle](double direction) { return std::abs(angle - direction) <= pi / 6; };
    for (const double direction : {0.0, pi / 2, pi, -pi / 2})
        if (near(direction))
            return direction;
    if (near(-pi))
        return pi;
    return std::floor((angle + pi / 8) / (pi / 4)) * (pi / 4);
}

void AxisConstraint::Begin(bool constrain, TNxPoint start)
{
    m_on = constrain;
    m_decided = false;
    m_start = start;
}

bool AxisConstraint::Accept(const canvas& document, const BrushSavePnt& point)
{
    if (m_decided)
        return true;
    const TNxPoint start = document.PictureFixedToWindowFixed(m_start);
    const TNxPoint here = document.PictureFixedToWindowFixed({point.x, point.y});
    const double dx = (double(here.x) - start.x) / 65536, dy = (double(here.y) - start.y) / 65536;
    if (dx * dx + dy * dy <= 100)
        return false;
    m_angle = snapped_axis(std::atan2(-(double(point.y) - m_start.y), double(point.x) - m_start.x));
    m_decided = true;
    return true;
}

void AxisConstraint::Project(BrushSavePnt& point) const
{
    const double along_h = std::cos(m_angle), along_v = -std::sin(m_angle);
    const double distance = (double(point.x) - m_start.x) * along_h + (double(point.y) - m_start.y) * along_v;
    point.x = truncated(m_start.x + distance * along_h);
    point.y = truncated(m_start.y + distance * along_v);
}

BrushSavePnt StrokePath::Begin(const canvas& document, const BrushSavePnt& sample, bool constrain)
{
    m_ring[0] = sample;
    m_count = 1;
    m_raw = {sample.x, sample.y};
    const BrushSavePnt first = in_document(document, sample);
    m_axis.Begin(constrain, {first.x, first.y});
    return first;
}

void StrokePath::Add(const canvas& document, BrushSavePnt sample, const Sink& sink)
{
    const TNxPoint raw = {sample.x, sample.y};
    if (raw == m_raw && !current_variant().continuous_time_deposition)
        return;
    m_raw = raw;
    AddDamped(document, sample, sink);
}

void StrokePath::AddDamped(const canvas& document, BrushSavePnt sample, const Sink& sink)
{
    const BrushVariant& brush = current_variant();
    const Fixed damping = brush.damping >= 1 ? strongest_damping : Fixed(std::max(brush.damping, 0.0f) * 65536);
    const BrushSavePnt& before = Recent(0);
    sample.x += FixMul(before.x - sample.x, damping);
    sample.y += FixMul(before.y - sample.y, damping);
    AddSmoothed(document, sample, sink);
}

void StrokePath::AddSmoothed(const canvas& document, const BrushSavePnt& sample, const Sink& sink)
{
    m_ring[m_count++ & 3] = sample;

    BrushSavePnt point = in_document(document, sample);
    if (m_axis.IsOn() && !m_axis.Accept(document, point))
        return;
    if (const int points = current_variant().ncubicintermediates; points > 0) {
        AddCurve(document, points, sink);
        return;
    }
    if (m_axis.IsOn())
        m_axis.Project(point);
    sink(point);
}

void StrokePath::AddCurve(const canvas& document, int points, const Sink& sink)
{
    if (m_count < 3)
        return;
    const bool starts = m_count == 3; // or a flick of three samples would lose the firm one in its middle
    const BrushSavePnt &a = Recent(starts ? 2 : 3), &b = Recent(2), &c = Recent(1), &d = Recent(0);
    for (int i = 0; i <= points; ++i) {
        const double t = double(i) / (points + 1);
        BrushSavePnt point;
        point.x = Fixed(std::lround(curve(a.x, b.x, c.x, d.x, t)));
        point.y = Fixed(std::lround(curve(a.y, b.y, c.y, d.y, t)));
        point.pressure = curve_of_part(a.pressure, b.pressure, c.pressure, d.pressure, t);
        point.tilt = curve_of_part(a.tilt, b.tilt, c.tilt, d.tilt, t);
        point.wheel = curve_of_part(a.wheel, b.wheel, c.wheel, d.wheel, t);
        point.time = int32_t(b.time + std::lround((double(c.time) - b.time) * t));
        point.bearing = turned(b.bearing, c.bearing, t);
        point.rotation = turned(b.rotation, c.rotation, t);
        point = in_document(document, point);
        if (m_axis.IsOn())
            m_axis.Project(point);
        sink(point);
    }
}

void StrokePath::CatchUp(const canvas& document, const Sink& sink)
{
    constexpr double half_a_pixel = 0x8000;
    const BrushSavePnt last = Recent(0), before = m_count > 1 ? Recent(1) : last;
    if (hairs_lag_behind(current_variant()))
        return LetHairsCatchUp(document, last.time - before.time, sink);
    const double x = double(m_raw.x) - last.x, y = double(m_raw.y) - last.y, missing = std::hypot(x, y);
    if (missing <= half_a_pixel)
        return;
    const double pace = std::max(std::hypot(double(last.x) - before.x, double(last.y) - before.y), half_a_pixel);
    const int steps = int(std::ceil(missing / pace));
    for (int i = 1; i <= steps; ++i) {
        BrushSavePnt sample = last;
        sample.x += Fixed(std::lround(x * i / steps));
        sample.y += Fixed(std::lround(y * i / steps));
        sample.time += (last.time - before.time) * i;
        AddSmoothed(document, sample, sink);
    }
}

void StrokePath::LetHairsCatchUp(const canvas& document, int32_t step_time, const Sink& sink)
{
    constexpr double near_enough = 0x100; // for the hairs, which take longer
    constexpr int most_steps = 400;
    for (int i = 0; i < most_steps; ++i) {
        BrushSavePnt sample = Recent(0);
        if (std::hypot(double(m_raw.x) - sample.x, double(m_raw.y) - sample.y) <= near_enough)
            return;
        sample.x = m_raw.x;
        sample.y = m_raw.y;
        sample.time += step_time;
        AddDamped(document, sample, sink);
    }
}

std::optional<BrushSavePnt> StrokePath::Last(const canvas& document)
{
    BrushSavePnt point = in_document(document, Recent(0));
    if (m_axis.IsOn()) {
        if (!m_axis.Accept(document, point))
            return std::nullopt;
        m_axis.Project(point);
    }
    return point;
}

} // namespace Tools
