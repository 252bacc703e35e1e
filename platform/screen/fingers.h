#pragma once

#include "platform/screen/pen.h"
#include "platform/windows/handles.h"

#include <optional>
#include <vector>

// What the fingers on a touch screen mean. One is the mouse with its left button down; two that come down together
// make gestures. Inside the platform only.

struct FingerChange {
    enum class Phase { Down, Move, Up };

    Phase phase = Phase::Down;
    int finger = 0;
    PenSample sample{}; // where it is
};

// Whether a place takes each finger by itself, as Kind::Touch, from the touch to its end. The windows above the screen
// tell; without them no place does.
extern bool (*place_takes_fingers)(POINT place);

class Fingers
{
public:
    void Take(const FingerChange& change);

    // A pen is near: what lay on the screen before it is the palm, and ends.
    void MakeWayForPen(uint32_t time);

    // The press of a first finger waits for a second one, without losing any of its way. Milliseconds until it counts
    // by itself; none: no press waits.
    std::optional<int> PressCountsIn() const;
    void LetPressCount(); // when its time is over

private:
    enum class Meaning { Nothing, Undecided, Mouse, Gesture, Over };
    struct Finger {
        int number;
        PenSample place;
    };
    // Two fingers as one: their middle, distance and direction.
    struct Pair {
        double x = 0, y = 0, distance = 0, angle = 0;
    };
    struct Motion {
        bool running = false;
        Pair start;
    };

    void ActAsMouse();
    void BeginGesture();
    void FollowGesture();
    Pair MeasurePair() const;

    Meaning m_meaning = Meaning::Nothing;
    bool TakeAlone(const FingerChange& change);

    std::vector<Finger> m_alone;   // fingers that are touches of their own
    std::vector<Finger> m_fingers; // the others, in the order in which they came down
    std::vector<PenSample> m_held; // of the first, while undecided
    bool m_has_pens = false;       // the screen, too
    Motion m_zoom, m_pan, m_turn;
};
