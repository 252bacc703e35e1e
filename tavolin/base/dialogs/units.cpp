#include "tavolin/base/dialogs/units.h"

namespace
{

double pixels_per_unit(int16_t unit, double dpi, double reference)
{
    switch (unit) {
    case kInches:
        return dpi;
    case kCentimetres:
        return dpi / 2.54;
    case kPoints:
        return dpi / 72.27;
    case kPicas:
        return dpi / 6.0225;
    case kColumns:
        return dpi * 2;
    case kPercent:
        return reference / 100;
    default:
        return 1;
    }
}

} // namespace

double pixels_to_units(double pixels, int16_t unit, double dpi, double reference)
{
    const double size = pixels_per_unit(unit, dpi, reference);
    return size > 0 ? pixels / size : pixels;
}

double units_to_pixels(double length, int16_t unit, double dpi, double reference)
{
    return length * pixels_per_unit(unit, dpi, reference);
}
