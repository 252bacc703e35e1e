#include "bristlon/dabs/dab_steps.h"

#include "bristlon/host/brush_variant.h"
#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace bristlon
{

namespace
{

constexpr double usual_log = 1.01;
constexpr double smallest_factor = 0.01;
constexpr Fixed smallest_angle_step = 2288; // two degrees

// The step in the logarithm of a size; a ratio that would never arrive counts as the usual one.
Fixed log_step(float ratio)
{
    const Fixed step = to_fixed(std::log(double(ratio)));
    return ratio > 1 && step > 0 ? step : to_fixed(std::log(usual_log));
}

int steps_within(Fixed range, Fixed step)
{
    return int((int64_t(FixDiv(range, step)) + 0x8000) >> 16);
}

int logs_below_one(Fixed factor, Fixed step)
{
    return steps_within(-to_fixed(std::log(std::max(factor / 65536.0, smallest_factor))), step);
}

// A count of steps as a divisor; so many steps are refused anyway.
Fixed as_fixed(int steps)
{
    return Fixed(std::min(steps, 0x7FFF)) << 16;
}

} // namespace

Fixed clamp_squeeze_to_pixel(Fixed factor, Fixed radius)
{
    return FixMul(radius, factor) < fixed_one ? fixed_sum(FixDiv(fixed_one, radius), 1) : factor;
}

DabSteps::DabSteps(const BrushVariant& brush) : thinness(to_fixed(brush.thinness))
{
    ChooseSizes(brush);
    ChooseAngles(brush);
    ChooseSqueezes(brush);
}

void DabSteps::ChooseSizes(const BrushVariant& brush)
{
    const double fraction = brush.min_radius_fraction, radius = brush.radius;
    m_smallest_radius = to_fixed(radius);
    if (fraction == 1 || !(radius >= 1))
        return;
    const bool from_one_pixel = !(fraction * radius >= 1);
    const Fixed range = from_one_pixel ? to_fixed(std::log(radius)) : -to_fixed(std::log(fraction));
    const int steps = std::max(std::abs(steps_within(range, log_step(brush.radius_log))), 1);
    m_smallest_radius = from_one_pixel ? fixed_one : to_fixed(fraction * radius);
    m_size_log = fixed_log(fixed_exp(FixDiv(range, as_fixed(steps))));
    sizes = steps + 1;
}

void DabSteps::ChooseAngles(const BrushVariant& brush)
{
    m_base_angle = to_fixed(brush.base_angle);
    const Fixed range = to_fixed(brush.delta_angle);
    if (range == 0)
        return;
    const int steps =
        std::max(std::abs(steps_within(range, std::max(to_fixed(brush.min_angle), smallest_angle_step))), 1);
    m_angle_step = FixDiv(range, as_fixed(steps));
    angles = steps + 1;
}

void DabSteps::ChooseSqueezes(const BrushVariant& brush)
{
    const Squeeze smallest = {to_fixed(brush.min_x_squeeze), to_fixed(brush.min_y_squeeze)};
    m_largest = {to_fixed(brush.max_x_squeeze), to_fixed(brush.max_y_squeeze)};
    squeezed = m_largest.Smaller() < fixed_one;
    if (smallest.x == m_largest.x && smallest.y == m_largest.y)
        return;
    squeezed = true;
    const auto span = [](Fixed a, Fixed b) { return std::abs(int64_t(a) - b); };
    const bool by_y = span(smallest.y, m_largest.y) > span(smallest.x, m_largest.x);
    const Fixed one_end = by_y ? smallest.y : smallest.x;
    const Fixed other_end = by_y ? m_largest.y : m_largest.x;
    const Fixed step = log_step(brush.squeeze_log);
    const int steps = std::max(
        logs_below_one(std::min(one_end, other_end), step) - logs_below_one(std::max(one_end, other_end), step), 1);
    m_squeeze_step = {to_fixed((brush.min_x_squeeze - brush.max_x_squeeze) / steps),
                      to_fixed((brush.min_y_squeeze - brush.max_y_squeeze) / steps)};
    squeezes = steps + 1;
}

Fixed DabSteps::Radius(int size) const
{
    return sizes == 1 ? m_smallest_radius : FixMul(m_smallest_radius, fixed_exp(FixMul(as_fixed(size), m_size_log)));
}

Fixed DabSteps::Angle(int angle) const
{
    return Fixed(int64_t(m_base_angle) + int64_t(angle) * m_angle_step);
}

Squeeze DabSteps::SqueezeAt(int squeeze) const
{
    const Squeeze factors = {Fixed(m_largest.x + int64_t(squeeze) * m_squeeze_step.x),
                             Fixed(m_largest.y + int64_t(squeeze) * m_squeeze_step.y)};
    if (!squeezed)
        return factors;
    return {clamp_squeeze_to_pixel(factors.x, m_smallest_radius), clamp_squeeze_to_pixel(factors.y, m_smallest_radius)};
}

DabTransforms DabSteps::Transforms(Fixed angle, Squeeze squeeze) const
{
    const Fixed cosine = FracCos(angle) >> 14, sine = FracSin(angle) >> 14;
    const Fixed x = squeezed ? squeeze.x : fixed_one;
    const Fixed y = squeezed ? squeeze.y : thinness;
    return {{FixDiv(cosine, x), FixDiv(-sine, x), FixDiv(sine, y), FixDiv(cosine, y)},
            {FixMul(cosine, x), FixMul(sine, squeezed ? x : y), FixMul(-sine, squeezed ? y : fixed_one),
             FixMul(cosine, y)}};
}

} // namespace bristlon
