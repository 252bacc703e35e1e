#pragma once

#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/regions.h"

// Makes a port current until the end of a block.
class CurrentPort
{
public:
    explicit CurrentPort(GrafPort* port) : m_previous(qd.thePort) { qd.thePort = port; }
    ~CurrentPort() { qd.thePort = m_previous; }
    CurrentPort(const CurrentPort&) = delete;
    CurrentPort& operator=(const CurrentPort&) = delete;

private:
    GrafPort* const m_previous;
};

// Draws inside a part of the current port only, until the end of the scope.
class ClipScope
{
public:
    explicit ClipScope(const Rect& area) : ClipScope()
    {
        RectRgn(m_clip, &area);
        Use();
    }
    explicit ClipScope(RgnHandle area) : ClipScope()
    {
        CopyRgn(area, m_clip);
        Use();
    }
    ~ClipScope()
    {
        SetClip(m_before);
        DisposeRgn(m_before);
        DisposeRgn(m_clip);
    }
    ClipScope(const ClipScope&) = delete;
    ClipScope& operator=(const ClipScope&) = delete;

private:
    ClipScope() : m_before(NewRgn()), m_clip(NewRgn()) { GetClip(m_before); }
    void Use()
    {
        SectRgn(m_before, m_clip, m_clip);
        SetClip(m_clip);
    }

    const RgnHandle m_before;
    const RgnHandle m_clip;
};
