#include "tavolin/effects/tonal/equalize_table.h"

#include <algorithm>
#include <cmath>

namespace
{

// The power that takes the middle level to one half.
double middle_power(const EqualizeSettings& settings)
{
    const int black = settings.black_point, white = settings.white_point;
    const int levels_between = white - black - 1, steps = settings.gamma_width - 1;
    if (levels_between <= 0 || steps <= 0)
        return 1;
    const int middle = std::clamp(black + (settings.gamma * levels_between + steps / 2) / steps, black + 1, white - 1);
    return -std::log(2.0) / std::log(double(middle - black) / (white - black));
}

} // namespace

std::array<uint8_t, 256> build_equalize_table(const EqualizeSettings& settings)
{
    const double power = middle_power(settings);
    const int black = settings.black_point, white = std::max<int>(settings.white_point, black + 1);
    std::array<uint8_t, 256> table;
    for (int level = 0; level < 256; level++) {
        if (level >= white)
            table[size_t(level)] = 255;
        else if (level <= black)
            table[size_t(level)] = 0;
        else
            table[size_t(level)] = uint8_t(std::pow(double(level - black) / (white - black), power) * 255 + 0.5);
    }
    return table;
}
