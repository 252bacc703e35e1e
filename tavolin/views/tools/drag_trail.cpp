#include "tavolin/views/tools/drag_trail.h"

#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/messages.h"
#include "tavolin/upcalls/document_mouse_event.h"
#include "tavolin/upcalls/pen_tracker.h"

namespace Tools
{

BrushSavePnt in_window(const DocMouseEvent& event, BrushSavePnt sample)
{
    const CurrentPort port(event.window);
    Point origin = {0, 0};
    GlobalToLocal(&origin);
    sample.x += origin.h * 65536;
    sample.y += origin.v * 65536;
    return sample;
}

void begin_trail(const DocMouseEvent& press)
{
    PenTracker::Instance().Begin({int16_t(press.globalPoint.y), int16_t(press.globalPoint.x)}, GetMessageTime());
}

std::vector<TNxPoint> trail_until(const DocMouseEvent& move)
{
    std::vector<TNxPoint> places;
    BrushSavePnt sample;
    while (PenTracker::Instance().NextSample(sample)) {
        const BrushSavePnt here = in_window(move, sample);
        places.push_back({here.x, here.y});
    }
    if (places.empty() && !PenTracker::Instance().StillDown()) // else the event is older than what was read
        places.push_back({move.WindowPoint().h * 65536, move.WindowPoint().v * 65536});
    return places;
}

} // namespace Tools
