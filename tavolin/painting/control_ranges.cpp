#include "tavolin/painting/control_ranges.h"

#include <algorithm>
#include <array>
#include <numbers>

namespace
{

constexpr float half_turn = std::numbers::pi_v<float>, quarter_turn = half_turn / 2;

// All others run from 0 to 1.
constexpr struct {
    ControlRange range;
    std::array<uint16_t, 15> ids;
} ranges[] = {
    // Choices, as scripts hold them
    {{1, 39}, {3}},                                                            // method
    {{0, 26}, {57}},                                                           // dab type
    {{0, 3}, {58, 108}},                                                       // stroke type; where colours vary
    {{1, 13}, {32, 178}},                                                      // tips
    {{0, 5}, {107, 120}},                                                      // source, depth method
    {{1, 15}, {119}},                                                          // what is drawn: a mask
    {{0, 8}, {133}},                                                           // liquid ink
    {{1, 11}, {19, 20, 21, 22, 23, 24, 47, 48, 52, 53, 54, 82, 83, 114, 135}}, // what other values follow

    // Sizes
    {{0.5f, 1000}, {105}},
    {{0, 6.62f}, {25}}, // a logarithm
    {{1.01f, 2}, {27}}, // from one to the next
    {{1.01f, 4}, {191}},
    {{0, 20}, {49, 103}}, // diffusion, features
    {{0.01f, 2}, {9}},    // spacing
    {{0.1f, 20}, {10}},
    {{0, 4}, {8}}, // jitter
    {{0, 50}, {14}},
    {{0, 15}, {15}},
    {{1, 10}, {61}}, // hairs
    {{0, 10}, {44}}, // dryout

    // Angles
    {{0, 2 * half_turn}, {28, 101}},
    {{0, half_turn}, {29, 30, 41}},
    {{0, quarter_turn}, {95, 100, 192, 193}},

    // Amounts
    {{0.01f, 1}, {31, 180, 181, 182, 183, 184, 185, 186}}, // squeeze, tips that give way
    {{0, 0.5f}, {34, 35, 36}},                             // how colours vary
    {{0, 0.1f}, {147}},                                    // capillary factor
    {{0, 2}, {43}},                                        // how a rake turns
    {{0, 3}, {112}},                                       // depth
    {{0, 25}, {42}},                                       // scale of a rake
    {{2, 30}, {11, 111}},                                  // its bristles; points in curves
    {{0, 1000}, {142}},                                    // wetness
    {{1, 1200}, {97}},                                     // flow
};

} // namespace

ControlRange control_range(uint16_t id)
{
    const auto found = std::ranges::find_if(
        ranges, [id](const auto& row) { return std::ranges::find(row.ids, id) != std::end(row.ids); });
    return found == std::end(ranges) ? ControlRange{} : found->range;
}
