#include "platform/toolbox/fixed.h"

#include <atomic>
#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

// Only integers, and the square root that every machine rounds alike.

namespace
{

using Wide = __int128;

constexpr int32_t kLargest = 0x7FFFFFFF;
constexpr int32_t kSmallest = -0x7FFFFFFF;

int32_t fit(int64_t value)
{
    if (value > kLargest)
        return kLargest;
    return value < std::numeric_limits<int32_t>::min() ? kSmallest : int32_t(value);
}

int32_t multiply(int32_t a, int32_t b, int shift)
{
    return fit((int64_t(a) * b + (int64_t(1) << (shift - 1))) >> shift);
}

int32_t divide(int64_t a, int64_t b, int shift)
{
    if (b == 0)
        return a < 0 ? kSmallest : kLargest;
    const uint64_t divisor = uint64_t(b < 0 ? -b : b);
    const uint64_t dividend = uint64_t(a < 0 ? -a : a) << shift;
    const int64_t quotient = int64_t((dividend + divisor / 2) / divisor);
    return fit((a < 0) != (b < 0) ? -quotient : quotient);
}

// Angles and their functions are worked out with 60 bits after the point.
constexpr int kBits = 60;
constexpr int64_t kOne = int64_t(1) << kBits;
constexpr int64_t kQuarterPi = 0x0C90FDAA22168C23;
constexpr Wide kHalfPi96 = (Wide(0x1921FB544) << 64) | 0x42D18469898CC517; // 96 bits after the point

int64_t product(int64_t a, int64_t b)
{
    return int64_t((Wide(a) * b) >> kBits);
}

int32_t rounded(int64_t value, int bits_wanted)
{
    const int shift = kBits - bits_wanted;
    return int32_t((value + (int64_t(1) << (shift - 1))) >> shift);
}

// sum of (-1)^k x^(2k + first) / (2k + first)!, for |x| up to a quarter of pi
int64_t circle_series(int64_t x, int first)
{
    const int64_t square = product(x, x);
    int64_t sum = kOne;
    for (int n = first + 18; n > first; n -= 2)
        sum = kOne - product(square, sum) / (n * (n - 1));
    return first == 0 ? sum : product(x, sum);
}

// The sine of an angle that is `quarters` quarter turns further on.
Fract sine(Fixed radians, int quarters)
{
    const Wide angle = Wide(radians) << 80;
    const Wide turned = angle + kHalfPi96 / 2;
    const int64_t whole = int64_t(turned / kHalfPi96) - (turned % kHalfPi96 < 0);
    const int64_t rest = int64_t((angle - whole * kHalfPi96) >> (96 - kBits));
    const int quadrant = int((whole + quarters) & 3);
    const int64_t value = circle_series(rest, quadrant & 1 ? 0 : 1);
    return rounded(quadrant & 2 ? -value : value, 30);
}

// The angle whose tangent is `t`, 0 to 1.
int64_t arc_tangent(int64_t t)
{
    constexpr int64_t kTangentOfEighthPi = 0x06A09E667F3BCC91;
    const bool far = t > kTangentOfEighthPi;
    const int64_t x = far ? int64_t((Wide(t - kOne) << kBits) / (t + kOne)) : t;
    const int64_t square = product(x, x);
    int64_t sum = 0;
    for (int n = 41; n > 0; n -= 2)
        sum = kOne / n - product(square, sum);
    return product(x, sum) + (far ? kQuarterPi : 0);
}

} // namespace

Fixed FixMul(Fixed a, Fixed b)
{
    return multiply(a, b, 16);
}

Fract FracMul(Fract a, Fract b)
{
    return multiply(a, b, 30);
}

Fixed FixDiv(Fixed a, Fixed b)
{
    return divide(a, b, 16);
}

Fixed FixRatio(int16_t a, int16_t b)
{
    return divide(a, b, 16);
}

Fract FracDiv(Fract a, Fract b)
{
    return divide(a, b, 30);
}

Fract FracSqrt(Fract a)
{
    const uint64_t square = uint64_t(uint32_t(a)) << 30;
    uint64_t root = uint64_t(std::sqrt(double(square)));
    while (root * root > square)
        --root;
    while ((root + 1) * (root + 1) <= square)
        ++root;
    return Fract(uint32_t(root + (square - root * root > root)));
}

Fract FracCos(Fixed radians)
{
    return sine(radians, 1);
}

Fract FracSin(Fixed radians)
{
    return sine(radians, 0);
}

Fixed FixATan2(int32_t x, int32_t y)
{
    const int64_t across = std::abs(int64_t(x));
    const int64_t up = std::abs(int64_t(y));
    if (across == 0 && up == 0)
        return 0;
    const bool steep = up > across;
    int64_t angle = arc_tangent(int64_t((Wide(steep ? across : up) << kBits) / (steep ? up : across)));
    if (steep)
        angle = 2 * kQuarterPi - angle;
    if (x < 0)
        angle = 4 * kQuarterPi - angle;
    return rounded(y < 0 ? -angle : angle, 16);
}

int16_t Random()
{
    static std::atomic<uint64_t> s_state = 0;
    uint64_t bits = s_state.fetch_add(0x9E3779B97F4A7C15) + 0x9E3779B97F4A7C15;
    bits = (bits ^ (bits >> 30)) * 0xBF58476D1CE4E5B9;
    bits = (bits ^ (bits >> 27)) * 0x94D049BB133111EB;
    return int16_t(bits >> 48);
}
