#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/windows/handles.h"

#include <cstdint>
#include <memory>

enum class TNxCursorKind : int32_t {
    PenTip = 1,
    Eraser = 2,
    Puck = 3,
    Mouse = 4,
    Airbrush = 5,
    AirbrushEraser = 6,
    Unknown = 7,
};

enum class TNxSampleKind : int32_t { Mouse = 1, Tablet = 2 };

// One sample, in the device's units and scaled.
struct TNxScaledTabletPacket {
    TNxSampleKind kind = TNxSampleKind::Mouse;
    bool down = false;
    bool eraser = false;
    bool hasPressure = false;
    bool hasTangentPressure = false;
    bool hasOrientation = false;
    bool hasHeight = false;
    bool hasRotation = false;
    uint16_t buttons = 0;
    TNxCursorKind cursorKind = TNxCursorKind::Unknown;
    int32_t rawX = 0;
    int32_t rawY = 0;
    int32_t rawZ = 0;
    uint32_t coarseTime = 0; // 16 milliseconds
    uint32_t time = 0;       // milliseconds
    uint16_t rawPressure = 0;
    uint16_t rawTangentPressure = 0;
    uint16_t rawRotation = 0;
    int32_t altitude = 0;
    int32_t azimuth = 0;

    double x = 0; // screen pixels
    double y = 0;
    double z = 0;
    double pressure = 0; // this and the rest from 0 to 1
    double tangentPressure = 0;
    double tilt = 0;
    double tiltDirection = 0; // a full turn is 1
    double rotation = 0;
};

// A pen that comes near the tablet or leaves it.
struct TNxTabletEventData {
    enum Proximity : int32_t { kEntering = 1, kLeaving = 2 };

    uint32_t cursor = 0;
    int32_t proximity = kLeaving;
    TNxCursorKind cursorKind = TNxCursorKind::Unknown;
    uint32_t physicalId = 0;
    uint32_t cursorType = 0;
};

// A steady stream of pen samples, taken by a thread of its own at a fixed rate; without a pen the mouse is sampled.
// One thread reads.
class TNxTablet
{
public:
    // Samples a second, and room for that many unread samples. Starts at once. Null without memory.
    static std::unique_ptr<TNxTablet> Create(int32_t rate, int32_t ringSize);
    virtual ~TNxTablet() = default;

    // Without an unread sample: false while a button is down, else the last sample again.
    virtual bool ReadScaledPacket(TNxScaledTabletPacket& packet) = 0;
    bool ReadScaledHoverPacket(TNxScaledTabletPacket& packet) { return ReadScaledPacket(packet); }

    // Moves on to the unread sample where a stroke began near a screen point; the rest is dropped when there is none.
    virtual bool FindSample(uint32_t time, int32_t x, int32_t y) = 0;

    virtual void Enable() = 0;
    virtual void Disable() = 0;
    virtual void SetActive(bool active) = 0;
    virtual void ResetRing() = 0;
};

struct TWIN_NxTablet {
    // Looks at the pen anew with the next sample.
    static void EnablePacketCollection();

    // True when the message tells that a pen came or left; `event` then says which.
    static bool WinTabMessageHook(HWND window, UINT message, WPARAM wParam, LPARAM lParam, TNxTabletEventData& event);
};
