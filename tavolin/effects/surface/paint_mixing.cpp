#include "tavolin/effects/surface/paint_mixing.h"

#include "bristlon/shared/pixels.h"
#include "platform/renderer/density_tables.h"

namespace
{

uint32_t mix_densities(uint32_t a, uint32_t b, uint16_t amount, int shift)
{
    const int16_t* const densities = getAbsorptionTable();
    const uint8_t* const channels = getDensityTable();
    return change_colors(a, b, [=](int32_t channel, int32_t added) {
        return channels[densities[channel] + ((amount * densities[added]) >> shift)];
    });
}

} // namespace

uint32_t absorb_mix(uint32_t a, uint32_t b, uint16_t amount)
{
    return mix_densities(a, b, amount, 16);
}

uint32_t absorb_mix_strong(uint32_t a, uint32_t b, uint16_t amount)
{
    return mix_densities(a, b, amount, 13);
}
