#pragma once

#include <cstdint>
#include <deque>
#include <memory>

struct PenSample;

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

// One sample. What the device does not measure is 0, but the pressure 1.
struct TNxScaledTabletPacket {
    TNxSampleKind kind = TNxSampleKind::Mouse;
    TNxCursorKind cursorKind = TNxCursorKind::Mouse;
    bool down = false;
    bool eraser = false;
    bool hasPressure = false;
    bool hasTangentPressure = false;
    bool hasOrientation = false;
    bool hasRotation = false;
    uint32_t buttons = 0;    // bit 0 the tip or the left button
    uint32_t pen = 0;        // which one; 0: none within reach
    uint32_t time = 0;       // milliseconds
    uint32_t coarseTime = 0; // 16 milliseconds

    double x = 0; // screen pixels
    double y = 0;
    double pressure = 1; // this and the rest from 0 to 1
    double tangentPressure = 0;
    double tilt = 0;          // 0 upright
    double tiltDirection = 0; // a full turn is 1, from the right counter-clockwise
    double rotation = 0;
};

// A pen that comes near the tablet or leaves it.
struct TNxTabletEventData {
    enum Proximity : int32_t { kEntering = 1, kLeaving = 2 };

    int32_t proximity = kLeaving;
    TNxCursorKind cursorKind = TNxCursorKind::Unknown;
    uint32_t physicalId = 0;
};

// A steady stream of samples from the pen, or from the mouse when there is none, at no more than a fixed rate. The
// screen keeps what the devices send while the program paints, so that nothing is lost. On the UI thread.
class TNxTablet
{
public:
    // Samples a second, and room for that many unread samples; beyond it the oldest goes.
    static std::unique_ptr<TNxTablet> Create(int32_t rate, int32_t ringSize);

    // Without an unread sample: while a button is down, a resting pen repeats its last sample every 10 milliseconds,
    // and false in between; otherwise the last sample again.
    bool ReadScaledPacket(TNxScaledTabletPacket& packet);

    // The pen as it is now; unread samples stay unread, or a quick stroke would lose its beginning.
    bool ReadScaledHoverPacket(TNxScaledTabletPacket& packet) const;

    // Moves on to the unread sample where a stroke began near a screen point. Without one everything unread is dropped,
    // and the answer is whether a button is down.
    bool FindSample(uint32_t time, double x, double y);

    void SetActive(bool active); // an inactive tablet collects nothing
    void ResetRing();

    // True when the pen came or left since the last call.
    bool ReadProximity(TNxTabletEventData& event);

    // The same for the pen that pressed near a screen point: another may have come while the program was busy.
    bool ReadProximity(TNxTabletEventData& event, uint32_t time, double x, double y);

private:
    TNxTablet(uint32_t period, size_t ringSize) : m_period(period), m_ring_size(ringSize) {}
    using Ring = std::deque<TNxScaledTabletPacket>;

    void Collect(bool (*next)(PenSample*));
    void Add(const PenSample& sample);
    Ring::iterator FindBeginning(uint32_t time, double x, double y);
    bool ReadProximity(TNxTabletEventData& event, const TNxScaledTabletPacket& packet);

    const uint32_t m_period; // milliseconds
    const size_t m_ring_size;
    Ring m_ring;
    TNxScaledTabletPacket m_last; // read
    TNxScaledTabletPacket m_newest;
    uint32_t m_near_pen = 0; // 0: none
    TNxCursorKind m_near_kind = TNxCursorKind::Unknown;
    bool m_active = true;
};
