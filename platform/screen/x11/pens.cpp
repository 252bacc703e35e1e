#include "platform/screen/x11/pens.h"

#include <X11/extensions/XInput.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cstring>
#include <functional>
#include <string_view>
#include <utility>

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

constexpr uint32_t pen_stays_near = 2000;       // ms without a sample: not every driver tells that it left
constexpr uint32_t silent_pen_stays_near = 400; // where none ever does
constexpr int touches_to_decide = 4;            // samples of a tip that is down and says 0

bool contains_word(std::string text, const char* word)
{
    std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return char(std::tolower(c)); });
    return text.find(word) != std::string::npos;
}

// A tablet's keys, its touch surface and its mouse announce the pressure that only its pens have.
bool is_beside_pens(const std::string& name)
{
    constexpr std::string_view others[] = {"pad", "touch", "cursor"};
    const std::string word = name.substr(name.rfind(' ') + 1);
    return std::ranges::find(others, word) != std::end(others);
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

std::array<Axis*, 6> axes_of(PointerDevice& device)
{
    return {&device.pressure, &device.tilt_x, &device.tilt_y, &device.twist, &device.wheel, &device.turn_or_wheel};
}

void read_valuators(PointerDevice& device, const XIValuatorState& state)
{
    const double* value = state.values;
    for (int number = 0; number < state.mask_len * 8; ++number) {
        if (!XIMaskIsSet(state.mask, number))
            continue;
        for (Axis* axis : axes_of(device))
            if (axis->number == number)
                axis->value = *value;
        ++value;
    }
}

bool any_button_is_down(const XIButtonState& state)
{
    for (int button = 1; button < state.mask_len * 8; ++button)
        if (button_bit(button) && XIMaskIsSet(state.mask, button))
            return true;
    return false;
}

struct Tool {
    uint32_t serial = 0, kind = 0; // 0: unknown
};

// The tablet's driver tells which pen is near, behind the one before.
Tool tool_near(Display* display, int id)
{
    constexpr size_t tool_before = 1, tool = 3;
    Tool found;
    int count = 0;
    Atom* const properties = XIListProperties(display, id, &count);
    for (int i = 0; i < count; ++i) {
        if (!atom_name(display, properties[i]).ends_with("Serial IDs"))
            continue;
        Atom type = 0;
        int format = 0;
        unsigned long items = 0, left = 0;
        unsigned char* data = nullptr;
        uint32_t values[tool + 2] = {};
        if (XIGetProperty(display, id, properties[i], 0, std::size(values), False, AnyPropertyType, &type, &format,
                          &items, &left, &data) != Success ||
            !data)
            continue;
        if (format == 32)
            std::memcpy(values, data, std::min<size_t>(items, std::size(values)) * sizeof *values);
        const uint32_t* const numbers = values + (values[tool + 1] ? tool : tool_before);
        found = {numbers[0], numbers[1]};
        XFree(data);
    }
    if (properties)
        XFree(properties);
    return found;
}
} // namespace

Pens::Pens(const Connection& connection) : m_connection(connection)
{
    int first_event, first_error, code;
    int major = 2, minor = 2;
    if (XQueryExtension(connection.display, "XInputExtension", &code, &first_event, &first_error) &&
        XIQueryVersion(connection.display, &major, &minor) == 0)
        m_opcode = code;
}

void Pens::Forget()
{
    for (auto& [id, device] : m_devices)
        device.name.clear();
}

void Pens::ForgetRemoved(const XIHierarchyEvent& event)
{
    for (int i = 0; i < event.num_info; ++i)
        if (const int id = event.info[i].deviceid; event.info[i].flags & XISlaveRemoved) {
            m_devices.erase(id);
            m_watched.erase(id);
            if (m_holder == id)
                m_holder = m_held = 0;
        }
}

PointerDevice& Pens::Device(int id)
{
    PointerDevice& device = m_devices[id];
    if (!device.name.empty())
        return device;
    for (Axis* axis : axes_of(device))
        *axis = {};
    int count = 0;
    XIDeviceInfo* info = XIQueryDevice(m_connection.display, id, &count);
    device.name = info && info->name ? info->name : "?";
    for (int i = 0; info && i < info->num_classes; ++i)
        if (info->classes[i]->type == XIValuatorClass)
            take_axis(device, m_connection.display, *reinterpret_cast<const XIValuatorClassInfo*>(info->classes[i]));
    const bool is_master = info && info->use == XIMasterPointer; // has the axes of the last pen, and is none
    if (info)
        XIFreeDeviceInfo(info);
    device.eraser = contains_word(device.name, "eraser");
    if (is_master || is_beside_pens(device.name))
        device.pressure = {};
    if (!device.twist.Present() && device.wheel.lowest < 0)
        std::swap(device.turn_or_wheel, device.wheel);
    if (device.IsPen()) {
        WatchProximity(id);
        SeePen(id);
    }
    return device;
}

void Pens::SeePen(int id)
{
    constexpr uint32_t kind_bits = 0xF06, airbrush = 0x902;
    const auto known = m_devices.find(id);
    if (known == m_devices.end() || !known->second.IsPen())
        return;
    PointerDevice& device = known->second;
    const Tool tool = tool_near(m_connection.display, id);
    const uint32_t pen = tool.serial ? tool.serial : uint32_t(std::hash<std::string>()(device.name)) | 1;
    if (const uint32_t before = std::exchange(device.pen, pen); before != pen) {
        device.is_tilted = device.is_turned = false;
        for (Axis* axis : {&device.tilt_x, &device.tilt_y, &device.twist, &device.turn_or_wheel})
            axis->value = before ? 0 : axis->value; // the other pen's
    }
    device.is_airbrush = (tool.kind & kind_bits) == airbrush;
}

void Pens::WatchProximity(int id)
{
    if (std::exchange(m_watched[id], true))
        return;
    XDevice* device = XOpenDevice(m_connection.display, XID(id));
    if (!device)
        return;
    XEventClass classes[2] = {};
    ProximityIn(device, m_proximity_in, classes[0]);
    ProximityOut(device, m_proximity_out, classes[1]);
    if (classes[0] && classes[1])
        XSelectExtensionEvent(m_connection.display, m_connection.window, classes, 2);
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
    sample->pen = pen;
    sample->eraser = eraser;
    sample->buttons = buttons;
    sample->down = IsDown();
    if (IsPen()) {
        const float share = Pressure(sample->down);
        if (pressure_works || touches_without_pressure < touches_to_decide) {
            sample->values |= PEN_PRESSURE;
            sample->pressure = share;
        }
    }
    is_tilted |= tilt_x.value != 0 || tilt_y.value != 0;
    if (tilt_x.Present() && tilt_y.Present() && is_tilted) {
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
    is_turned |= turn_or_wheel.value != 0;
    if (is_airbrush) {
        sample->values |= PEN_WHEEL;
        sample->wheel = share;
    } else if (is_turned) {
        sample->values |= PEN_TWIST;
        sample->twist = share;
    }
}

bool Pens::HandIsBusy(Time now) const
{
    const uint32_t stays = m_proximity_out > 0 ? pen_stays_near : silent_pen_stays_near;
    return m_holder || (m_pen_seen && uint32_t(now) - *m_pen_seen < stays);
}

bool Pens::IsOfPalm(const XIDeviceEvent& touch)
{
    if (touch.evtype == XI_TouchBegin && HandIsBusy(touch.time))
        m_palms.insert(touch.detail);
    return touch.evtype == XI_TouchEnd ? m_palms.erase(touch.detail) > 0 : m_palms.contains(touch.detail);
}

std::optional<PenSample> Pens::Sample(const XIDeviceEvent& event)
{
    const bool touch = event.evtype >= XI_TouchBegin && event.evtype <= XI_TouchEnd;
    if (touch && IsOfPalm(event))
        return {};
    PointerDevice& device = Device(event.sourceid);
    read_valuators(device, event.valuators);
    const int hand = device.IsPen() ? event.sourceid : mice;
    if (event.evtype == XI_Motion && event.flags & XIPointerEmulated && HandIsBusy(event.time)) // a finger comes down
        return {};
    if (m_holder && event.evtype == XI_Motion && !any_button_is_down(event.buttons)) // let go in another window
        m_holder = m_held = 0;
    if (m_holder && !touch && m_holder != hand)
        return OfOtherHand(event);
    if (event.evtype == XI_ButtonPress)
        m_held |= button_bit(event.detail);
    else if (event.evtype == XI_ButtonRelease)
        m_held &= ~button_bit(event.detail);
    if (!touch)
        m_holder = m_held ? hand : 0;
    device.buttons = touch ? event.evtype != XI_TouchEnd : m_held;

    PenSample sample;
    sample.time = uint32_t(event.time);
    sample.x = event.event_x;
    sample.y = event.event_y;
    sample.device = touch ? PenDevice::Touch : device.IsPen() ? PenDevice::Pen : PenDevice::Mouse;
    sample.near = sample.device == PenDevice::Pen;
    if (sample.near)
        m_pen_seen = sample.time;
    device.Measure(&sample);
    if (!touch)
        m_last = sample;
    return sample;
}

// The server tells of a release when the last of all devices lets the button go.
std::optional<PenSample> Pens::OfOtherHand(const XIDeviceEvent& event)
{
    const uint32_t button = event.evtype == XI_ButtonRelease ? button_bit(event.detail) : 0;
    if (!(m_held & button))
        return {};
    m_held &= ~button;
    if (!m_held)
        m_holder = 0;
    m_last.time = uint32_t(event.time);
    m_last.buttons = m_held;
    m_last.down = m_last.down && m_held & 1;
    return m_last;
}

std::optional<PenSample> Pens::Proximity(const XEvent& event)
{
    if (m_proximity_out < 0 || (event.type != m_proximity_in && event.type != m_proximity_out))
        return {};
    XProximityNotifyEvent notice;
    std::memcpy(&notice, &event, sizeof notice);
    const int id = int(notice.deviceid);
    PointerDevice& device = Device(id);
    m_pen_seen.reset();
    if (event.type == m_proximity_in) {
        m_pen_seen = uint32_t(notice.time);
        device.is_tilted = device.is_turned = false;
        SeePen(id);
    }
    if (m_holder && m_holder != id)
        return {};
    device.buttons = m_held = 0;
    m_holder = 0;
    PenSample sample;
    sample.time = uint32_t(notice.time);
    sample.x = m_last.x;
    sample.y = m_last.y;
    sample.device = PenDevice::Pen;
    sample.near = event.type == m_proximity_in;
    device.Measure(&sample);
    return m_last = sample;
}
} // namespace x11
