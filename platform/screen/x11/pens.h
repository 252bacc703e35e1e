#pragma once

#include "platform/screen/pen.h"
#include "platform/screen/x11/connection.h"

#include <X11/extensions/XInput2.h>

#include <map>
#include <optional>
#include <set>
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

    // Tablets have one axis for the finger wheel of an airbrush and the turn of other pens.
    Axis turn_or_wheel;

    // The pen that is near. Tablets announce all that any pen may have; one that cannot be tilted or turned leaves
    // these axes at 0.
    uint32_t pen = 0;
    bool is_airbrush = false;
    bool is_tilted = false;
    bool is_turned = false;

    bool eraser = false;
    bool pressure_works = false; // some tablets announce it and always say 0
    int touches_without_pressure = 0;
    uint32_t buttons = 0;

    bool IsPen() const { return pressure.Present(); }
    bool IsDown() const { return buttons & (IsPen() ? 1u : 3u); }

    // Fills in what the pen and its axes say.
    void Measure(PenSample* sample);

private:
    float Pressure(bool down);
};

// Makes samples of what pens, fingers and mice report.
class Pens
{
public:
    explicit Pens(const Connection& connection);

    bool Available() const { return m_opcode >= 0; }
    int Opcode() const { return m_opcode; }
    void Forget();                                     // the devices or their axes have changed
    void ForgetRemoved(const XIHierarchyEvent& event); // another device may get the number
    void SeePen(int id);                               // another one may have come to this device

    // One hand paints at a time: while a tip or a button is down, what other devices do is left out. All mice are one
    // hand: many laptops have buttons that are a device of their own. What touches the screen beside a pen is the palm.
    std::optional<PenSample> Sample(const XIDeviceEvent& event);

    // A pen that left the reach of its tablet.
    std::optional<PenSample> Proximity(const XEvent& event);

private:
    static constexpr int mice = -1;

    PointerDevice& Device(int id);
    void WatchProximity(int id);
    std::optional<PenSample> OfOtherHand(const XIDeviceEvent& event);
    bool HandIsBusy(Time now) const;
    bool IsOfPalm(const XIDeviceEvent& touch);

    const Connection& m_connection;
    int m_opcode = -1;
    int m_proximity_in = -1, m_proximity_out = -1;
    std::map<int, PointerDevice> m_devices;
    std::map<int, bool> m_watched;
    int m_holder = 0;                   // the pen whose tip is down, or `mice`
    uint32_t m_held = 0;                // its buttons
    PenSample m_last;                   // of no finger
    std::optional<uint32_t> m_pen_seen; // when; none: it left
    std::set<int> m_palms;              // touches that are left out until they end
};
} // namespace x11
