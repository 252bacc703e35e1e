#include "tavolin/materials/gradation_ramp.h"

#include "tavolin/colour/current_colours.h"

namespace
{

int between(int from, int to, int step)
{
    return from + ((to - from) * step + gradation_ramp_size / 2) / (gradation_ramp_size - 1);
}

} // namespace

uint32_t*& gradation_ramp()
{
    static uint32_t* ramp = nullptr;
    return ramp;
}

// The gradation of the two current colours.
void build_gradation_ramp()
{
    static std::array<uint32_t, gradation_ramp_size> colours;
    const uint32_t from = current_colors().main.rgb;
    const uint32_t to = current_colors().additional.rgb;
    for (int i = 0; i < gradation_ramp_size; ++i) {
        colours[size_t(i)] = 0;
        for (const int shift : {16, 8, 0})
            colours[size_t(i)] |= uint32_t(between(from >> shift & 0xFF, to >> shift & 0xFF, i)) << shift;
    }
    gradation_ramp() = colours.data();
}
