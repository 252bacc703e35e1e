#pragma once

#include <cstdint>

namespace bristlon
{

// Blur a block in place by a radius: each doubling of the distance between the cells that are mixed doubles the reach,
// and the last step is mixed in by what is left of the radius. Radii below 2 and blocks of less than two rows or
// columns stay as they are.

// Pixels of a layer. Colours count by how much paint there is: clear pixels have none to give.
struct BlurImage {
    int rows = 0, columns = 0;
    uint32_t* pixels = nullptr;

    void Blur(float radius);
};

struct FloatImage {
    int rows = 0, columns = 0;
    float* cells = nullptr;

    void Blur(float radius);
};

} // namespace bristlon
