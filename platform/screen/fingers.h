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
    PenSample sample{};   // where it is
    bool is_palm = false; // a press of it that still waits never counts
};

// Whether a place takes each finger by itself, as Kind::Touch, from the touch to its end. The windows above the screen
// tell; without them no place does.
extern bool (*place_takes_fingers)(POINT place);

class Fingers
{
public:
    void Take(const FingerChange& change);

    // The press of a first finger waits for a second one, without losing any of its way. Milliseconds until it counts
    // by itself; none: no press waits.
    std::optional<int> PressCountsIn() const;
    void LetPressCount(); // when its time is over

private:
    enum class Meaning { Nothing, Undecided, Mouse, Gesture, Over };
    struct Finger {
        int number;
        double x, y;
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

    std::vector<int> m_alone;      // fingers that are touches of their own
    std::vector<Finger> m_fingers; // the others, in the order in which they came down
    std::vector<PenSample> m_held; // of the first, while undecided
    Motion m_zoom, m_pan, m_turn;
};
