#include "tavolin/base/toolbox/drop_frame.h"

#include "platform/toolbox/quickdraw.h"

void invert_drop_frame(WindowPtr window, const Rect& area)
{
    constexpr int width = 2;
    GrafPort* port;
    GetPort(&port);
    MacSetPort(window);
    PenNormal();
    PenSize(width, width);
    PenMode(patXor);
    MacFrameRect(&area);
    PenNormal();
    MacSetPort(port);
}
