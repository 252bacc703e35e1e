#pragma once

#include "platform/toolbox/types.h"

#include <functional>

struct canvas;

// Painting that goes on by itself, stroke by stroke. The painter stops it by Escape or by a click, which has to meet
// the Stop button where a layout shows one; the space bar lets it pause, and go on.
class PaintingRun
{
public:
    enum class Stop { ByPainter, ByEscapeOnly }; // scripts have buttons of their own

    explicit PaintingRun(Stop how);
    ~PaintingRun(); // what was clicked and typed meanwhile does nothing else
    PaintingRun(const PaintingRun&) = delete;
    PaintingRun& operator=(const PaintingRun&) = delete;

    bool GoesOn();             // to be asked between strokes; waits while it pauses
    bool Wait(double seconds); // the same after a while
    bool IsPaused() const { return m_paused; }

    static const PaintingRun* Current(); // null: none
    static bool TakeEndByClosing();      // whether the last one ended since the program is to close; told once

private:
    void TakeInput();

    const Stop m_how;
    bool m_stopped = false;
    bool m_paused = false;
    uint32_t m_drawn = 0; // when windows were, in ticks
};

// A palette with a button that lets the run pause tells which clicks are meant for it, and hears when it has changed.
struct PauseButton {
    std::function<bool(Point screen_point)> holds;
    std::function<void()> changed;
};
void set_pause_button(PauseButton button);
void set_stop_button(std::function<bool(Point screen_point)> holds); // of a palette

// Where strokes leave paint: the selected part, unless the brush works outside of it.
Rect paintable_area(const canvas& document);
