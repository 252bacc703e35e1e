#include "platform/drawing/theme.h"

#include <algorithm>
#include <cmath>

namespace theme
{

namespace
{
double interface_scale = 1;
}

double scale()
{
    return interface_scale;
}

void set_scale(double scale)
{
    interface_scale = std::clamp(scale, 1.0, 3.0);
}

int scaled(int pixels)
{
    return int(std::lround(pixels * interface_scale));
}

} // namespace theme
