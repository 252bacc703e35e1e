#include "bristlon/dabs/round_mask.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>

namespace bristlon
{

namespace
{

struct UnitPoint {
    Fixed x, y;
};

bool is_plain_disc(const RoundShape& shape)
{
    const bool has_direction = shape.captured.pixels || shape.profile == DabProfile::Pencil;
    return !shape.squeezed && shape.thinness == fixed_one && !has_direction;
}

UnitPoint to_unit_dab(const RoundShape& shape, Fixed x, Fixed y)
{
    if (is_plain_disc(shape))
        return {x, y};
    if (!shape.squeezed && shape.angle == 0)
        return {x, Fixed(std::clamp<int64_t>(int64_t(y) * 65536 / (shape.thinness ? shape.thinness : 1), -0x7FFFFFFF,
                                             0x7FFFFFFF))};
    const DabMatrix& m = shape.inverse;
    return {fixed_mul_round(m[0], x) + fixed_mul_round(m[1], y), fixed_mul_round(m[2], x) + fixed_mul_round(m[3], y)};
}

// `x` and `y` in pixels of the image, blended from four neighbours.
uint8_t sample_captured_dab(const CapturedDab& image, int64_t x, int64_t y)
{
    constexpr int64_t half = 0x8000;
    x = std::clamp<int64_t>(x - half, 0, std::max((int64_t(image.width - 1) << 16) - 1, int64_t(0)));
    y = std::clamp<int64_t>(y - half, 0, std::max((int64_t(image.height - 1) << 16) - 1, int64_t(0)));
    const int left = int(x >> 16), top = int(y >> 16);
    const int right = std::min(left + 1, image.width - 1), bottom = std::min(top + 1, image.height - 1);
    const int across = int(x & 0xFFFF) >> 1, down = int(y & 0xFFFF) >> 1;
    const auto between = [](int a, int b, int fraction) { return a + ((b - a) * fraction >> 15); };
    const auto column = [&](int h) {
        return between(image.pixels[top * image.width + h], image.pixels[bottom * image.width + h], down);
    };
    return uint8_t(between(column(left), column(right), across));
}

uint8_t captured_value(const CapturedDab& image, UnitPoint point)
{
    if (point.x < -fixed_one || point.x > fixed_one || point.y < -fixed_one || point.y > fixed_one)
        return 0;
    return sample_captured_dab(image, (int64_t(point.x) + fixed_one) / 2 * image.width,
                               (int64_t(point.y) + fixed_one) / 2 * image.height);
}

// `radius` tells how wide the soft edge is that some profiles have.
uint8_t coverage_at(const RoundShape& shape, UnitPoint point, Fixed radius)
{
    if (shape.captured.pixels)
        return captured_value(shape.captured, point);
    if (shape.profile == DabProfile::Pencil)
        return pencil_value(point.x, point.y, shape.pencil);
    return profile_value(shape.profile, centre_distance(point.x, point.y), radius, *shape.edge);
}

// A dab thinner than a pixel may lie between the places where pixels are looked at, and lines would have gaps.
int looks_at_pixel(const RoundShape& shape)
{
    const int64_t thinnest = int64_t(shape.radius) * std::min(shape.thinness, fixed_one) >> 16;
    constexpr int often = 4; // across and down
    return thinnest < fixed_one && !shape.squeezed && !shape.captured.pixels ? often : 1;
}

// The mean over the pixel that begins half a step before x and y.
uint8_t coverage_of_pixel(const RoundShape& shape, Fixed x, Fixed y, Fixed step, int looks)
{
    constexpr Fixed without_soft_edge = 1000 << 16; // the mean makes one
    const Fixed radius = looks > 1 && shape.profile == DabProfile::Trapezoid ? without_soft_edge : shape.radius;
    int sum = 0;
    const auto place = [&](Fixed middle, int i) {
        return Fixed(middle + int64_t(step) * (2 * i + 1 - looks) / (2 * looks));
    };
    for (int i = 0; i < looks; ++i)
        for (int j = 0; j < looks; ++j)
            sum += coverage_at(shape, to_unit_dab(shape, place(x, j), place(y, i)), radius);
    const int mean = sum / (looks * looks);
    if (looks == 1 || shape.profile != DabProfile::WaterColor)
        return uint8_t(mean);
    const int place_in_dab = coverage_at(shape, to_unit_dab(shape, x, y), radius) & 1; // an odd value lies inside
    return uint8_t((mean & ~1) | place_in_dab);
}

} // namespace

DabProfile painted_profile(const BrushVariant& brush)
{
    const bool washes = brush.pen_type == PaintMethod::GrainDigitalWetSubtractive ||
                        brush.pen_type == PaintMethod::DigitalWetDiffuseSubtractive;
    return washes ? DabProfile::WaterColor : brush.profile;
}

int64_t round_mask_half_side(Fixed radius, Squeeze squeeze, bool has_corners)
{
    constexpr int64_t diagonal = 92682; // the square root of 2
    const bool wider = squeeze.Smaller() < fixed_one;
    const int64_t reach = wider ? int64_t(radius) * squeeze.Larger() >> 16 : int64_t(radius);
    return (has_corners ? reach * diagonal >> 16 : reach) >> 16;
}

DabMask render_round_mask(const RoundShape& shape, Fixed phase_x, Fixed phase_y)
{
    const bool has_corners = shape.captured.pixels && shape.angle != 0;
    const int16_t centre = int16_t(round_mask_half_side(shape.radius, shape.squeeze, has_corners) + 2);
    DabMask mask(int16_t(2 * centre), int16_t(2 * centre), centre, centre);
    const Fixed step = FixDiv(fixed_one, shape.radius);
    const Fixed first_x = FixDiv(-(centre << 16) - phase_x, shape.radius);
    const Fixed first_y = FixDiv(-(centre << 16) - phase_y, shape.radius);
    const int looks = looks_at_pixel(shape);
    for (int row = 0; row < mask.rows; ++row) {
        const Fixed y = Fixed(first_y + int64_t(row) * step);
        uint8_t* coverage = mask.row(row);
        for (int column = 0; column < mask.columns; ++column)
            coverage[column] = coverage_of_pixel(shape, Fixed(first_x + int64_t(column) * step), y, step, looks);
    }
    return mask;
}

} // namespace bristlon
