#include "tavolin/views/ruler_scale.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/theme.h"
#include "tavolin/document/canvas.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

constexpr int least_spacing = 24; // of numbers, in pixels at scale 1
constexpr double least_resolution = 0.2, screen_resolution = 72;

struct UnitScale {
    int16_t unit;
    int units;                    // between numbers, where there is room
    std::array<int, 3> divisions; // the finest that fits, else the last
};
constexpr UnitScale unit_scales[] = {
    {kInches, 1, {16, 8, 4}},
    {kCentimetres, 2, {10, 5, 5}},
    {kPoints, 36, {12, 6, 3}},
    {kPicas, 6, {12, 6, 3}},
};
constexpr int pixels_between_numbers = 50;

const UnitScale* scale_of(int16_t unit)
{
    const auto found = std::ranges::find(unit_scales, unit, &UnitScale::unit);
    return found == std::end(unit_scales) ? nullptr : found;
}

int first_units(int16_t unit)
{
    const UnitScale* const scale = scale_of(unit);
    return scale ? scale->units : unit == kPixels ? pixels_between_numbers : 1;
}

// Ticks of pixels stand on whole ones.
int pixel_divisions(int pixels, double spacing)
{
    constexpr int least_room = 10;
    int divisions = std::min(pixels, int(spacing / least_room + 0.001));
    while (divisions > 1 && pixels % divisions != 0)
        --divisions;
    return std::max(divisions, 0);
}

// `spacing` is in pixels at scale 1.
int divisions_in(int16_t unit, int units, double spacing)
{
    constexpr int least_room = 3;
    if (unit == kPixels)
        return pixel_divisions(units, spacing);
    const UnitScale* const scale = scale_of(unit);
    if (!scale)
        return 0;
    const auto fits = [spacing](int divisions) { return spacing / divisions >= least_room - 0.001; };
    const auto found = std::ranges::find_if(scale->divisions, fits);
    return found == scale->divisions.end() ? scale->divisions.back() : *found;
}

} // namespace

RulerScale ruler_scale(const canvas& document)
{
    const int16_t unit = document.ruler.unit;
    const double resolution = document.resolution >= least_resolution ? double(document.resolution) : screen_resolution;
    const double zoom = std::max(document.view_state.zoom, Fixed(1)) / 65536.0;
    RulerScale scale;
    const auto use = [&](int units) {
        scale.units = units;
        scale.major = units_to_pixels(units, unit, resolution, 100);
        scale.spacing = scale.major * zoom;
    };
    use(first_units(unit));
    const double growth = zoom < 1 ? 1 / zoom : zoom;
    while (scale.spacing < least_spacing * theme::scale() && growth != 1)
        use(std::max(scale.units + 1, int(std::lround(scale.units * growth))));
    scale.divisions = divisions_in(unit, scale.units, scale.spacing / theme::scale());
    return scale;
}

int ruler_tick_length(int16_t unit, int divisions, int k)
{
    switch (unit) {
    case kInches: {
        const int sixteenth = k * 16 / divisions;
        return sixteenth == 8 ? 7 : sixteenth % 4 == 0 ? 5 : sixteenth % 2 == 0 ? 4 : 2;
    }
    case kCentimetres:
        return k % 5 == 0 ? 6 : 4;
    case kPoints:
    case kPicas:
        return k % 3 == 0 ? 6 : 4;
    default:
        return 4;
    }
}

// Across, places are cut down to a tick; downwards, they go to the nearest one.
TNxPoint snap_point_to_ruler_ticks(const canvas& document, TNxPoint point)
{
    const RulerSettings& ruler = document.ruler;
    const RulerScale scale = ruler_scale(document);
    if (!ruler.shown || !ruler.snap || scale.divisions < 1)
        return point;
    constexpr int tenths = 10;
    const double fine = ruler.unit == kPixels ? scale.major / tenths : scale.major / scale.divisions;
    const double origin = std::floor(ruler.origin.x / 65536.0 + 0.5);
    const double from_origin = point.x / 65536.0 - origin;
    const double number = scale.major * std::trunc(from_origin / scale.major);
    point.x = to_fixed(origin + number + fine * std::trunc((from_origin - number) / fine));

    const double shown = scale.major / scale.divisions;
    const double ticks = (double(point.y) - ruler.origin.y) / 65536 / shown;
    const double nearest = std::copysign(std::ceil(std::abs(ticks) - 0.5), ticks);
    point.y = to_fixed(ruler.origin.y / 65536.0 + shown * nearest);
    return point;
}
