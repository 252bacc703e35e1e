#pragma once

namespace bristlon
{

// A round stamp with a soft edge: 1 up to the inner radius, 0 from the outer one on.
struct SoftDisc {
    float x, y;
    float inner, outer;
};

// Its weights at `count` places of a row, one pixel apart, from `left + place` on. They are written in whole vectors:
// there is room for the next multiple of `weights_at_once`.
constexpr int weights_at_once = 8;
void disc_weights(const SoftDisc& disc, int left, float place, float y, int count, float* weights);

} // namespace bristlon
