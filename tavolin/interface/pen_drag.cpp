#include "tavolin/interface/pen_drag.h"

#include "platform/toolbox/quickdraw.h"
#include "platform/windows/messages.h"
#include "tavolin/interface/palette_item.h"
#include "tavolin/upcalls/pen_tracker.h"

PenDrag::PenDrag(Point press) : m_mouse(press)
{
    Point on_screen = press;
    LocalToGlobal(&on_screen);
    m_corner = {int16_t(on_screen.v - press.v), int16_t(on_screen.h - press.h)};
    PenTracker::Instance().Begin(on_screen, GetMessageTime());
    TakeMouse();
    Next();
}

bool PenDrag::Follow(const std::function<void(const BrushSavePnt& sample)>& use)
{
    if (!follow_mouse(m_mouse))
        return false;
    bool sampled = false;
    while (Next()) {
        use(m_sample);
        sampled = true;
    }
    if (!sampled) {
        TakeMouse();
        use(m_sample);
    }
    return true;
}

bool PenDrag::Next()
{
    BrushSavePnt sample;
    if (!PenTracker::Instance().NextSample(sample))
        return false;
    sample.x -= m_corner.h * 0x10000;
    sample.y -= m_corner.v * 0x10000;
    m_sample = sample;
    return true;
}

void PenDrag::TakeMouse()
{
    m_sample.x = m_mouse.h * 0x10000;
    m_sample.y = m_mouse.v * 0x10000;
}
