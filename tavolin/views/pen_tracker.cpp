#include "tavolin/upcalls/pen_tracker.h"

#include "bristlon/shared/fixed_math.h"
#include "nxcore/tablet/tablet.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/views/pen_input.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int32_t samples_per_second = 1000;
constexpr int32_t unread_samples = 10000;
constexpr int highest_level = 1023;

} // namespace

PenTracker& PenTracker::Instance()
{
    static PenTracker tracker;
    return tracker;
}

PenTracker::PenTracker() : m_tablet(TNxTablet::Create(samples_per_second, unread_samples))
{
    const EngineState& engine = engine_state();
    SetPressureCurve(engine.pressure_scale, engine.pressure_power);
}

void PenTracker::SetPressureCurve(Fixed scale, Fixed power)
{
    m_pressures.resize(highest_level + 1);
    for (int level = 0; level <= highest_level; ++level) {
        const Fixed part = FixDiv(FixRatio(int16_t(level), highest_level), std::max(scale, 1));
        m_pressures[size_t(level)] = fixed_pow(std::min(part, 0x10000), power);
    }
}

void PenTracker::Begin(Point screen_point, uint32_t time)
{
    m_down = m_tablet->FindSample(time, screen_point.h, screen_point.v);
}

bool PenTracker::NextSample(BrushSavePnt& sample)
{
    TNxScaledTabletPacket packet;
    if (!m_down || !m_tablet->ReadScaledPacket(packet))
        return false;
    sample = Converted(packet);
    m_down = packet.down;
    return m_down;
}

bool PenTracker::HoverSample(BrushSavePnt& sample)
{
    TNxScaledTabletPacket packet;
    if (!m_tablet->ReadScaledHoverPacket(packet) || packet.kind != TNxSampleKind::Tablet)
        return false;
    sample = Converted(packet);
    return true;
}

bool PenTracker::PenChanged(TNxTabletEventData& event)
{
    return m_tablet->ReadProximity(event);
}

bool PenTracker::PenChanged(TNxTabletEventData& event, Point screen_point, uint32_t time)
{
    return m_tablet->ReadProximity(event, time, screen_point.h, screen_point.v);
}

void PenTracker::End()
{
    m_down = false;
}

BrushSavePnt PenTracker::Converted(const TNxScaledTabletPacket& packet) const
{
    const BrushVariant& brush = current_variant();
    const auto level = size_t(std::clamp<long>(std::lround(packet.pressure * highest_level), 0, highest_level));
    BrushSavePnt sample;
    sample.x = to_fixed(packet.x);
    sample.y = to_fixed(packet.y);
    sample.time = int32_t(packet.coarseTime);
    sample.pressure = packet.hasPressure ? m_pressures[level] : to_fixed(brush.mouse_pressure);
    sample.tilt = to_fixed(packet.hasOrientation ? packet.tilt : double(brush.mouse_tilt));
    sample.bearing = to_fixed(packet.hasOrientation ? packet.tiltDirection : double(brush.mouse_bearing));
    sample.wheel = packet.hasTangentPressure ? to_fixed(packet.tangentPressure) : to_fixed(brush.mouse_wheel);
    sample.rotation = packet.hasRotation ? to_fixed(packet.rotation) : 0;
    return sample;
}

bool create_pen_tablet()
{
    PenTracker::Instance();
    return true;
}

void set_pressure_curve(Fixed scale, Fixed power)
{
    PenTracker::Instance().SetPressureCurve(scale, power);
}
