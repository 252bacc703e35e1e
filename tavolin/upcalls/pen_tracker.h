#pragma once

#include "bristlon/host/stroke.h"

#include <memory>
#include <vector>

class TNxTablet;
struct TNxScaledTabletPacket;
struct TNxTabletEventData;

// The pen or mouse of a drag, sample by sample. Nothing that the devices send while the program paints is lost.
//
// A drag begins with the press that started it; then NextSample is read until it has no more, on every move and once
// after the release.
class PenTracker
{
public:
    static PenTracker& Instance();

    void Begin(Point screen_point, uint32_t time); // the message's time, in milliseconds
    bool StillDown() const { return m_down; }      // until the sample of the release was read
    bool NextSample(BrushSavePnt& sample);         // screen pixels, 16.16; false: none is waiting
    void End();

    bool HoverSample(BrushSavePnt& sample); // the latest state of a pen that is near

    // Whether another pen came or went since the last call: now, or with the press that begins a drag.
    bool PenChanged(TNxTabletEventData& event);
    bool PenChanged(TNxTabletEventData& event, Point screen_point, uint32_t time);

    // A pressure from `scale` up is full; `power` bends the curve below it. 16.16.
    void SetPressureCurve(Fixed scale, Fixed power);

private:
    PenTracker();
    BrushSavePnt Converted(const TNxScaledTabletPacket& packet) const;

    const std::unique_ptr<TNxTablet> m_tablet;
    std::vector<Fixed> m_pressures; // by level
    bool m_down = false;
};
