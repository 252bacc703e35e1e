#pragma once

#include <cstdint>

struct layer;

// How a layer's relief meets what is below; 0: it has none.
inline constexpr int16_t adding_depth = 1, lowering_depth = 2, replacing_depth = 3;

// How much of a layer's relief shows: as much as of its paint.
struct ReliefWeight {
    uint16_t opacity = 0xFFFF;
    bool by_coverage = false; // the method replaces what lies below

    ReliefWeight() = default;
    explicit ReliefWeight(const layer& object);

    // Heights come nearer to flat paint, or cover less. `mask` and, without coverage, `pixels` may be missing.
    void Apply(const uint8_t* mask, uint32_t* heights, uint32_t* pixels, int count) const;
};
