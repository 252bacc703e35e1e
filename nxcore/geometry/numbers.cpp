#include "nxcore/geometry/numbers.h"

#include <bit>
#include <cstdint>

double sqrtinv_(double x, double /*unused*/, float half, float three)
{
    // Halving the exponent gives a rough root to start from.
    const uint64_t bits = std::bit_cast<uint64_t>(x);
    const uint32_t high = (uint32_t(bits >> 32) >> 1) + 0x1ff80000;
    const float root = float(std::bit_cast<double>(uint64_t(high) << 32 | uint32_t(bits)));
    const float square = root * root;
    const float value = float(x);

    using Wide = long double;
    const Wide first = (Wide(square) * three + value) / (root * (square + Wide(three) * value));
    const Wide second = half * first * (three - Wide(x) * first * first);
    return double(half * second * (three - Wide(x) * second * second));
}
