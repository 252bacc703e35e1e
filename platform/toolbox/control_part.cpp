#include "platform/drawing/control_parts.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/port_graphics.h"

void Qmw_DrawControlPart(const Rect* rect, int16_t state)
{
    constexpr int16_t kPressed = 3;
    PortGraphics graphics(current_port());
    draw_button_frame(graphics, native_rect(*rect), {.pressed = state == kPressed});
}
