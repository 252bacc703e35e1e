#include "bristlon/shared/fixed_math.h"

#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace
{

// Just below a half, so that integers stay themselves.
constexpr double almost_half = 0.49999988079071044921875;

// Cut to 16 bits; what no 64-bit integer holds gives 0.
int16_t nearest_short(double x)
{
    return std::abs(x) < 9e18 ? int16_t(std::llrint(x)) : int16_t(0);
}

// Angles by slope in 65536ths of a turn, and what their secants have above 1.
struct LengthTables {
    static constexpr int slopes = 4096;
    static constexpr int angles = 8192; // an eighth of a turn

    LengthTables()
    {
        for (int i = 0; i <= slopes; ++i)
            angle[size_t(i)] = uint16_t(FixDiv(FixATan2(fixed_one, i * 16), fixed_two_pi));
        for (int i = 0; i <= angles; ++i)
            secant[size_t(i)] = uint16_t(FixDiv(0x40000000, FracCos(i * 51472 >> 13)));
    }

    std::array<uint16_t, slopes + 1> angle;
    std::array<uint16_t, angles + 1> secant;
};

} // namespace

Fixed fixed_hypot(int16_t a, int16_t b)
{
    static const LengthTables tables;
    const int longer = std::max(std::abs(int(a)), std::abs(int(b)));
    const int shorter = std::min(std::abs(int(a)), std::abs(int(b)));
    if (longer == 0)
        return 0;
    const int slope = shorter * LengthTables::slopes / longer;
    const int64_t secant = tables.secant[tables.angle[size_t(slope)]] + fixed_one;
    return Fixed(std::min<int64_t>(longer * secant, std::numeric_limits<Fixed>::max()));
}

Fixed fixed_pow(Fixed base, Fixed exponent)
{
    return base <= 20 ? 0 : to_fixed(std::pow(base / 65536.0, exponent / 65536.0));
}

Fixed fixed_exp(Fixed a)
{
    return to_fixed(std::exp(a / 65536.0));
}

Fixed fixed_log(Fixed a)
{
    return a <= 0 ? std::numeric_limits<Fixed>::min() : to_fixed(std::log(a / 65536.0));
}

int32_t hypot_long(int32_t a, int32_t b)
{
    const int64_t longer = std::max(std::abs(int64_t(a)), std::abs(int64_t(b)));
    const int64_t shorter = std::min(std::abs(int64_t(a)), std::abs(int64_t(b)));
    if (shorter < 8)
        return int32_t(std::min<int64_t>(longer, std::numeric_limits<int32_t>::max()));
    constexpr int64_t one = int64_t(1) << 30;
    const int64_t ratio = (shorter * one + longer / 2) / longer;
    const uint32_t root = uint32_t(FracSqrt(Fract(one + ((ratio * ratio + one / 2) >> 30))));
    const int64_t length = (longer * root + one / 2) >> 30;
    return int32_t(std::min<int64_t>(length, std::numeric_limits<int32_t>::max()));
}

int16_t round_to_short(double x)
{
    constexpr double bias = 1.0 / (1 << 23);
    return nearest_short(x >= 0 ? x + bias : x - bias);
}

int16_t floor_float_to_short(float x)
{
    return nearest_short(x - almost_half);
}

int16_t ceil_float_to_short(float x)
{
    return nearest_short(x + almost_half);
}

int16_t floor_double_to_short(double x)
{
    return nearest_short(x - almost_half);
}

int16_t ceil_double_to_short(double x)
{
    return nearest_short(x + almost_half);
}
