#include "bristlon/dabs/profiles.h"

#include "bristlon/shared/fixed_math.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace bristlon
{

namespace
{

using std::numbers::pi;

constexpr int distance_steps = 128; // from the centre to the edge along an axis
constexpr int curve_steps = 4096;

uint8_t to_coverage(double value)
{
    return uint8_t(std::clamp<int>(round_to_short(value), 0, 255));
}

struct ProfileTables {
    ProfileTables()
    {
        for (int i = 0; i <= distance_steps; ++i)
            for (int j = 0; j <= distance_steps; ++j)
                distance[i][j] = uint16_t(fixed_hypot(int16_t(i), int16_t(j)) >> 9);
        for (int i = 0; i <= curve_steps; ++i) {
            const double t = i / double(curve_steps);
            curve[0][i] = to_coverage(255 * (1 - t) * (1 - t));
            curve[1][i] = to_coverage(255 * (2 * t * t * t - 3 * t * t + 1));
            curve[2][i] = to_coverage(255 * (1 - t));
            curve[3][i] = to_coverage(255 * (1 - t * t));
        }
    }

    uint16_t distance[distance_steps + 1][distance_steps + 1];
    uint8_t curve[4][curve_steps + 1]; // Cusp to Rounded
};

const ProfileTables& profile_tables()
{
    static const ProfileTables tables;
    return tables;
}

// Flat, with a ramp of one pixel at the edge.
uint8_t trapezoid_value(Fixed distance, Fixed radius)
{
    const int64_t inner = fixed_one - int64_t(fixed_one) * 65536 / std::max(radius, 1);
    if (distance < inner)
        return 255;
    const int64_t beyond = ((distance - inner) * radius + 0x8000) >> 16;
    return uint8_t(std::clamp<int64_t>((0xFF0000 - beyond * 255) >> 16, 0, 255));
}

uint8_t watercolor_value(Fixed distance, Fixed radius, const WaterColorEdge& edge)
{
    constexpr uint8_t inside = 65;
    const Fixed inward = radius - fixed_mul_round(distance, radius);
    if (inward < 0)
        return 0;
    return inward > 0x1FFFFF ? inside : edge[size_t(inward >> 12)];
}

} // namespace

uint8_t watercolor_edge_value(double inward, double radius)
{
    constexpr double rim = 1.3;
    constexpr uint8_t inside = 65;
    const double band = std::min(radius - 1, 2.0);
    const double fade = std::min(radius - 1, 4.0);
    const auto rounded = [](double value) { return uint8_t(std::clamp(int(value + 0.5), 0, 255)); };
    if (inward < 0 || (inward > rim && inward >= fade))
        return inside;
    if (inward <= rim)
        return rounded(255 * (std::sin(pi * inward / rim - pi / 2) + 1) / 2) & 0xFE;
    if (inward < band)
        return 255;
    const double part = std::pow((inward - band) / (fade - band), 0.6);
    return rounded(255 * (0.375 * (std::sin(pi * part + pi / 2) + 1) + 0.25)) | 1;
}

WaterColorEdge watercolor_edge(double radius)
{
    WaterColorEdge edge;
    for (size_t i = 0; i < edge.size(); ++i)
        edge[i] = watercolor_edge_value(double(i) / 16, radius);
    return edge;
}

int centre_distance(Fixed x, Fixed y)
{
    const int64_t across = std::abs(int64_t(x)), down = std::abs(int64_t(y));
    if (across > 0xFFFF || down > 0xFFFF)
        return dab_edge;
    const auto& table = profile_tables().distance;
    const int column = int(across >> 9), row = int(down >> 9);
    const int right = int(across & 0x1FF), below = int(down & 0x1FF);
    const auto between = [](int a, int b, int fraction) { return a + ((b - a) * fraction >> 9); };
    return between(between(table[column][row], table[column + 1][row], right),
                   between(table[column][row + 1], table[column + 1][row + 1], right), below);
}

uint8_t profile_value(DabProfile profile, int distance, Fixed radius, const WaterColorEdge& edge)
{
    if (distance >= dab_edge)
        return 0;
    switch (profile) {
    case DabProfile::Cusp:
    case DabProfile::Cubic:
    case DabProfile::Linear:
    case DabProfile::Rounded:
        return profile_tables().curve[int(profile) - 1][distance >> 2];
    case DabProfile::WaterColor:
        return watercolor_value(4 * distance, radius, edge);
    case DabProfile::Trapezoid:
        return trapezoid_value(4 * distance, radius);
    default:
        return 0;
    }
}

uint8_t pencil_value(Fixed x, Fixed y, const PencilTip& tip)
{
    if (centre_distance(x, y) >= dab_edge)
        return 0;
    const double along = x / 65536.0, across = std::abs(y / 65536.0);
    double fall = 0;
    if (along < tip.peak)
        fall = (along - tip.peak) * tip.behind;
    else if (along > tip.peak)
        fall = std::sqrt((along - tip.peak) * tip.ahead);
    double value = (1 - fall) * 255;
    const double half_chord = std::sqrt(std::max(1 - along * along, 0.0)) / 2;
    if (across > half_chord)
        value *= 1 - (across - half_chord) / half_chord;
    return to_coverage(value);
}

} // namespace bristlon
