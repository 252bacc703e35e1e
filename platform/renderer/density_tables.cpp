#include "platform/renderer/density_tables.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

constexpr double units_per_density = 1024 / 3.0;
constexpr int16_t density_of_black = 1023;

std::array<int16_t, 256> make_densities()
{
    std::array<int16_t, 256> densities;
    densities[0] = density_of_black;
    for (int channel = 1; channel < 256; channel++)
        densities[channel] = int16_t(-std::log10(channel / 255.0) * units_per_density + 0.5);
    return densities;
}

std::array<uint8_t, density_table_size> make_channels()
{
    std::array<uint8_t, density_table_size> channels;
    for (int density = 0; density < density_table_size; density++)
        channels[density] = uint8_t(255 * std::pow(10, -density / units_per_density) + 0.5);
    return channels;
}

} // namespace

const int16_t* getAbsorptionTable()
{
    static const std::array<int16_t, 256> densities = make_densities();
    return densities.data();
}

const uint8_t* getDensityTable()
{
    static const std::array<uint8_t, density_table_size> channels = make_channels();
    return channels.data();
}
