#include "platform/screen/x11/pens.h"

#include <X11/extensions/XInput.h>

#include <algorithm>
#include <cctype>
#include <cstring>

namespace x11
{
namespace
{
struct LabelledAxis {
    const char* label;
    Axis PointerDevice::*axis;
};

constexpr LabelledAxis labelled_axes[] = {
    {"Abs Pressure", &PointerDevice::pressure}, {"Abs Tilt X", &PointerDevice::tilt_x},
    {"Abs Tilt Y", &PointerDevice::tilt_y},     {"Abs Rotary Z", &PointerDevice::twist},
    {"Abs Z Rotation", &PointerDevice::twist},  {"Abs Wheel", &PointerDevice::wheel},
    {"Abs Throttle", &PointerDevice::wheel},
};

constexpr int touches_to_decide = 4; // samples of a tip that is down and says 0

bool contains_word(std::string text, const char* word)
{
    std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return char(std::tolower(c)); });
    return text.find(word) != std::string::npos;
}

std::string atom_name(Display* display, Atom atom)
{
    char* name = atom ? XGetAtomName(display, atom) : nullptr;
    std::string text = name ? name : "";
    if (name)
        XFree(name);
    return text;
}

void take_axis(PointerDevice& device, Display* display, const XIValuatorClassInfo& info)
{
    const std::string label = atom_name(display, info.label);
    for (const auto& [name, axis] : labelled_axes)
        if (label == name)
            device.*axis = {info.number, info.min, info.max, info.value};
}

// Both tablet drivers give degrees; a device that counts finer reaches 64 degrees at its end.
float degrees(const Axis& axis)
{
    if (!axis.Present())
        return 0;
    const double reach = std::max(std::abs(axis.lowest), std::abs(axis.highest));
    return float(reach <= 90 ? axis.value : axis.value / reach * 64);
}

uint32_t button_bit(int button)
{
    switch (button) {
    case 1:
        return 1;
    case 3:
        return 2;
    case 2:
        return 4;
    default:
        return button >= 8 && button < 32 ? 1u << (button - 5) : 0; // 4 to 7 are the wheel
    }
}

void read_valuators(PointerDevice& device, const XIValuatorState& state)
{
    const double* value = state.values;
    for (int number = 0; number < state.mask_len * 8; ++number) {
        if (!XIMaskIsSet(state.mask, number))
            continue;
        for (Axis* axis :
             {&device.pressure, &device.tilt_x, &device.tilt_y, &device.twist, &device.wheel, &device.turn_or_wheel})
            if (axis->number == number)
                axis->value = *value;
        ++value;
    }
}
} // namespace

Pens::Pens(const Connection& connection) : connection(connection)
{
    int first_event, first_error, code;
    int major = 2, minor = 2;
    if (XQueryExtension(connection.display, "XInputExtension", &code, &first_event, &first_error) &&
        XIQueryVersion(connection.display, &major, &minor) == 0)
        opcode = code;
}

void Pens::Forget()
{
    for (auto& [id, device] : devices)
        device.name.clear();
}

void Pens::ForgetRemoved(const XIHierarchyEvent& event)
{
    for (int i = 0; i < event.num_info; ++i)
        if (event.info[i].flags & XISlaveRemoved) {
            devices.erase(event.info[i].deviceid);
            watched.erase(event.info[i].deviceid);
        }
}

bool Pens::AnyPen() const
{
    int count = 0;
    if (!Available())
        return false;
    XIDeviceInfo* all = XIQueryDevice(connection.display, XIAllDevices, &count);
    bool found = false;
    for (int i = 0; all && i < count; ++i)
        for (int c = 0; all[i].use == XISlavePointer && c < all[i].num_classes; ++c)
            if (all[i].classes[c]->type == XIValuatorClass) {
                const auto* axis = reinterpret_cast<const XIValuatorClassInfo*>(all[i].classes[c]);
                found |= atom_name(connection.display, axis->label) == "Abs Pressure";
            }
    if (all)
        XIFreeDeviceInfo(all);
    return found;
}

PointerDevice& Pens::Device(int id)
{
    PointerDevice& device = devices[id];
    if (!device.name.empty())
        return device;
    const uint32_t buttons = device.buttons;
    const bool pressure_works = device.pressure_works;
    device = {};
    device.buttons = buttons;
    device.pressure_works = pressure_works;
    int count = 0;
    XIDeviceInfo* info = XIQueryDevice(connection.display, id, &count);
    device.name = info && info->name ? info->name : "?";
    for (int i = 0; info && i < info->num_classes; ++i)
        if (info->classes[i]->type == XIValuatorClass)
            take_axis(device, connection.display, *reinterpret_cast<const XIValuatorClassInfo*>(info->classes[i]));
    if (info)
        XIFreeDeviceInfo(info);
    device.eraser = contains_word(device.name, "eraser");
    if (!device.twist.Present() && device.wheel.lowest < 0) {
        std::swap(device.turn_or_wheel, device.wheel);
        device.resting = device.turn_or_wheel.value;
        device.is_airbrush = HoldsAirbrush(id);
    }
    if (device.IsPen())
        WatchProximity(id);
    return device;
}

// The tablet's driver tells the kind of the tool in use, behind those of the one before.
bool Pens::HoldsAirbrush(int id) const
{
    constexpr uint32_t kind_bits = 0xF06, airbrush = 0x902;
    constexpr size_t tool_before = 2, tool = 4;
    int count = 0;
    Atom* const properties = XIListProperties(connection.display, id, &count);
    uint32_t kind = 0;
    for (int i = 0; i < count; ++i) {
        if (!atom_name(connection.display, properties[i]).ends_with("Serial IDs"))
            continue;
        Atom type = 0;
        int format = 0;
        unsigned long items = 0, left = 0;
        unsigned char* data = nullptr;
        if (XIGetProperty(connection.display, id, properties[i], 0, tool + 1, False, AnyPropertyType, &type, &format,
                          &items, &left, &data) != Success ||
            !data)
            continue;
        uint32_t values[tool + 1] = {};
        if (format == 32)
            std::memcpy(values, data, std::min<size_t>(items, tool + 1) * sizeof *values);
        kind = values[tool] ? values[tool] : values[tool_before];
        XFree(data);
    }
    if (properties)
        XFree(properties);
    return (kind & kind_bits) == airbrush;
}

void Pens::WatchProximity(int id)
{
    if (std::exchange(watched[id], true))
        return;
    XDevice* device = XOpenDevice(connection.display, XID(id));
    if (!device)
        return;
    XEventClass classes[2] = {};
    ProximityIn(device, proximity_in, classes[0]);
    ProximityOut(device, proximity_out, classes[1]);
    if (classes[0] && classes[1])
        XSelectExtensionEvent(connection.display, connection.window, classes, 2);
    XFree(device); // stays open on the server's side: that is what keeps its events coming
}

float PointerDevice::Pressure(bool down)
{
    const float share = float(std::clamp(pressure.Share(), 0.0, 1.0));
    if (share > 0)
        pressure_works = true;
    else if (down && !pressure_works && touches_without_pressure < touches_to_decide)
        ++touches_without_pressure;
    return share;
}

void PointerDevice::Measure(PenSample* sample)
{
    if (IsPen()) {
        const float share = Pressure(sample->down);
        if (pressure_works || touches_without_pressure < touches_to_decide) {
            sample->values |= PEN_PRESSURE;
            sample->pressure = share;
        }
    }
    if (tilt_x.Present() && tilt_y.Present()) {
        sample->values |= PEN_TILT;
        sample->tilt_x = degrees(tilt_x);
        sample->tilt_y = degrees(tilt_y);
    }
    if (twist.Present()) {
        sample->values |= PEN_TWIST;
        sample->twist = float(twist.Share());
    }
    if (wheel.Present()) {
        sample->values |= PEN_WHEEL;
        sample->wheel = float(wheel.Share());
    }
    if (!turn_or_wheel.Present())
        return;
    const auto share = float(turn_or_wheel.Share());
    is_turned |= turn_or_wheel.value != resting;
    if (is_airbrush) {
        sample->values |= PEN_WHEEL;
        sample->wheel = share;
    } else if (is_turned) {
        sample->values |= PEN_TWIST;
        sample->twist = share;
    }
}

PenSample Pens::Sample(const XIDeviceEvent& event)
{
    PointerDevice& device = Device(event.sourceid);
    read_valuators(device, event.valuators);
    const bool touch = event.evtype >= XI_TouchBegin && event.evtype <= XI_TouchEnd;
    if (event.evtype == XI_ButtonPress)
        device.buttons |= button_bit(event.detail);
    else if (event.evtype == XI_ButtonRelease)
        device.buttons &= ~button_bit(event.detail);
    else if (touch)
        device.buttons = event.evtype != XI_TouchEnd;

    PenSample sample;
    sample.time = uint32_t(event.time);
    sample.x = event.event_x;
    sample.y = event.event_y;
    sample.device_id = event.sourceid;
    sample.device = touch ? PenDevice::Touch : device.IsPen() ? PenDevice::Pen : PenDevice::Mouse;
    sample.buttons = device.buttons;
    sample.down = device.buttons & (device.IsPen() ? 1u : 3u);
    sample.eraser = device.eraser;
    sample.near = sample.device == PenDevice::Pen;
    device.Measure(&sample);
    return last = sample;
}

std::optional<PenSample> Pens::Proximity(const XEvent& event)
{
    if (proximity_out < 0 || (event.type != proximity_in && event.type != proximity_out))
        return {};
    XProximityNotifyEvent notice;
    std::memcpy(&notice, &event, sizeof notice);
    last.time = uint32_t(notice.time);
    last.device_id = int32_t(notice.deviceid);
    last.device = PenDevice::Pen;
    PointerDevice& device = Device(last.device_id);
    if (event.type == proximity_in && device.turn_or_wheel.Present()) { // another pen may have come
        device.is_airbrush = HoldsAirbrush(last.device_id);
        device.is_turned = false;
        device.resting = device.turn_or_wheel.value;
    }
    last.eraser = device.eraser;
    last.near = event.type == proximity_in;
    last.down = false;
    last.buttons = 0;
    return last;
}
} // namespace x11
