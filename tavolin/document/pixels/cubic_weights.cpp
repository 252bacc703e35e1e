#include "tavolin/document/pixels/resampling.h"

namespace
{

// The cubic through the samples at -1, 0, 1 and 2, between the two in the middle. A sixth comes first: that decides
// how the fixed table is rounded.
std::array<double, 4> weights_at(double t)
{
    constexpr double sixth = 1.0 / 6;
    return {-sixth * t * (t - 1) * (t - 2), (t + 1) * (t - 1) * (t - 2) / 2, -(t + 1) * t * (t - 2) / 2,
            sixth * (t + 1) * t * (t - 1)};
}

} // namespace

const std::array<CubicWeight, 4096>& cubic_weights()
{
    static const auto weights = [] {
        std::array<CubicWeight, 4096> table;
        for (size_t i = 0; i < table.size(); ++i) {
            const std::array<double, 4> exact = weights_at(double(i) / table.size());
            for (int tap = 0; tap < 4; ++tap)
                table[i][tap] = float(exact[tap]);
        }
        return table;
    }();
    return weights;
}

const std::array<FixedCubicWeight, 256>& cubic_weights_fixed()
{
    static const auto weights = [] {
        std::array<FixedCubicWeight, 256> table;
        for (size_t i = 0; i < table.size(); ++i) {
            const std::array<double, 4> exact = weights_at(double(i) / table.size());
            int rest = 8192;
            for (int tap = 0; tap < 3; ++tap) {
                table[i][tap] = int16_t(exact[tap] * 8192);
                rest -= table[i][tap];
            }
            table[i][3] = int16_t(rest); // so that every entry has the same sum
        }
        return table;
    }();
    return weights;
}
