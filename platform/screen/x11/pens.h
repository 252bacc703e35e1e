#pragma once

#include "platform/screen/pen.h"
#include "platform/screen/x11/connection.h"

#include <X11/extensions/XInput2.h>

#include <map>
#include <optional>
#include <string>

namespace x11
{
// One measure of a device, found by its label: numbers and order differ between devices and change with them.
struct Axis {
    int number = -1;
    double lowest = 0, highest = 1;
    double value = 0; // events bring only what has changed

    bool Present() const { return number >= 0 && highest > lowest; }
    double Share() const { return (value - lowest) / (highest - lowest); }
};

struct PointerDevice {
    std::string name;
    Axis pressure, tilt_x, tilt_y, twist, wheel;

    // Tablets have one axis for the finger wheel of an airbrush and the turn of other pens. Most pens cannot be turned:
    // they leave it where it was.
    Axis turn_or_wheel;
    double resting = 0; // of that axis
    bool is_turned = false;
    bool is_airbrush = false;

    bool eraser = false;
    bool pressure_works = false; // some tablets announce it and always say 0
    int touches_without_pressure = 0;
    uint32_t buttons = 0;

    bool IsPen() const { return pressure.Present(); }

    // Fills in what the axes say; `sample->down` is known already.
    void Measure(PenSample* sample);

private:
    float Pressure(bool down);
};

// Makes samples of what pens, fingers and mice report.
class Pens
{
public:
    explicit Pens(const Connection& connection);

    bool Available() const { return opcode >= 0; }
    int Opcode() const { return opcode; }
    bool AnyPen() const;
    void Forget();                                     // the devices or their axes have changed
    void ForgetRemoved(const XIHierarchyEvent& event); // another device may get the number

    PenSample Sample(const XIDeviceEvent& event);

    // A pen that left the reach of its tablet.
    std::optional<PenSample> Proximity(const XEvent& event);

private:
    PointerDevice& Device(int id);
    void WatchProximity(int id);
    bool HoldsAirbrush(int id) const;

    const Connection& connection;
    int opcode = -1;
    int proximity_in = -1, proximity_out = -1;
    std::map<int, PointerDevice> devices;
    std::map<int, bool> watched;
    PenSample last;
};
} // namespace x11
