#include "tavolin/base/toolbox/press.h"

#include "platform/windows/window.h"

bool Press::Moves(Point now)
{
    is_drag |= !still_clicks(now.h - at.h, now.v - at.v);
    return is_drag;
}
