#pragma once

#include <algorithm>
#include <cstdint>

// To the nearest whole number, halves up; for what is not negative.
constexpr uint32_t rounded(float value)
{
    const auto whole = uint32_t(value);
    return whole + (value - float(whole) >= 0.5f);
}

// Rounds up or down by lot, so that many small parts of pigment come to what they are together; to the nearest, the
// channels with little of it would stay behind, and the colour would fall apart.
class DensityLot
{
public:
    constexpr explicit DensityLot(uint32_t seed) : m_lot((seed ^ seed >> 15) * 0x9E3779B1u >> 16) {}

    constexpr uint32_t Part(uint32_t density, uint32_t share) const // 65536 takes all
    {
        return uint32_t((uint64_t(density) * share + m_lot) >> 16);
    }

private:
    uint32_t m_lot;
};

// Pigment as watercolour layers keep it: three densities of 10 bits in a word, red in the highest, 0 without any.
struct PackedDensity {
    static constexpr uint32_t greatest = 1023;

    constexpr PackedDensity() = default;
    constexpr explicit PackedDensity(uint32_t word)
        : red(word >> 20 & greatest), green(word >> 10 & greatest), blue(word & greatest)
    {
    }

    // What goes beyond the greatest density is lost.
    constexpr uint32_t Word() const
    {
        return std::min(red, greatest) << 20 | std::min(green, greatest) << 10 | std::min(blue, greatest);
    }

    uint32_t red = 0, green = 0, blue = 0;
};

constexpr PackedDensity operator+(const PackedDensity& a, const PackedDensity& b)
{
    PackedDensity sum;
    sum.red = a.red + b.red;
    sum.green = a.green + b.green;
    sum.blue = a.blue + b.blue;
    return sum;
}

// `b` is a part of `a`.
constexpr PackedDensity operator-(const PackedDensity& a, const PackedDensity& b)
{
    PackedDensity rest;
    rest.red = a.red - b.red;
    rest.green = a.green - b.green;
    rest.blue = a.blue - b.blue;
    return rest;
}
