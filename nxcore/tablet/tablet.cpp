#include "nxcore/tablet/tablet.h"

#include "platform/screen/clock.h"
#include "platform/screen/pen.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace
{

constexpr uint32_t kRestingPeriod = 10; // milliseconds

TNxCursorKind cursor_kind(const PenSample& sample)
{
    if (sample.device != PenDevice::Pen)
        return TNxCursorKind::Mouse;
    if (sample.values & PEN_WHEEL)
        return sample.eraser ? TNxCursorKind::AirbrushEraser : TNxCursorKind::Airbrush;
    return sample.eraser ? TNxCursorKind::Eraser : TNxCursorKind::PenTip;
}

// The two angles are those of the pen's shadows on two upright walls.
void set_tilt(const PenSample& sample, TNxScaledTabletPacket& packet)
{
    constexpr double kDegree = std::numbers::pi / 180;
    const double right = std::tan(std::clamp(double(sample.tilt_x), -89.0, 89.0) * kDegree);
    const double away = -std::tan(std::clamp(double(sample.tilt_y), -89.0, 89.0) * kDegree);
    packet.tilt = std::min(std::atan(std::hypot(right, away)) / (90 * kDegree), 1.0);
    const double turn = std::atan2(away, right) / (2 * std::numbers::pi);
    packet.tiltDirection = turn - std::floor(turn);
}

TNxScaledTabletPacket scaled(const PenSample& sample)
{
    TNxScaledTabletPacket packet;
    packet.kind = sample.device == PenDevice::Pen ? TNxSampleKind::Tablet : TNxSampleKind::Mouse;
    packet.cursorKind = cursor_kind(sample);
    packet.down = sample.down;
    packet.eraser = sample.eraser;
    packet.buttons = sample.buttons;
    packet.pen = sample.device == PenDevice::Pen && sample.near ? sample.pen : 0;
    packet.time = sample.time;
    packet.coarseTime = sample.time >> 4;
    packet.x = sample.x;
    packet.y = sample.y;
    if (packet.kind == TNxSampleKind::Mouse)
        return packet;

    packet.hasPressure = sample.values & PEN_PRESSURE;
    packet.hasTangentPressure = sample.values & PEN_WHEEL;
    packet.hasOrientation = sample.values & PEN_TILT;
    packet.hasRotation = sample.values & PEN_TWIST;
    packet.pressure = packet.hasPressure ? std::clamp(double(sample.pressure), 0.0, 1.0) : 1;
    packet.tangentPressure = packet.hasTangentPressure ? sample.wheel : 0;
    packet.rotation = packet.hasRotation ? sample.twist : 0;
    if (packet.hasOrientation)
        set_tilt(sample, packet);
    return packet;
}

bool same_buttons(const TNxScaledTabletPacket& a, const TNxScaledTabletPacket& b)
{
    return a.down == b.down && a.buttons == b.buttons && a.cursorKind == b.cursorKind;
}

} // namespace

std::unique_ptr<TNxTablet> TNxTablet::Create(int32_t rate, int32_t ringSize)
{
    const int32_t samplesPerSecond = std::clamp(rate, 1, 1000);
    return std::unique_ptr<TNxTablet>(new TNxTablet(uint32_t(1000 / samplesPerSecond), size_t(std::max(ringSize, 1))));
}

void TNxTablet::SetActive(bool active)
{
    m_active = active;
    if (active)
        flush_pen_samples();
}

void TNxTablet::ResetRing()
{
    flush_pen_samples();
    m_ring.clear();
}

// A sample of the mouse that follows sooner than the rate allows takes the place of the one before, unless a button
// changed. Pens may send several at once, and each is a part of the line.
void TNxTablet::Add(const PenSample& sample)
{
    const TNxScaledTabletPacket packet = scaled(sample);
    const bool tooSoon = packet.kind == TNxSampleKind::Mouse && m_ring.size() > 1 &&
                         same_buttons(packet, m_ring.back()) && same_buttons(packet, m_ring[m_ring.size() - 2]) &&
                         packet.time - m_ring[m_ring.size() - 2].time <= m_period;
    if (tooSoon)
        m_ring.pop_back();
    else if (m_ring.size() == m_ring_size) // by a pen that nobody followed: the next stroke counts
        m_ring.pop_front();
    m_ring.push_back(packet);
    m_newest = packet;
}

void TNxTablet::Collect(bool (*next)(PenSample*))
{
    PenSample sample;
    while (m_active && next(&sample))
        Add(sample);
}

bool TNxTablet::ReadScaledPacket(TNxScaledTabletPacket& packet)
{
    Collect(next_pen_sample);
    if (!m_ring.empty()) {
        m_last = m_ring.front();
        m_ring.pop_front();
    } else if (m_last.down) {
        const uint32_t now = uint32_t(clock_milliseconds());
        if (now - m_last.time < kRestingPeriod)
            return false;
        m_last.time = now;
        m_last.coarseTime = now >> 4;
    }
    packet = m_last;
    return true;
}

bool TNxTablet::ReadScaledHoverPacket(TNxScaledTabletPacket& packet) const
{
    const PenSample sample = latest_pen_sample();
    packet = scaled(sample);
    return m_active && sample.near;
}

// The end: none.
TNxTablet::Ring::iterator TNxTablet::FindBeginning(uint32_t time, double x, double y)
{
    constexpr double kNear = 15; // squared pixels
    constexpr double kSame = 2.5;
    auto best = m_ring.end();
    double bestDistance = kNear;
    uint32_t bestDelay = std::numeric_limits<uint32_t>::max();
    bool wasDown = false;
    for (auto sample = m_ring.begin(); sample != m_ring.end(); ++sample) {
        const bool begins = sample->down && !wasDown;
        wasDown = sample->down;
        const double distance = (sample->x - x) * (sample->x - x) + (sample->y - y) * (sample->y - y);
        if (!begins || distance >= kNear)
            continue;
        // Among places that are as good as the same, the time decides.
        const uint32_t delay = uint32_t(std::abs(int32_t(sample->time - time)));
        const bool better = distance < kSame ? bestDistance >= kSame || delay < bestDelay : distance < bestDistance;
        if (better) {
            best = sample;
            bestDistance = distance;
            bestDelay = delay;
        }
    }
    return best;
}

bool TNxTablet::FindSample(uint32_t time, double x, double y)
{
    Collect(next_pen_sample);
    const auto best = FindBeginning(time, x, y);
    if (best == m_ring.end()) {
        m_ring.clear();
        m_last = m_newest; // reading goes on from here, not from the end of an earlier stroke
        return m_newest.down;
    }
    m_ring.erase(m_ring.begin(), best);
    return true;
}

bool TNxTablet::ReadProximity(TNxTabletEventData& event)
{
    return ReadProximity(event, scaled(latest_pen_sample()));
}

bool TNxTablet::ReadProximity(TNxTabletEventData& event, uint32_t time, double x, double y)
{
    Collect(next_fetched_pen_sample); // the press has come; what follows is for whoever handles it
    const auto press = FindBeginning(time, x, y);
    return press == m_ring.end() ? ReadProximity(event) : ReadProximity(event, *press);
}

bool TNxTablet::ReadProximity(TNxTabletEventData& event, const TNxScaledTabletPacket& packet)
{
    if (packet.pen == m_near_pen && (!packet.pen || packet.cursorKind == m_near_kind))
        return false;
    m_near_pen = packet.pen;
    m_near_kind = packet.cursorKind;
    event = {};
    if (packet.pen) {
        event.proximity = TNxTabletEventData::kEntering;
        event.cursorKind = packet.cursorKind;
        event.physicalId = packet.pen;
    }
    return true;
}
