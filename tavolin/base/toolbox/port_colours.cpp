#include "tavolin/base/toolbox/port_colours.h"

#include "platform/toolbox/quickdraw.h"

RGBColor rgb24_to_rgbcolor(uint32_t colour)
{
    const auto part = [colour](int shift) { return uint16_t((colour >> shift & 0xFF) * 257); };
    return {part(16), part(8), part(0)};
}

void rgb_fore_color(uint32_t colour)
{
    const RGBColor rgb = rgb24_to_rgbcolor(colour);
    RGBForeColor(&rgb);
}

void rgb_back_color(uint32_t colour)
{
    const RGBColor rgb = rgb24_to_rgbcolor(colour);
    RGBBackColor(&rgb);
}
