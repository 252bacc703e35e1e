#pragma once

#include "bristlon/host/stroke.h"
#include "platform/toolbox/types.h"

#include <functional>

// The pen or mouse from a press to its release, for whoever waits meanwhile. Samples have their places in the port that
// is current, 16.16.
class PenDrag
{
public:
    explicit PenDrag(Point press);

    const BrushSavePnt& Where() const { return m_sample; }

    // Waits for a move and hands all its samples on; false at the release.
    bool Follow(const std::function<void(const BrushSavePnt& sample)>& use);

private:
    bool Next();
    void TakeMouse();

    Point m_mouse;
    Point m_corner; // of the port on the screen
    BrushSavePnt m_sample;
};
